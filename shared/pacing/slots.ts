/** Lets only so many work at once. The others wait in the order in which they came. With one slot it is a queue. */
export class Slots {
  private held = 0
  private queue: (() => void)[] = []

  constructor(private limit: number) {}

  get taken(): number {
    return this.held
  }

  get waiting(): number {
    return this.queue.length
  }

  /** Whoever comes now has to wait. */
  get isFull(): boolean {
    return this.held >= this.limit
  }

  /** Holds a slot for as long as the work takes. */
  async use<Result>(work: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
    await this.take(signal)
    try {
      return await work()
    } finally {
      this.give()
    }
  }

  /** Whoever is stopped while waiting leaves the queue, with the reason of its signal. `front` goes before all who wait. */
  take(signal?: AbortSignal, front = false): Promise<void> {
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      const leave = () => {
        this.queue = this.queue.filter(other => other !== admit)
        reject(signal?.reason)
      }
      const admit = () => {
        signal?.removeEventListener('abort', leave)
        resolve()
      }
      signal?.addEventListener('abort', leave, { once: true })
      this.queue[front ? 'unshift' : 'push'](admit)
      this.admitNext()
    })
  }

  give(): void {
    this.held--
    this.admitNext()
  }

  /** Those who have a slot keep it. At 0 nobody else gets one. */
  setLimit(limit: number): void {
    this.limit = limit
    this.admitNext()
  }

  private admitNext(): void {
    while (!this.isFull && this.queue.length > 0) {
      this.held++
      this.queue.shift()?.()
    }
  }
}
