/** Lets only so many of a conversation's agents work at once. The others wait in the order in which they came. */
export class AgentGate {
  private readonly holding = new Set<string>()
  private queue: { id: string; admit(): void }[] = []

  constructor(private limit: number) {}

  get running(): number {
    return this.holding.size
  }

  get waiting(): number {
    return this.queue.length
  }

  /** Whoever comes now has to wait. */
  get isFull(): boolean {
    return this.holding.size >= this.limit
  }

  /** False when the signal ended the wait. `front` is for an agent that only gave its place away for a while. */
  take(id: string, signal: AbortSignal, front = false): Promise<boolean> {
    if (signal.aborted || this.holding.has(id)) return Promise.resolve(!signal.aborted)
    return new Promise(resolve => {
      const leave = () => {
        this.queue = this.queue.filter(other => other !== entry)
        resolve(false)
      }
      const admit = () => {
        signal.removeEventListener('abort', leave)
        resolve(true)
      }
      const entry = { id, admit }
      signal.addEventListener('abort', leave, { once: true })
      this.queue[front ? 'unshift' : 'push'](entry)
      this.next()
    })
  }

  give(id: string): void {
    if (this.holding.delete(id)) this.next()
  }

  setLimit(limit: number): void {
    this.limit = Math.max(1, Math.round(limit) || 1)
    this.next()
  }

  private next(): void {
    while (!this.isFull) {
      const entry = this.queue.shift()
      if (!entry) return
      this.holding.add(entry.id)
      entry.admit()
    }
  }
}
