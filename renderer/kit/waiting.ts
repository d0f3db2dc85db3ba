export function pause(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}

/** Until the work has ended, however it did, but no longer than `ms`. */
export async function atMost(ms: number, work: Promise<unknown>): Promise<void> {
  await Promise.race([Promise.allSettled([work]), pause(ms)])
}

/** Which of the events came first. Nothing when none came `within` so many ms. */
export function firstEvent(target: EventTarget, names: string[], within?: number): Promise<string | undefined> {
  const listening = new AbortController()
  const { signal } = listening
  return new Promise<string | undefined>(resolve => {
    for (const name of names) target.addEventListener(name, () => resolve(name), { signal })
    const timer = within === undefined ? undefined : setTimeout(() => resolve(undefined), within)
    signal.addEventListener('abort', () => clearTimeout(timer))
  }).finally(() => listening.abort())
}
