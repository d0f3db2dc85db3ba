/*
 * Checks date groups, relative times, durations and greetings against fixed moments, with Chinese
 * as the language unless a test switches it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { setLanguage } from '../../../shared/texts/translate'
import { dateGroupLabel, formatDateTime, formatDuration, greeting, relativeTime } from './time-labels'

/**
 * Without a zone the text is read as local time, which is also how the labels find midnight.
 */
const at = (text: string) => new Date(text).getTime()
const now = '2026-03-10T00:30'

test.each([
  ['2026-03-10T00:00', now, '今天'],
  ['2026-03-08T23:30', now, '过去 7 天'],
  ['2026-03-09T22:00', '2026-03-10T23:00', '昨天'], // 25 hours each, but not the same day
  ['2026-02-20T12:00', now, '过去 30 天'],
  ['2026-01-05T12:00', now, '一月'],
  ['2025-12-31T12:00', '2026-03-10T00:30', '2025 年'],
])('the group of %s, seen at %s, is %s', (time, seen, label) => {
  expect(dateGroupLabel(at(time), at(seen))).toBe(label)
})

// The first row is 59 seconds old, just under a minute. 21:30 is three hours back but before
// midnight, so the day wins over the hours.
test.each([
  ['2026-03-10T00:29:01', '刚刚'],
  ['2026-03-10T00:40', '刚刚'], // clocks differ
  ['2026-03-10T00:20', '10 分钟前'],
  ['2026-03-09T21:30', '昨天'],
  ['2026-01-05T12:00', '1月5日'],
  ['2025-01-05T12:00', '2025年1月5日'],
])('%s is %s', (time, label) => {
  expect(relativeTime(at(time), at(now))).toBe(label)
})

test('yesterday begins at its midnight, also when it had 25 hours', () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'Europe/Berlin')
  // Berlin's clocks go back on that Sunday. Counting 24 hours back from Monday's midnight would
  // give Sunday 01:00 and miss 00:30.
  const [night, monday] = [at('2026-10-25T00:30'), at('2026-10-26T08:00')]
  expect([dateGroupLabel(night, monday), relativeTime(night, monday)]).toEqual(['昨天', '昨天'])
})

test('an English date cannot be read with its day for the month', async () => {
  expect(formatDateTime(at('2026-03-09T14:05'))).toBe('3/9 14:05')
  await setLanguage('en')
  expect(formatDateTime(at('2026-03-09T14:05'))).toBe('Mar 9, 14:05')
  // The language is shared by the tests of this file, and the next one expects Chinese again.
  await setLanguage('zh')
})

test('durations and greetings', () => {
  expect([400, 61_000, 120_000].map(formatDuration)).toEqual(['1 秒', '1 分 1 秒', '2 分钟'])
  const hours = ['04:59', '05:00', '11:00', '13:00', '18:00', '23:00']
  expect(hours.map(hour => greeting(new Date(`2026-03-10T${hour}`)))).toEqual([
    '夜深了',
    '早上好',
    '中午好',
    '下午好',
    '晚上好',
    '夜深了',
  ])
})
