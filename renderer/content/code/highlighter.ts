import type { LanguageFn } from 'highlight.js'
import highlighter from 'highlight.js/lib/core'

/** The syntax highlighter with the languages that people ask chat models for. Always loaded late, it is large. */
const languages = import.meta.glob<LanguageFn>(
  '../../../node_modules/highlight.js/es/languages/{bash,c,clojure,cmake,cpp,csharp,css,dart,diff,dockerfile,elixir,fortran,go,gradle,graphql,haskell,http,ini,java,javascript,json,julia,kotlin,latex,less,lua,makefile,markdown,matlab,nginx,objectivec,perl,php,powershell,properties,protobuf,python,r,ruby,rust,scala,scss,sql,swift,typescript,verilog,vhdl,wasm,xml,yaml}.js',
  { eager: true, import: 'default' },
)

for (const [path, language] of Object.entries(languages)) {
  highlighter.registerLanguage(path.replace(/^.*\/|\.js$/g, ''), language)
}

export default highlighter
