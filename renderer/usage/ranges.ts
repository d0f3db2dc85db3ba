import { dayKey, dayKeyLabel, twoDigits } from '../../shared/basics/format'
import { accumulateUsage, type UsageStats, type UsageTotals } from '../../shared/chat/usage'
import { translate } from '../../shared/texts/translate'

export type UsageRange = 'today' | '7d' | '30d' | 'all'

export const dayMs = 86_400_000

/** Whole days counted from here always land on the right date, also where the clock was changed in between. */
export function noonOf(time: number): number {
  return new Date(time).setHours(12, 0, 0, 0)
}

/** The dates of a range that ends today, oldest first. */
export function usageRangeDays(range: UsageRange, { days }: Pick<UsageStats, 'days'>, now = Date.now()): string[] {
  const count = { today: 1, '7d': 7, '30d': 30, all: daysSince(Object.keys(days).sort()[0], now) }[range]
  return Array.from({ length: count }, (_, i) => dayKey(noonOf(now) - (count - 1 - i) * dayMs))
}

function daysSince(first: string | undefined, now: number): number {
  if (!first) return 1
  return Math.max(1, Math.round((noonOf(now) - Date.parse(`${first}T12:00`)) / dayMs) + 1)
}

/** One bar of the chart; without totals when nothing was used. */
export interface UsageBar {
  key: string
  label: string
  totals?: UsageTotals
}

const mostBars = 60

/** Today by hours, other ranges by days, long ones by groups of days. */
export function usageBars(
  range: UsageRange,
  days: string[],
  hours: UsageStats['hours'],
  perDay: Record<string, UsageTotals>,
): UsageBar[] {
  if (range === 'today') {
    return Array.from({ length: 24 }, (_, hour) => {
      const key = `${days[0]} ${twoDigits(hour)}`
      return { key, label: translate('{0}时', hour), totals: hours[key] }
    })
  }
  const size = Math.ceil(days.length / mostBars)
  return Array.from({ length: Math.ceil(days.length / size) }, (_, i) => {
    const group = days.slice(i * size, (i + 1) * size)
    const key = group[0] ?? ''
    const totals = group.reduce<UsageTotals | undefined>(
      (sum, day) => (perDay[day] ? accumulateUsage(sum, perDay[day]) : sum),
      undefined,
    )
    return { key, label: dayKeyLabel(key), totals }
  })
}

/** Whether a bar's label is shown: only so many that they have room, and always the last one. */
export function isLabelled(index: number, count: number): boolean {
  if (index === count - 1) return true
  const step = count <= 10 ? 1 : count <= 20 ? 2 : Math.ceil(count / 8)
  return index % step === 0 && count - 1 - index >= Math.ceil(0.7 * step)
}
