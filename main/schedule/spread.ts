/** Things that are set for the same minute do not all start in the same second. Each keeps its own offset. */

import { fnvNumber } from '../../shared/basics/hash'
import { cronIntervalMinutes } from '../../shared/cron/cron'

/** A fraction from 0 up to 1, the same for the same id. */
function idHash(id: string): number {
  return fnvNumber(id) / 2 ** 32
}

/** What repeats comes up to half its interval late, at most 30 minutes; a reminder at :00 or :30 up to 90 s early. */
export function jitterCronTime(
  cron: { id: string; cron: string; recurring: boolean },
  match: number,
  now: number,
): number {
  const share = idHash(cron.id)
  if (!cron.recurring) return new Date(match).getMinutes() % 30 === 0 ? match - Math.floor(share * 90_000) : match
  const interval = Math.min(60, cronIntervalMinutes(cron.cron, now) ?? 60)
  return match + Math.floor(share * interval * 30_000)
}

export function taskFireDelay(taskId: string): number {
  return Math.floor(idHash(taskId) * 180_000)
}
