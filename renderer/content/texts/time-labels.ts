import { formatClock, formatSeconds, monthLabel } from '../../../shared/basics/format'
import { getLanguage, localeTag, translate } from '../../../shared/texts/translate'

/** How times and durations are called everywhere. Times are in ms; `now` can be given by whoever knows better. */

/** The group of a list that a time belongs to. */
export function dateGroupLabel(time: number, now = Date.now()): string {
  return dateGroup(time, now).label
}

/** A date's group with its earliest time, so that long lists need to ask only once for each group. */
export function dateGroup(time: number, now: number): { label: string; from: number } {
  for (const { days, label } of recentGroups) {
    const from = startOfDay(now, days)
    if (time >= from) return { label: translate(label), from }
  }
  const date = new Date(time)
  const year = date.getFullYear()
  if (year !== new Date(now).getFullYear()) return { label: translate('{0} 年', year), from: +new Date(year, 0) }
  return {
    label: date.toLocaleDateString(localeTag(), { month: 'long' }),
    from: +new Date(year, date.getMonth()),
  }
}

/** How many days before today each begins. */
const recentGroups = [
  { days: 0, label: '今天' },
  { days: 1, label: '昨天' },
  { days: 7, label: '过去 7 天' },
  { days: 30, label: '过去 30 天' },
]

export function relativeTime(time: number, now = Date.now()): string {
  const seconds = Math.max(0, Math.round((now - time) / 1000))
  if (seconds < 60) return translate('刚刚')
  if (seconds < 3600) return translate('{0} 分钟前', Math.floor(seconds / 60))
  if (time >= startOfDay(now)) return translate('{0} 小时前', Math.floor(seconds / 3600))
  if (time >= startOfDay(now, 1)) return translate('昨天')
  const sameYear = new Date(time).getFullYear() === new Date(now).getFullYear()
  return new Date(time).toLocaleDateString(localeTag(), {
    year: sameYear ? undefined : 'numeric',
    month: 'short',
    day: 'numeric',
  })
}

/** "2025年3月9日" */
export function formatDate(time: number): string {
  return new Date(time).toLocaleDateString(localeTag(), { year: 'numeric', month: 'short', day: 'numeric' })
}

/** "3/9 14:05", in English "Mar 9, 14:05". */
export function formatDateTime(time: number): string {
  const month = getLanguage() === 'en' ? 'short' : 'numeric'
  const parts = { month, day: 'numeric', hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const
  return new Date(time).toLocaleString(localeTag(), parts)
}

/** The hour for what is recent, the date for what is not. */
export function formatTurnTime(time: number, now = Date.now()): string {
  const date = new Date(time)
  const clock = formatHourMinute(time)
  const [year, month, day] = [date.getFullYear(), monthLabel(date.getMonth() + 1), date.getDate()]
  const today = startOfDay(now)
  if (startOfDay(time) === today) return clock
  if (startOfDay(time) === startOfDay(today - 1)) return translate('昨天 {0}', clock)
  if (year === new Date(now).getFullYear()) return translate('{0}月{1}日 {2}', month, day, clock)
  return translate('{0}年{1}月{2}日', year, month, day)
}

/** "09:05", in every language. */
export function formatHourMinute(time: number): string {
  return formatClock(time).slice(0, 5)
}

/** Never less than a second. */
export function formatDuration(milliseconds: number): string {
  return formatSeconds(Math.max(1, milliseconds / 1000))
}

/** From which hour on which greeting holds. */
const greetings: [fromHour: number, text: string][] = [
  [23, '夜深了'],
  [18, '晚上好'],
  [13, '下午好'],
  [11, '中午好'],
  [5, '早上好'],
  [0, '夜深了'],
]

export function greeting(now = new Date()): string {
  const text = greetings.find(([fromHour]) => now.getHours() >= fromHour)?.[1]
  return translate(text ?? '')
}

/** The local midnight before a time, or some days earlier: a day on which the clock is changed has 23 or 25 hours. */
export function startOfDay(time: number, daysBefore = 0): number {
  return new Date(time).setHours(-24 * daysBefore, 0, 0, 0)
}
