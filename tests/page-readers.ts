/** Files are read at once: the made-up page has no threads. */
import { vi } from 'vitest'
import type { ReaderOrder } from '../renderer/documents/reader-thread'

class QuickWorker {
  onmessage = (_: object) => {}

  /**
   * A failure goes out as a message like an answer does, so the one who waits hears of it. The
   * import lets the caller set onmessage before it is called.
   */
  async postMessage({ order: [kind, ...args] }: { order: ReaderOrder }) {
    const { readers } = await import('../renderer/documents/readers')
    try {
      const answer = await (readers[kind] as (...args: unknown[]) => unknown)(...args)
      this.onmessage({ data: { answer } })
    } catch (failure) {
      this.onmessage({ data: { failure } })
    }
  }

  terminate() {}
}

vi.stubGlobal('Worker', QuickWorker)
