/** What the thread of a workflow runs. Scripts get an engine of their own: from Node's, one line leads to files and shell. */
import { readFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import { newQuickJSWASMModuleFromVariant, newVariant, RELEASE_SYNC } from 'quickjs-emscripten'
import type { Checked, FromScript, ThreadData } from './messages'
import { Sandbox } from './sandbox'
import { syntaxErrorIn } from './script-context'

/** Node has it, its types don't. */
declare const WebAssembly: { Memory: new (pages: { initial: number; maximum: number }) => never }

const start: ThreadData = workerData
const nap = new Int32Array(new SharedArrayBuffer(4))
let posted = 0

/** A script that talks without pause must not keep the main process from its other work. */
function post(message: FromScript): void {
  parentPort?.postMessage(message)
  if (++posted % 25 === 0) Atomics.wait(nap, 0, 0, 20)
}

// 512 MB in pages of 64 KB. The engine's own limit does not hold for long texts.
const wasmMemory = new WebAssembly.Memory({ initial: 256, maximum: 8192 })
const wasmBinary = new Uint8Array(readFileSync(start.engineFile)).buffer

void newQuickJSWASMModuleFromVariant(newVariant(RELEASE_SYNC, { wasmBinary, wasmMemory })).then(engine => {
  const runtime = engine.newRuntime({ maxStackSizeBytes: 512 * 1024 })
  const sandbox = new Sandbox(runtime, start, post)
  parentPort?.on('message', message => sandbox.hear(message))
  parentPort?.postMessage({ syntaxError: syntaxErrorIn(runtime.newContext(), start.code) } satisfies Checked)
})
