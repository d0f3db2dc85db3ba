import { dayKey } from '../../../shared/basics/format'
import { dayMs, noonOf } from '../ranges'

export interface HeatmapDay {
  key: string
  value: number
  /** How much was used, from 0 for a day without use to 4. */
  level: number
  future: boolean
}

const weekCount = 53

/** The last year in weeks, oldest first, each from Monday to Sunday. */
export function heatmapWeeks(values: Record<string, number>, now = Date.now()): HeatmapDay[][] {
  const today = noonOf(now)
  const sinceMonday = (new Date(today).getDay() + 6) % 7
  const first = today - (sinceMonday + 7 * (weekCount - 1)) * dayMs
  const levelOf = levelsOf(Object.values(values))
  return Array.from({ length: weekCount }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => {
      const time = first + (7 * week + day) * dayMs
      const key = dayKey(time)
      const value = values[key] ?? 0
      return { key, value, level: levelOf(value), future: time > today + dayMs / 2 }
    }),
  )
}

/** Levels by quarters of all days of use, so that a single busy day doesn't fade all others. */
function levelsOf(values: number[]): (value: number) => number {
  const used = values.filter(value => value > 0).sort((a, b) => a - b)
  const limits = [0.25, 0.5, 0.75].map(share => used[Math.min(used.length - 1, Math.floor(share * used.length))] ?? 0)
  return value => (value > 0 ? 1 + limits.filter(limit => value > limit).length : 0)
}
