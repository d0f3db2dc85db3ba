/** Until the work has ended, however it did, but no longer than `ms`. */
export async function atMost(ms: number, work: Promise<unknown>): Promise<void> {
  await Promise.race([Promise.allSettled([work]), new Promise(resolve => setTimeout(resolve, ms))])
}

/** The first of these events. */
export function eventOf(target: EventTarget, ...names: string[]): Promise<Event> {
  return new Promise(resolve => {
    for (const name of names) target.addEventListener(name, resolve, { once: true })
  })
}
