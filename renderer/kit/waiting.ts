import { within } from '../../shared/pacing/within'

export function pause(ms: number): Promise<void> {
  return new Promise(resolve => setTimeout(resolve, ms))
}

/** Until the work has ended, however it did, but no longer than `ms`. */
export async function atMost(ms: number, work: Promise<unknown>): Promise<void> {
  await within(ms, Promise.allSettled([work]), () => {})
}

/** Which of the events came first. Nothing when none came within so many `ms`. */
export async function firstEvent(target: EventTarget, names: string[], ms?: number): Promise<string | undefined> {
  const listening = new AbortController()
  const first = new Promise<string>(resolve => {
    for (const name of names) target.addEventListener(name, () => resolve(name), { signal: listening.signal })
  })
  try {
    return await (ms === undefined ? first : within(ms, first, () => undefined))
  } finally {
    listening.abort()
  }
}
