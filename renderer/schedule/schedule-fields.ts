/** The editor keeps the controls of every kind of schedule, so that looking at another kind loses nothing. */

import { dayKey, formatClock } from '../../shared/basics/format'
import { nextCronMatch, parseCron } from '../../shared/cron/cron'
import { describeFireTime, describeSchedule } from '../../shared/cron/describe'
import { parseScheduleArg, parseTaskTime } from '../../shared/cron/task-schedule'
import type { TaskSchedule } from '../../shared/schedule'
import { translate } from '../../shared/texts/translate'

export interface ScheduleFields {
  kind: TaskSchedule['kind']
  time: string
  day: string
  minute: string
  cron: string
  /** The time as a date-and-time field holds it: "2025-03-15T14:30". */
  at: string
}

export function fieldsOf(schedule: TaskSchedule | undefined, now: number): ScheduleFields {
  const usual = { kind: 'daily' as const, time: '09:00', day: 1, minute: 0, cron: '0 9 * * 1-5', at: now + 3_600_000 }
  const { kind, time, day, minute, cron, at } = { ...usual, ...schedule }
  const moment = `${dayKey(at)}T${formatClock(at).slice(0, 5)}`
  return { kind, time: time.padStart(5, '0'), day: String(day), minute: String(minute), cron, at: moment }
}

/** The schedule that was filled in. Null while its expression can't be read. */
export function scheduleOf(fields: ScheduleFields, now: number): TaskSchedule | null {
  if (fields.kind === 'cron' && !parseCron(fields.cron)) return null
  const schedule = parseScheduleArg({ ...fields, at: parseTaskTime(fields.at) ?? now })
  return typeof schedule === 'string' ? null : schedule
}

/** Why it can never run. A paused task may stay so. */
export function neverRuns(schedule: TaskSchedule, now: number): string | undefined {
  if (schedule.kind === 'once' && schedule.at <= now) return translate('这个时间已经过了')
  if (schedule.kind === 'cron' && nextCronMatch(schedule.cron, now) === null) {
    return translate('没有这样的日期，它永远不会运行')
  }
}

export function previewOf(schedule: TaskSchedule | null, now: number): string {
  if (!schedule)
    return translate(
      '这个 cron 表达式看不懂：五段（分 时 日 月 周），可以用 *、数字、范围 1-5、步长 */15、列表 1,15,30，日还可以用 L（最后一天）',
    )
  const never = neverRuns(schedule, now)
  if (never) return never
  if (schedule.kind === 'manual') return translate('只在点「现在运行」时运行')
  if (schedule.kind === 'once') return translate('在 {0} 运行一次', describeFireTime(schedule.at, now))
  const next = schedule.kind === 'cron' && nextCronMatch(schedule.cron, now)
  return describeSchedule(schedule) + (next ? ` · ${translate('下次 {0}', describeFireTime(next, now))}` : '')
}
