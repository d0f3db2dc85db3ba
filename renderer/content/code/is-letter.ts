/** Models also put letters to copy in code blocks. Trees, tables and columns are none: they lean on what stands above. */
export const isLetter = (code: string, language: string) =>
  ['', 'plaintext', 'markdown'].includes(language) && !/[─│\t]|\S {2}/.test(code)
