import type { ProviderEntry } from '../../../shared/models/providers'
import { HttpError, isRateLimit, taskIdOf, technicalReason } from '../../models'
import { log } from '../../shell'
import { refusalIn } from '../service/errors'
import type { MediaTask } from '../services'

const mostTries = 7
/** A service that asks for more has closed for today. */
const longestWait = 10 * 60_000

/** Runs a job when its service has a place for it, and again when the service turns it away as one too many. */
export async function runWithProviderSlot<Result>(
  { workshop: { slots, pause }, signal }: Pick<MediaTask, 'workshop' | 'signal'>,
  provider: ProviderEntry,
  onWait: () => void,
  run: () => Promise<Result>,
): Promise<Result> {
  for (let tries = 1; ; tries++) {
    const release = await slots.take(provider, signal, onWait)
    let wait = 0
    try {
      return await run()
    } catch (error) {
      // What the service has taken is paid for: it is never submitted twice.
      if (signal.aborted || taskIdOf(error) || refusalIn(error) !== 'busy' || tries === mostTries) throw error
      const asked = error instanceof HttpError ? error.retryAfter : 0
      if (asked > longestWait) throw error
      const name = provider.name || provider.baseURL
      const isRate = error instanceof HttpError && isRateLimit(error)
      const limit = isRate ? '' : ` — it takes ${slots.lowerLimit(provider.id)} at once`
      log(`job turned away as busy by ${name} (${technicalReason(error)})${limit}; waiting for a place`)
      onWait()
      wait = Math.max(asked, Math.min(20_000, 1000 * 2 ** tries))
    } finally {
      release()
    }
    await pause(wait, signal)
  }
}
