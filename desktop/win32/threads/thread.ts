import { Worker } from 'node:worker_threads'
import { closeAll, post, said, tellToQuit } from '../calls/messages'
import type { Ids, Jobs, News, Reply } from './answering'

interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
}

/**
 * Calls of Windows that wait, or that belong to one thread. `T` are the jobs that the thread's script answers, `E` is what
 * it tells by itself.
 */
export class CallThread<T extends Jobs, E = never> {
  private readonly worker: Worker
  private readonly waiting = new Map<number, Waiting>()
  private readonly started: Promise<Ids>
  private last = 0
  /** As Windows knows them. */
  private ids: Ids = { thread: 0 }

  constructor(script: string, hear: (event: E) => void = () => {}) {
    // A script without a file finds no packages by itself.
    const place = JSON.stringify(import.meta.url)
    const text = `globalThis.require = require('node:module').createRequire(${place})\n${script}`
    const worker = new Worker(text, { eval: true })
    // Node waits for its threads at the end, and this one may be waiting for Windows.
    const quit = () => this.letGo()
    this.worker = worker
    worker.unref()
    this.started = new Promise((resolve, reject) => {
      worker.on('message', (news: News<E> | Reply) => {
        if ('started' in news) resolve(news.started)
        else if ('event' in news) hear(news.event)
        else this.settle(news)
      })
      worker.on('error', reject)
      worker.on('exit', () => {
        process.off('exit', quit)
        const ended = new Error('The thread has ended')
        reject(ended)
        for (const call of this.waiting.values()) call.reject(ended)
      })
    })
    process.on('exit', quit)
    this.started.then(
      ids => {
        this.ids = ids
      },
      () => {}, // whoever calls hears of it
    )
  }

  async call<K extends keyof T & string>(name: K, ...values: Parameters<T[K]>): Promise<ReturnType<T[K]>> {
    const id = ++this.last
    this.worker.ref() // the program must not end while a question is open
    try {
      const { window } = await this.started
      const answer = new Promise<unknown>((resolve, reject) => this.waiting.set(id, { resolve, reject }))
      this.worker.postMessage({ id, name, values })
      if (window) post(window, said.asked)
      return (await answer) as ReturnType<T[K]>
    } finally {
      this.waiting.delete(id)
      if (this.waiting.size === 0) this.worker.unref()
    }
  }

  end(): void {
    this.letGo()
    void this.worker.terminate()
  }

  private letGo(): void {
    const { thread, window } = this.ids
    if (window) closeAll(window)
    else if (thread) tellToQuit(thread)
  }

  private settle({ id, value, error }: Reply): void {
    const call = this.waiting.get(id)
    if (error === undefined) call?.resolve(value)
    else call?.reject(new Error(error))
  }
}
