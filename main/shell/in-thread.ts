import { Worker } from 'node:worker_threads'

/** Runs work that would hold up the program. `script` finds the request in `workerData`, and posts one answer. */
export function inThread<Answer>(
  script: string,
  request: unknown,
  signal: AbortSignal,
  transferList: ArrayBuffer[] = [],
): Promise<Answer> {
  signal.throwIfAborted()
  return new Promise((resolve, reject) => {
    const thread = new Worker(script, { eval: true, workerData: request, transferList })
    const stop = () => void thread.terminate()
    signal.addEventListener('abort', stop, { once: true })
    thread.on('message', resolve)
    thread.on('error', reject)
    thread.on('exit', () => {
      signal.removeEventListener('abort', stop)
      reject(new Error('stopped')) // no matter after an answer
    })
  })
}
