/** Schedules in words, for the user and for the model. */
import { dayKey, dayKeyLabel, formatClock, monthLabel } from '../basics/format'
import type { ConversationCron, ScheduledTask, TaskSchedule } from '../schedule'
import { translate } from '../texts/translate'
import { cronFields, lastCronMatch, nextCronMatch, parseCron } from './cron'
import { scheduleToCron } from './task-schedule'

/** Sunday first. */
export function weekdayNames(): string[] {
  return [
    translate('周日'),
    translate('周一'),
    translate('周二'),
    translate('周三'),
    translate('周四'),
    translate('周五'),
    translate('周六'),
  ]
}

const clock = (hour = '', minute = '') => `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
const weekly = (day: number, time: string) => translate('每{0} {1}', weekdayNames()[day % 7] ?? '', time)

/** The usual shapes of an expression, with N for a number, and their words from those numbers. */
const shapes: Record<string, (...numbers: string[]) => string | undefined> = {
  '* * * * *': () => translate('每分钟'),
  // Each hour, day and month counts anew: "every 14 days" would come again two days after the 29th. Such times are named.
  '*/N * * * *': minutes => (60 % Number(minutes) === 0 ? translate('每 {0} 分钟', minutes) : undefined),
  'N * * * *': minute => translate('每小时（第 {0} 分）', minute),
  'N */N * * *': (_, hours) => (24 % Number(hours) === 0 ? translate('每 {0} 小时', hours) : undefined),
  'N N * * *': (minute, hour) => translate('每天 {0}', clock(hour, minute)),
  'N N * * 1-5': (minute, hour) => translate('工作日 {0}', clock(hour, minute)),
  'N N * * N': (minute, hour, day) => weekly(Number(day), clock(hour, minute)),
  'N N */N * *': (minute, hour, days) =>
    Number(days) < 5 ? translate('每 {0} 天 {1}', days, clock(hour, minute)) : undefined,
  'N N N N *': (minute, hour, day, month) =>
    translate('{0} 月 {1} 日 {2}', monthLabel(Number(month)), day, clock(hour, minute)),
  'N N L * *': (minute, hour) => translate('每月最后一天 {0}', clock(hour, minute)),
  'N N N * *': (minute, hour, day) => translate('每月 {0} 日 {1}', day, clock(hour, minute)),
}

/** An unusual expression stands for itself. */
export function describeCron(expression: string): string {
  const shape = cronFields(expression)?.map(field => field.replace(/^(\*\/)?\d+$/, '$1N'))
  const words = shapes[shape?.join(' ') ?? '']
  return words?.(...(expression.match(/\d+/g) ?? [])) ?? describeTimes(expression) ?? expression
}

/** Several times of day, weekdays, days of the month or months: "每周一、周三 09:00", "每月 1、15 日 09:00". */
function describeTimes(expression: string): string | undefined {
  const cron = parseCron(expression)
  if (!cron || cron.lastDay) return undefined
  const list = (values: Iterable<string | number>) => [...values].join(translate('、'))
  const isHourly = cron.domAny && cron.dowAny && cron.month.size === 12 && cron.hour.size === 24
  if (isHourly && cron.minute.size < 10) return translate('每小时（第 {0} 分）', list(cron.minute))
  if (cron.steady || cron.minute.size * cron.hour.size > 5) return undefined
  const times = list([...cron.hour].flatMap(hour => [...cron.minute].map(minute => clock(`${hour}`, `${minute}`))))
  const { dom, month, dow, domAny, dowAny } = cron
  const weekdays = list([...dow].map(day => weekdayNames()[day] ?? ''))
  if (month.size < 12) {
    if (domAny && dowAny) return translate('{0} 月每天 {1}', list(month), times)
    if (domAny) return translate('{0} 月每{1} {2}', list(month), weekdays, times)
    return dowAny ? translate('{0} 月的 {1} 日 {2}', list(month), list(dom), times) : undefined
  }
  if (domAny && dowAny) return translate('每天 {0}', times)
  if (domAny) return translate('每{0} {1}', weekdays, times)
  return dowAny ? translate('每月 {0} 号 {1}', list(dom), times) : undefined
}

export function describeSchedule(schedule: TaskSchedule, now = Date.now()): string {
  if (schedule.kind === 'manual') return translate('手动运行')
  if (schedule.kind === 'once') return translate('一次：{0}', describeFireTime(schedule.at, now))
  return describeCron(scheduleToCron(schedule) ?? '')
}

/** With what it leaves out from now on: "每周三 18:00，到1月31日，1月6日除外". */
export function describeTask({ schedule, limits = {} }: Pick<ScheduledTask, 'schedule' | 'limits'>, now = Date.now()) {
  const { from = 0, until, except = [] } = limits
  const left = except.filter(day => day >= dayKey(now)).map(dayKeyLabel)
  return [
    describeSchedule(schedule, now),
    from > now && translate('从{0}起', dayKeyLabel(dayKey(from))),
    until && translate('到{0}为止', dayKeyLabel(dayKey(until - 1))), // midnight ends the day before
    left.length > 0 && translate('{0}除外', left.join(translate('、'))),
  ]
    .filter(Boolean)
    .join(translate('，'))
}

/** What repeats in a chat ends by itself, which nobody may learn only from its silence: "每天 09:00，到1月6日为止". */
export function describeRepeated({ cron = '', nextAt, expiresAt }: ConversationCron): string {
  const halfHour = 30 * 60_000
  const late = nextAt - (lastCronMatch(cron, nextAt - halfHour - 60_000, nextAt) ?? nextAt)
  const last = expiresAt && nextCronMatch(cron, expiresAt - late)
  return describeTask({ schedule: { kind: 'cron', cron }, ...(last && { limits: { until: last + 1 } }) })
}

/** The time that was asked for: a reminder for the full or half hour comes a little earlier, so that not all come at once. */
export function namedTime({ kind, cron, nextAt }: Pick<ConversationCron, 'kind' | 'cron' | 'nextAt'>): number {
  const minute = 60_000
  if (kind !== 'reminder' || !cron || nextAt % minute === 0) return nextAt
  const next = Math.ceil(nextAt / minute) * minute
  return new Date(next).getMinutes() % 30 === 0 ? next : next + minute
}

/** "今天 09:00", "明天 09:00", "3 月 15 日 09:00" */
export function describeFireTime(time: number, now = Date.now()): string {
  const date = new Date(time)
  const at = formatClock(time).slice(0, 5)
  const day = new Date(now)
  if (date.toDateString() === day.toDateString()) return translate('今天 {0}', at)
  day.setDate(day.getDate() + 1)
  if (date.toDateString() === day.toDateString()) return translate('明天 {0}', at)
  return translate('{0} 月 {1} 日 {2}', monthLabel(date.getMonth() + 1), date.getDate(), at)
}
