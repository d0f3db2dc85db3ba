/** What a JavaScript file is for. Node can't read `other` ones: they are empty, or for compilers. */
export function scriptForm(text: string): 'module' | 'script' | 'other' {
  if (!text.trim() || isForCompilers(text)) return 'other'
  return /^\s*(?:import|export)\b/m.test(text) ? 'module' : 'script'
}

/** With JSX or types. Tags in texts are the web pages that plain scripts write. */
function isForCompilers(text: string): boolean {
  const code = text.replace(textsAndComments, "''")
  return (
    /@flow/.test(text) || /<\/[A-Za-z][\w.-]*>|<[A-Z][\w.]*[\s/>]|return\s*\(\s*<|=>\s*(?:\(\s*)?<[A-Za-z]/.test(code)
  )
}

const textsAndComments = /\/\*.*?\*\/|^\s*\/\/[^\n]*|'(?:\\.|[^'\\\n])*'|"(?:\\.|[^"\\\n])*"|`(?:\\.|[^`\\])*`/gms
