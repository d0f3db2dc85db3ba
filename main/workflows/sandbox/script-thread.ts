import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { ScriptFault } from '../script/source-text'
import type { Checked, FromScript, ThreadData, ToScript } from './messages'
import threadCode from './thread?thread'

/** The thread in which one run's script lives. It is there before the user is asked, and runs nothing until started. */
export class ScriptThread {
  private hear: (message: FromScript) => void = () => {}

  private constructor(private readonly worker: Worker) {
    const fail = (payload: string) => this.hear({ t: 'fail', payload })
    worker.on('message', message => this.hear(message))
    worker.on('error', ({ message }) => fail(`the script stopped with an error: ${message}`))
    worker.on('exit', () => fail('the script ended without returning'))
  }

  /** Rejects with a `ScriptFault` when the code is no JavaScript. */
  static async open(engineFile: string, code: string, openingLimitMs = 30_000): Promise<ScriptThread> {
    const worker = new Worker(threadCode, {
      eval: true,
      env: {},
      workerData: { engineFile, code, openingLimitMs } satisfies ThreadData,
      // The engine must come to the end of its own stack before it comes to the end of the thread's.
      resourceLimits: { maxOldGenerationSizeMb: 512, stackSizeMb: 32 },
    })
    const [{ syntaxError }] = (await once(worker, 'message')) as [Checked]
    if (!syntaxError) return new ScriptThread(worker)
    void worker.terminate()
    throw new ScriptFault(syntaxError)
  }

  start(args: unknown, budget: number | null, hear: (message: FromScript) => void): void {
    this.hear = hear
    this.post({ t: 'start', args: JSON.stringify(args ?? null), budget })
  }

  post(message: ToScript): void {
    this.worker.postMessage(message)
  }

  /** Also in the middle of an endless loop. Nothing more is heard of it. */
  close(): void {
    this.hear = () => {}
    void this.worker.terminate()
  }
}
