/** What the thread of a workflow runs. */
import { parentPort, workerData } from 'node:worker_threads'
import { openScriptEngine } from '../../shell/script-engine'
import type { Checked, FromScript, ThreadData } from './messages'
import { Sandbox } from './sandbox'
import { syntaxErrorIn } from './script-context'

const start: ThreadData = workerData
const nap = new Int32Array(new SharedArrayBuffer(4))
let posted = 0

/** A script that talks without pause must not keep the main process from its other work. */
function post(message: FromScript): void {
  parentPort?.postMessage(message)
  if (++posted % 25 === 0) Atomics.wait(nap, 0, 0, 20)
}

void openScriptEngine(start.engineFile).then(runtime => {
  const sandbox = new Sandbox(runtime, start, post)
  parentPort?.on('message', message => sandbox.hear(message))
  parentPort?.postMessage({ syntaxError: syntaxErrorIn(runtime.newContext(), start.code) } satisfies Checked)
})
