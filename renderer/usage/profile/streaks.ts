import { dayKey } from '../../../shared/basics/format'
import { dayMs, noonOf } from '../ranges'

/** Runs of days without a gap. The current one goes on until a whole day has passed without use. */
export function usageStreaks(days: Set<string>, now = Date.now()): { longest: number; current: number } {
  const today = noonOf(now)
  const runFrom = (time: number) => {
    let length = 0
    while (days.has(dayKey(time - length * dayMs))) length++
    return length
  }
  const ends = [...days].map(day => Date.parse(`${day}T12:00`)).filter(noon => !days.has(dayKey(noon + dayMs)))
  return {
    longest: Math.max(0, ...ends.map(runFrom)),
    current: runFrom(days.has(dayKey(today)) ? today : today - dayMs),
  }
}
