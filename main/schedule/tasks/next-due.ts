/*
 * Works out when a task is next due from its schedule and limits, or gives null when no time is
 * left.
 */
import { dayKey } from '../../../shared/basics/format'
import { nextCronMatch } from '../../../shared/cron/cron'
import { scheduleToCron } from '../../../shared/cron/task-schedule'
import type { ScheduledTask } from '../../../shared/schedule'

/** The first time after that one, without those that are left out. */
export function nextTaskDue(
  { enabled, schedule, lastDue = 0, limits = {} }: Pick<ScheduledTask, 'enabled' | 'schedule' | 'lastDue' | 'limits'>,
  after: number,
): number | null {
  if (!enabled) return null
  // `after` plays no part: a missed single time stays due until `lastDue` reaches it.
  if (schedule.kind === 'once') return schedule.at > lastDue ? schedule.at : null
  const cron = scheduleToCron(schedule)
  const { from = 0, until = Number.POSITIVE_INFINITY, except = [] } = limits
  // The match is later than the time given, so `from - 1` lets one exactly at `from` count.
  let next = cron === null ? null : nextCronMatch(cron, Math.max(after, from - 1))
  while (cron && next !== null && except.includes(dayKey(next))) next = nextCronMatch(cron, next)
  return next !== null && next <= until ? next : null
}
