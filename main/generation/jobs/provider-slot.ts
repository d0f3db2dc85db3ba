import { anyOf } from '../../../shared/any-of'
import type { ProviderEntry } from '../../../shared/providers'
import { errorMessage, taskIdOf, technicalReason } from '../../models'
import { log } from '../../shell'
import { statusOf } from '../service/polling'
import type { Making } from '../services'

const mostTries = 7

/** Runs a job when its service has a place for it, and again when the service turns it away as one too many. */
export async function runWithProviderSlot<Result>(
  { makers: { slots, pause }, signal }: Pick<Making, 'makers' | 'signal'>,
  provider: ProviderEntry,
  onWait: () => void,
  run: () => Promise<Result>,
): Promise<Result> {
  for (let tries = 1; ; tries++) {
    const release = await slots.take(provider, signal, onWait)
    try {
      return await run()
    } catch (error) {
      // What the service has taken is paid for: it is never submitted twice.
      if (signal.aborted || taskIdOf(error) || !isBusyRefusal(error) || tries === mostTries) throw error
      const limit = slots.lowerLimit(provider.id)
      const name = provider.name || provider.baseURL
      log(
        `job turned away as busy by ${name} (${technicalReason(error)}) — it takes ${limit} at once; waiting for a place`,
      )
      onWait()
    } finally {
      release()
    }
    await pause(Math.min(20_000, 1000 * 2 ** tries), signal)
  }
}

const busyWords = anyOf(
  /concurren|too many (tasks|jobs|requests|running)|rate.?limit|limit exceeded|server busy|overload/,
  /并发|任务数.{0,6}(上限|超)|队列已满|繁忙/,
)

/** Waiting would not help an account that is out of money, whatever status says so. */
export function isBusyRefusal(error: unknown): boolean {
  const text = `${errorMessage(error)} ${error instanceof Error && 'body' in error ? error.body : ''}`
  if (/quota|balance|billing|insufficient|余额|额度/i.test(text)) return false
  return statusOf(error) === 429 || busyWords.test(text)
}
