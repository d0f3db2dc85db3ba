const graceMs = 1000

/**
 * Waits for work that should end by itself when the turn is stopped. The user's stop counts all the same when it does
 * not: after a moment the turn goes on without it.
 */
export async function untilStopped<T>(signal: AbortSignal, work: Promise<T>, otherwise: T): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  let wait = () => {}
  const stopped = new Promise<T>(resolve => {
    wait = () => {
      timer = setTimeout(resolve, graceMs, otherwise)
    }
  })
  if (signal.aborted) wait()
  else signal.addEventListener('abort', wait, { once: true })
  try {
    return await Promise.race([work, stopped])
  } finally {
    signal.removeEventListener('abort', wait)
    clearTimeout(timer)
  }
}
