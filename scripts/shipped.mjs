// What dist/ holds besides the main process, the pages and the bridges. `to` is a path in dist/.

/** Folders that the program reads at run time as they are. */
export const folders = ['skills', 'workflows', 'preview', 'kilnor', 'bin', 'icons']

/** What is read as it is, not imported. */
export const copies = [
  // The PDF reader fetches its character maps, fonts and decoders as it needs them.
  ...['cmaps', 'standard_fonts', 'wasm', 'iccs'].map(name => ({
    from: `node_modules/pdfjs-dist/${name}`,
    to: `renderer/pdf/${name}`,
  })),
  // Previews of diagrams stand on a site of their own, apart from our pages.
  { from: 'node_modules/mermaid/dist/mermaid.min.js', to: 'preview/mermaid.min.js' },
  { from: 'node_modules/@jitl/quickjs-wasmfile-release-sync/dist/emscripten-module.wasm', to: 'engines/quickjs.wasm' },
  // These parsers read command lines as a shell does.
  { from: 'node_modules/web-tree-sitter/web-tree-sitter.wasm', to: 'engines/tree-sitter.wasm' },
  { from: 'node_modules/tree-sitter-bash/tree-sitter-bash.wasm', to: 'engines/bash.wasm' },
  { from: 'node_modules/tree-sitter-powershell/tree-sitter-powershell.wasm', to: 'engines/powershell.wasm' },
  { from: 'main/speech/voice-test.wav', to: 'voice-test.wav' },
]

/** Programs that run in a process of their own. Each becomes one executable file, with all that it imports. */
export const programs = [
  { from: 'desktop/linux/hands/main.ts', to: 'bin/tavrin-hands-linux-x64' },
  { from: 'desktop/win32/hands/main.ts', to: 'bin/tavrin-hands-win32' },
  { from: 'main/speech/recognizer/sherpa-onnx-offline.ts', to: 'stt/sherpa-onnx-offline' },
]

/** A file that stands there when the last build has succeeded as a whole. Its time is that at which the build began. */
export const builtMark = 'built'

/** Packages that stay outside every bundle: each loads a binary that lies beside it. */
export const external = ['sharp', 'sherpa-onnx-node', 'koffi']
