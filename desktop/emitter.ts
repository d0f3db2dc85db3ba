import type { Events, Off } from './api'

type Listener<E> = (event: E) => void

/** Events with names and types of their own. Listeners run in the order in which they were added. */
export class Emitter<E> implements Events<E> {
  private readonly listeners = new Map<keyof E, Set<Listener<never>>>()

  on<K extends keyof E>(name: K, fn: Listener<E[K]>): Off {
    const entry: Listener<E[K]> = event => fn(event) // the same function may listen twice
    const known = this.listeners.get(name) ?? new Set()
    this.listeners.set(name, known.add(entry))
    return () => known.delete(entry)
  }

  /** Resolves at the next event of that name. */
  next<K extends keyof E>(name: K): Promise<E[K]> {
    return new Promise(resolve => {
      const off = this.on(name, event => {
        off()
        resolve(event)
      })
    })
  }

  emit<K extends keyof E>(name: K, ...event: E[K] extends void ? [] : [E[K]]): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) {
      try {
        listener(event[0] as never)
      } catch (error) {
        // One listener's fault must not keep the event from the others, nor stop the work that raised it.
        queueMicrotask(() => {
          throw error
        })
      }
    }
  }
}

/** An event that its listeners can hold back. */
export function heldEvent(): { preventDefault(): void; readonly held: boolean } {
  let held = false
  return {
    preventDefault: () => {
      held = true
    },
    get held() {
      return held
    },
  }
}
