/*
 * Pins down how cron expressions and task schedules are parsed, matched against local time and put
 * into words. Expected times are mostly written as local text, so the zone is fixed to New York
 * before the cases run, and the one test that changes it sets it back. Matching is checked hardest
 * around the two nights when the clocks change, wording where a pattern has no short phrase.
 */
import { afterAll, expect, test } from 'vitest'
import { lastCronMatch, nextCronMatch, parseCron } from './cron'
import { describeCron, describeFireTime, describeSchedule, namedTime } from './describe'
import { parseScheduleArg, plannedTime } from './task-schedule'

const zone = process.env.TZ
process.env.TZ = 'America/New_York'
afterAll(() => {
  // Assigning undefined to an environment variable would store the text "undefined", so a zone
  // that was unset has to be deleted.
  if (zone) process.env.TZ = zone
  else delete process.env.TZ
})

/**
 * Text without an offset is read in the current TZ. The repeated hour in November needs one, as
 * 01:30 alone could mean either pass.
 */
const at = (text: string) => new Date(text).getTime()

test.each([
  '60 * * * *',
  '* * 0 * *',
  '5-3 * * * *',
  '*/0 * * * *',
  '* * * JAN *',
  '1,,2 * * * *',
  '* * * *',
  '* * * * * *',
  '* * L, * *',
  '* L * * *',
])('%s is refused', expression => expect(parseCron(expression)).toBeNull())

// The start itself never counts. When day and weekday are both restricted, either is enough: "0 0
// 13 * 5" gives Thursday the 13th, then Friday the 14th. With a fixed hour, 01:30 runs once in the
// night that repeats it; with "*" as the hour, both passes run. A date that never comes, such as
// 30 February, gives null.
test.each([
  ['0 9 * * 1-5', '2025-03-14 09:00', '2025-03-17 09:00'],
  ['5/20 9-17 * * *', '2025-03-14 17:25:59', '2025-03-14 17:45'],
  ['45,5 * * * *', '2025-03-14 17:00', '2025-03-14 17:05'],
  ['0 9 * * 7', '2025-03-14 00:00', '2025-03-16 09:00'],
  ['0 0 13 * 5', '2025-03-08 00:00', '2025-03-13 00:00'],
  ['0 0 13 * 5', '2025-03-13 00:00', '2025-03-14 00:00'],
  ['0 0 29 2 *', '2024-03-01 00:00', '2028-02-29 00:00'],
  ['0 0 30 2 *', '2025-01-01 00:00', null],
  ['0 18 L * *', '2028-01-31 18:00', '2028-02-29 18:00'],
  ['0 18 15,L * *', '2025-04-15 18:00', '2025-04-30 18:00'],
  // Summer time skips 02:30 and, at its end, repeats 01:30.
  ['30 2 * * *', '2025-03-09 00:00', '2025-03-09 03:30'],
  ['30 1 * * *', '2025-11-02T01:30-04:00', '2025-11-03 01:30'],
  ['30 1,2 * * *', '2025-11-02T01:30-04:00', '2025-11-02 02:30'],
  ['*/5 * * * *', '2025-11-02T01:55-04:00', '2025-11-02T01:00-05:00'],
  ['*/5 * * * *', '2025-11-02T01:55-05:00', '2025-11-02T02:00-05:00'],
  ['10 * * * *', '2025-11-02T01:10-04:00', '2025-11-02T01:10-05:00'],
  ['*/5 * * * *', '2025-11-01 23:55', '2025-11-02 00:00'],
])('%s after %s comes at %s', (expression, from, next) => {
  expect(nextCronMatch(expression, at(from))).toBe(next && at(next))
})

test('the last match of a span may be its end, and is never its start', () => {
  expect(lastCronMatch('0 9 * * *', at('2025-03-10 09:00'), at('2025-03-13 09:00'))).toBe(at('2025-03-13 09:00'))
  expect(lastCronMatch('0 9 * * *', at('2025-03-10 09:00'), at('2025-03-11 08:59'))).toBeNull()
})

test.each([
  ['*/15 * * * *', '每 15 分钟'],
  ['*/45 * * * *', '每小时（第 0、45 分）'],
  ['7 */2 * * *', '每 2 小时'],
  ['0 */5 * * *', '每天 00:00、05:00、10:00、15:00、20:00'],
  [' 0  9 * * 1-5', '工作日 09:00'],
  ['0 9 * * 7', '每周日 09:00'],
  ['5 8 */2 * *', '每 2 天 08:05'],
  ['30 14 */14 * *', '每月 1、15、29 号 14:30'],
  ['30 14 15 3 *', '3 月 15 日 14:30'],
  ['0 9 1 * *', '每月 1 日 09:00'],
  ['0 9 L * *', '每月最后一天 09:00'],
  ['0 9 15,L * *', '0 9 15,L * *'],
  ['0 9 1,15 * *', '每月 1、15 号 09:00'],
  ['0 9 1 */3 *', '1、4、7、10 月的 1 日 09:00'],
  ['0 18 * 1 3,6', '1 月每周三、周六 18:00'],
  ['0 18 * 7,8 *', '7、8 月每天 18:00'],
  ['30 9,18 * * 1,3', '每周一、周三 09:30、18:30'],
  ['0 9 1-7 * 1', '0 9 1-7 * 1'],
  ['1,15,30 * * * *', '每小时（第 1、15、30 分）'],
  ['constructor', 'constructor'],
])('%s reads "%s"', (expression, words) => expect(describeCron(expression)).toBe(words))

test('a run is told by the time it is planned for, not by the minute in which it starts', () => {
  const daily = { kind: 'daily', time: '09:00' } as const
  const nine = new Date(2026, 5, 3, 9).getTime()
  // A start 2 minutes 59 seconds late still belongs to 09:00.
  expect([nine, nine + 179_000].map(start => plannedTime(daily, start))).toEqual([nine, nine])
  expect(plannedTime({ kind: 'once', at: nine + 61_000 }, nine + 61_000)).toBe(nine + 61_000)
})

// Whole minutes stay, while 08:58:31 moves on 89 seconds to 09:00. Kathmandu is 5:45 ahead of UTC,
// so rounding in UTC would miss its full hours.
test.each([
  ['America/New_York', '08:59', '08:59'],
  ['America/New_York', '08:58:31', '09:00'],
  ['America/New_York', '09:29:20', '09:30'],
  ['Asia/Kathmandu', '08:58:31', '09:00'],
])('in %s, a reminder that comes at %s was asked for at %s', (place, comes, asked) => {
  process.env.TZ = place
  const time = namedTime({ kind: 'reminder', cron: '0 9 * * *', nextAt: at(`2025-03-14 ${comes}`) })
  const named = new Date(time).toTimeString().slice(0, 5)
  // Set back before the check, so that a failure can't leave later tests in another zone.
  process.env.TZ = 'America/New_York'
  expect(named).toBe(asked)
})

// 00:05 on 10 March is only 23 hours 35 minutes after 23:30 on the 8th, so counting 24 hours would
// wrongly call it tomorrow.
test('tomorrow is the next day of the calendar, also when the night is an hour short', () => {
  const words = ['2025-03-08 23:59', '2025-03-09 09:00', '2025-03-10 00:05'].map(time =>
    describeFireTime(at(time), at('2025-03-08 23:30')),
  )
  expect(words).toEqual(['今天 23:59', '明天 09:00', '3 月 10 日 00:05'])
})

// Numbers out of range are clamped: day 9 becomes 6, Saturday, and 25:70 becomes 23:59. The "Z" is
// ignored, so 14:30 stays local. 1e20 is beyond what a Date can hold.
test.each([
  [{ kind: 'weekly', day: 9, time: '9am' }, '每周六 09:00'],
  [{ kind: 'daily', time: '25:70' }, '每天 23:59'],
  [{ kind: 'hourly', minute: 'soon' }, '每小时（第 0 分）'],
  [{ kind: 'once', at: '2020-3-15T14:30:00Z' }, '一次：3 月 15 日 14:30'],
  [{ kind: 'once', at: 'later' }, 'Error: a "once" schedule needs at ("YYYY-MM-DD HH:MM", local time).'],
  [{ kind: 'once', at: 1e20 }, 'Error: a "once" schedule needs at ("YYYY-MM-DD HH:MM", local time).'],
  ['daily', 'Error: schedule.kind must be manual, hourly, daily, weekdays, weekly, cron or once.'],
])('the schedule %j comes to "%s"', (given, words) => {
  const schedule = parseScheduleArg(given)
  expect(typeof schedule === 'string' ? schedule : describeSchedule(schedule)).toBe(words)
})
