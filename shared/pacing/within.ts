/**
 * Waits for work no longer than `ms`, nor after the signal has come. Then `late` answers in its place, or throws; the
 * work itself goes on. No timer stays behind.
 */
export function within<Result, Late>(
  ms: number,
  work: Promise<Result>,
  late: () => Late,
  signal?: AbortSignal,
): Promise<Result | Late> {
  let giveUp = () => {}
  const givenUp = new Promise<void>(resolve => (giveUp = resolve)).then(late)
  const timer = setTimeout(giveUp, ms)
  if (signal?.aborted) giveUp()
  signal?.addEventListener('abort', giveUp)
  return Promise.race([work, givenUp]).finally(() => {
    clearTimeout(timer)
    signal?.removeEventListener('abort', giveUp)
  })
}
