import { readFileSync } from 'node:fs'
import { newQuickJSWASMModuleFromVariant, newVariant, type QuickJSRuntime, RELEASE_SYNC } from 'quickjs-emscripten'

/** Node has it, its types don't. */
declare const WebAssembly: { Memory: new (pages: { initial: number; maximum: number }) => never }

/** For threads. Scripts of a model get an engine of their own: from Node's, one line leads to files and shell. */
export async function openScriptEngine(engineFile: string): Promise<QuickJSRuntime> {
  // 512 MB in pages of 64 KB. The engine's own limit does not hold for long texts.
  const wasmMemory = new WebAssembly.Memory({ initial: 256, maximum: 8192 })
  const wasmBinary = new Uint8Array(readFileSync(engineFile)).buffer
  const engine = await newQuickJSWASMModuleFromVariant(newVariant(RELEASE_SYNC, { wasmBinary, wasmMemory }))
  return engine.newRuntime({ maxStackSizeBytes: 512 * 1024 })
}
