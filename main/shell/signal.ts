import { log } from './log'

/** One kind of event. A listener's fault is logged and keeps the event from nobody else. */
export class Signal<Args extends unknown[]> {
  private readonly listeners = new Set<(...args: Args) => void>()

  /** Answers the function that ends the subscription. */
  on(listener: (...args: Args) => void): () => void {
    const entry = (...args: Args) => listener(...args) // the same function may listen twice
    this.listeners.add(entry)
    return () => this.listeners.delete(entry)
  }

  emit(...args: Args): void {
    for (const listener of [...this.listeners]) {
      try {
        listener(...args)
      } catch (error) {
        log('listener failed:', error)
      }
    }
  }
}
