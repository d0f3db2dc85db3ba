import type { LanguageFn } from 'highlight.js'
import core from 'highlight.js/lib/core'

/** The syntax highlighter with the languages that people ask chat models for. Always loaded late, it is large. */
const languages = import.meta.glob<LanguageFn>(
  '../../../node_modules/highlight.js/es/languages/{bash,c,clojure,cmake,cpp,csharp,css,dart,diff,dockerfile,dos,elixir,fortran,go,gradle,graphql,haskell,http,ini,java,javascript,json,julia,kotlin,latex,less,lua,makefile,markdown,matlab,nginx,objectivec,perl,php,powershell,properties,protobuf,python,r,ruby,rust,scala,scss,sql,swift,typescript,verilog,vhdl,wasm,xml,yaml}.js',
  { eager: true, import: 'default' },
)

const byName = new Map(
  Object.entries(languages).map(([path, language]) => [path.replace(/^.*\/|\.js$/g, ''), language]),
)

/** Languages that stand inside others. */
const embedded: Record<string, string[]> = {
  xml: ['css', 'javascript'],
  javascript: ['xml', 'css', 'graphql'],
  typescript: ['xml', 'css', 'graphql'],
  markdown: ['xml'],
  php: ['xml'],
}

/** Makes a language ready, which takes some milliseconds the first time; false when it is unknown. */
function learn(name: string): boolean {
  const language = byName.get(name)
  if (!language) return false
  if (core.getLanguage(name)) return true
  core.registerLanguage(name, language)
  for (const other of embedded[name] ?? []) learn(other)
  return true
}

export const highlighter = {
  learn,
  highlight: (code: string, language: string) => core.highlight(code, { language, ignoreIllegals: true }),
}
