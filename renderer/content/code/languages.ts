/*
 * Turns the word after a code fence into the highlighter's name for the language and into the
 * label in a block's head. Aliases are resolved first; the label then prefers what the word itself
 * says over the language that colours it. A word that no table has is no error: it passes through.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { translate } from '../../../shared/texts/translate'

/** The highlighter's name for the word that stands after a code fence. */
export function codeLanguage(word: string): string {
  const name = word.trim().toLowerCase()
  // `ts` becomes `typescript`, while `klingon` stays as it is, and the highlighter then reports it
  // as unknown.
  return codeLanguageAliases.get(name) ?? name
}

/** What a code block is called in its head. */
export function codeLanguageLabel(word: string): string {
  const name = word.trim().toLowerCase()
  const language = codeLanguage(name)
  // `text` and `txt` come here too, as aliases of plaintext.
  if (language === '' || language === 'plaintext') return translate('代码')
  // The order matters: `html` is coloured as `xml`, and without the first lookup its head would
  // say XML. The last resort keeps the capitals that were written, so it takes `word` and not
  // `name`.
  return lookUp(wordLabels, name) ?? lookUp(languageLabels, language) ?? word.trim()
}

/** What models write after a fence, by the highlighter's own name. */
const aliases: Record<string, string> = {
  javascript: 'js jsx mjs cjs',
  typescript: 'ts tsx',
  python: 'py python3',
  bash: 'sh zsh console shell',
  powershell: 'ps1 ps',
  dos: 'bat cmd batch',
  xml: 'html htm svg vue',
  json: 'jsonc json5',
  yaml: 'yml',
  ini: 'toml',
  cpp: 'c++ cc hpp',
  c: 'h',
  csharp: 'cs c#',
  rust: 'rs',
  go: 'golang',
  kotlin: 'kt',
  ruby: 'rb',
  latex: 'tex',
  markdown: 'md',
  matlab: 'm',
  verilog: 'v sv systemverilog',
  vhdl: 'vhd',
  plaintext: 'text txt',
  dockerfile: 'docker',
  makefile: 'make',
}

/**
 * The table turned round, from alias to language. A word listed under two languages would go to
 * the later one.
 */
const codeLanguageAliases = new Map(
  Object.entries(aliases).flatMap(([language, words]) => words.split(' ').map(word => [word, language])),
)

/** Words that name more than the language that colours them. */
const wordLabels: Record<string, string> = { svg: 'SVG', html: 'HTML', htm: 'HTML', vue: 'Vue', toml: 'TOML' }

/**
 * Keyed by the resolved name, not by an alias. `mermaid` has a label although the highlighter
 * doesn't load it.
 */
const languageLabels: Record<string, string> = {
  bash: 'Shell',
  c: 'C',
  clojure: 'Clojure',
  cmake: 'CMake',
  cpp: 'C++',
  csharp: 'C#',
  css: 'CSS',
  dart: 'Dart',
  diff: 'Diff',
  dockerfile: 'Dockerfile',
  dos: 'Batch',
  elixir: 'Elixir',
  fortran: 'Fortran',
  go: 'Go',
  gradle: 'Gradle',
  graphql: 'GraphQL',
  haskell: 'Haskell',
  http: 'HTTP',
  ini: 'INI',
  java: 'Java',
  javascript: 'JavaScript',
  json: 'JSON',
  julia: 'Julia',
  kotlin: 'Kotlin',
  latex: 'LaTeX',
  less: 'Less',
  lua: 'Lua',
  makefile: 'Makefile',
  markdown: 'Markdown',
  matlab: 'MATLAB',
  mermaid: 'Mermaid',
  nginx: 'Nginx',
  objectivec: 'Objective-C',
  perl: 'Perl',
  php: 'PHP',
  powershell: 'PowerShell',
  properties: 'Properties',
  protobuf: 'Protobuf',
  python: 'Python',
  r: 'R',
  ruby: 'Ruby',
  rust: 'Rust',
  scala: 'Scala',
  scss: 'SCSS',
  sql: 'SQL',
  swift: 'Swift',
  typescript: 'TypeScript',
  verilog: 'Verilog',
  vhdl: 'VHDL',
  wasm: 'WebAssembly',
  xml: 'XML',
  yaml: 'YAML',
}
