import { log } from '../log'
import { Signal } from '../signal'

const retryMs = 10_000

export function isDiskFull(error: unknown): boolean {
  return ['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException | null)?.code ?? '')
}

/**
 * What the disk has refused, because it is full or cannot be written just now. It is tried again every few seconds, and
 * when the program ends; the user is told of it.
 */
class LateWrites {
  readonly refused = new Signal<[path: string, error: unknown]>()
  readonly written = new Signal<[path: string]>()
  private readonly waiting = new Map<string, () => void>()
  private timer: NodeJS.Timeout | undefined

  /** Answers whether it is written. If not, `write` is called until it succeeds, or a later one takes its place. */
  write(path: string, write: () => void): boolean {
    try {
      write()
      this.forget(path)
      return true
    } catch (error) {
      this.keep(path, write, error)
      return false
    }
  }

  keep(path: string, write: () => void, error: unknown): void {
    if (!this.waiting.has(path)) log('not written yet:', path, error)
    this.waiting.set(path, write)
    this.timer ??= setInterval(() => this.flush(), retryMs).unref()
    this.refused.emit(path, error)
  }

  /** It was written by other means, or nobody wants it any more. */
  forget(path: string): void {
    if (!this.waiting.delete(path)) return
    if (this.waiting.size === 0) this.timer = void clearInterval(this.timer)
    this.written.emit(path)
  }

  flush(): void {
    for (const [path, write] of [...this.waiting]) this.write(path, write)
  }
}

/** One for all stores, as most know nothing but their file. */
export const lateWrites = new LateWrites()
