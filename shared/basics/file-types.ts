/** The part after the last dot in lower case; the whole name when there is none ("dockerfile"). */
export function fileExt(name: string): string {
  return name.split('.').at(-1)?.toLowerCase() ?? ''
}

/** A name as any system can have it. Signs of direction and long blanks would hide what kind of file it is. */
export function plainName(name: string): string {
  return name.replace(/(?:[\\/:*?"<>|\x00-\x1f\u202a-\u202e\u2066-\u2069]|\s{2,})+\s?/g, ' ')
}

/** Pictures that a page can show, by their endings. */
export const pictureTypes: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  ico: 'image/x-icon',
}

/** Files that are surely text. Others are looked into. */
export const textExtensions: ReadonlySet<string> = new Set(
  `txt md markdown csv tsv json jsonl xml yaml yml toml ini cfg conf log tex bib rst org py ipynb js jsx ts tsx mjs cjs
  html htm css scss less vue svelte c h cpp cc hpp cs java kt swift go rs rb php lua r m jl sql sh bash zsh ps1 bat cmd
  dockerfile makefile cmake gradle properties v sv vhd vhdl proto graphql srt vtt`.split(/\s+/),
)

/** What of today's Office wrote a file. Those with macros, and templates, are built like the others. */
export function officeKind(name: string): 'docx' | 'xlsx' | 'pptx' | undefined {
  const extension = fileExt(name)
  if (/^do[ct][xm]$/.test(extension)) return 'docx'
  if (/^xl[st][xm]$/.test(extension)) return 'xlsx'
  return /^p(?:pt|ot|ps)[xm]$/.test(extension) ? 'pptx' : undefined
}

/** Letters for Word are web pages too; so are tables that some sites offer for Excel. */
export function isWebPage(extension: string, text: string): boolean {
  return /^x?html?$/.test(extension) || (/^(?:doc|xls)$/.test(extension) && /^\s*</.test(text))
}

/** People want to see what such a file says. The lines of a page in which something is replaced are code. */
export function isReadAsPage(path: string, op: 'write' | 'edit'): boolean {
  const extension = fileExt(path)
  return extension === 'doc' || (op === 'write' && /^x?html?$/.test(extension))
}
