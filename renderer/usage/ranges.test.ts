/*
 * Tests which days a range covers and how they are grouped into bars. The fixed moment is half
 * past midnight soon after a clock change, where stepping back by 24 hours from the time itself
 * could land on a wrong date.
 */
import { expect, test } from 'vitest'
import type { UsageStats } from '../../shared/chat/usage'
import { isLabelled, usageBars, usageRangeDays } from './ranges'

/**
 * Only the keys matter for the range, so the days themselves stay empty.
 */
const book = (...days: string[]): Pick<UsageStats, 'days'> => ({ days: Object.fromEntries(days.map(day => [day, {}])) })
const now = new Date(2025, 2, 11, 0, 30).getTime() // two days after clocks were changed in America
const totals = { input: 1, output: 2, cached: 0, reasoning: 0, requests: 1, est: 0 }

// Each row holds the range, the book, the first and last day and the number of days. An empty book
// still yields today, and the set size would reveal a date that came twice.
test.each([
  ['7d', book(), ['2025-03-05', '2025-03-11'], 7],
  ['all', book(), ['2025-03-11', '2025-03-11'], 1],
  ['all', book('2025-03-11', '2025-03-10'), ['2025-03-10', '2025-03-11'], 2],
  ['all', book('2024-12-02'), ['2024-12-02', '2025-03-11'], 100],
] as const)('the range %s of a book goes from its first day to today', (range, stats, ends, count) => {
  const days = usageRangeDays(range, stats, now)
  expect([days[0], days.at(-1)]).toEqual(ends)
  expect(new Set(days).size).toBe(count)
})

test('long ranges share bars among neighbouring days, today has one for every hour', () => {
  // These 61 days are just over the limit of 60 bars, so two days share one: ceil(61 / 2) = 31
  // bars, the first with the sums of both used days.
  const days = usageRangeDays('all', book('2025-01-10'), now)
  const bars = usageBars('all', days, {}, { '2025-01-10': totals, '2025-01-11': totals })
  expect(days).toHaveLength(61)
  expect(bars).toHaveLength(31)
  expect(bars.slice(0, 2)).toEqual([
    { key: '2025-01-10', label: '1月10日', totals: { ...totals, input: 2, output: 4, requests: 2 } },
    { key: '2025-01-12', label: '1月12日', totals: undefined },
  ])
  const hours = usageBars('today', ['2025-03-11'], { '2025-03-11 09': totals }, {})
  expect(hours.flatMap(({ label, totals }) => (totals ? label : []))).toEqual(['9时'])
  // With 24 bars the step is 3. Bar 21 loses its label because it stands only 2 before the last
  // one, where at least 3 are needed.
  expect(hours.flatMap((_, i) => (isLabelled(i, 24) ? i : []))).toEqual([0, 3, 6, 9, 12, 15, 18, 23])
})
