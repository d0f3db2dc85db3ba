import { once } from 'node:events'
import type { RunningTurn } from './running-turn'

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

/**
 * For whatever begins anew. While the program ends, a turn stands still: nobody would note what it does any more, and after
 * the next start it would do that again.
 */
export async function unlessEnding({ engine, signal }: Pick<RunningTurn, 'engine' | 'signal'>): Promise<void> {
  if (engine.program.checkpoints.closed && !signal.aborted) await once(signal, 'abort')
}
