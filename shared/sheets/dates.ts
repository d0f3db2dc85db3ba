/** Sheets count days since 1900, and take 1900 for a leap year: day 60 is 29 February. */
const start = Date.UTC(1899, 11, 30)
const dayLength = 86_400_000

export function dateOf(day: number): Date {
  const whole = Math.floor(day)
  return new Date(start + (whole < 60 ? whole + 1 : whole) * dayLength + Math.round((day - whole) * 86_400) * 1000)
}

export function dayOf(year: number, month: number, day: number): number {
  const count = (Date.UTC(year < 1900 ? year + 1900 : year, month - 1, day) - start) / dayLength
  return count < 61 ? count - 1 : count
}

/** The user's own time, as a sheet counts it. */
export function dayNow(now = new Date()): number {
  return (
    dayOf(now.getFullYear(), now.getMonth() + 1, now.getDate()) +
    (now.getHours() * 3600 + now.getMinutes() * 60 + now.getSeconds()) / 86_400
  )
}

const written =
  /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})(?:[ T]+(\d{1,2}):(\d{2})(?::(\d{2}))?)?$|^(\d{4})年(\d{1,2})月(\d{1,2})日$|^(\d{1,2}):(\d{2})(?::(\d{2}))?$/

/** "2026-12-28", "2026年12月28日", "8:30". Others are read in another way in each country. */
export function dayIn(text: string): number | null {
  const found = written.exec(text.trim())
  if (!found) return null
  const at = (i: number) => Number(found[i] ?? 0)
  const [year, month, day] = [at(1) || at(8), at(3) || at(9), at(4) || at(10)]
  const clock = ((at(5) || at(11)) * 3600 + (at(6) || at(12)) * 60 + (at(7) || at(13))) / 86_400
  if (!year) return clock
  const date = new Date(Date.UTC(year, month - 1, day))
  return date.getUTCMonth() === month - 1 && year >= 1900 ? dayOf(year, month, day) + clock : null
}
