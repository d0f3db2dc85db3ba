/*
 * Labels a time more coarsely the older it is: the clock alone for today, then with "昨天", then
 * with month and day, and for other years the date without the clock.
 */
import { translate } from '../../../shared/texts/translate'
import { formatHourMinute, startOfDay } from '../../content/time-labels'

/** The hour for what is recent, the date for what is not. */
export function formatTurnTime(time: number, now = Date.now()): string {
  const date = new Date(time)
  const clock = formatHourMinute(time)
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  const today = startOfDay(now)
  if (startOfDay(time) === today) return clock
  // One millisecond before today's start lies in yesterday, even where a clock change makes that
  // day 23 or 25 hours long.
  if (startOfDay(time) === startOfDay(today - 1)) return translate('昨天 {0}', clock)
  if (year === new Date(now).getFullYear()) return translate('{0}月{1}日 {2}', month, day, clock)
  return translate('{0}年{1}月{2}日', year, month, day)
}
