import { vi } from 'vitest'

const { setTimeout: later } = globalThis

/** What comes of work that a thread has not done within two seconds, and is then given up as after a minute. */
export async function afterAMinute<Result>(begin: () => Promise<Result>): Promise<Result> {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  try {
    const work = begin()
    await Promise.race([work.catch(() => {}), new Promise(resolve => later(resolve, 2000))])
    vi.advanceTimersByTime(60_000)
    return await work
  } finally {
    vi.useRealTimers()
  }
}
