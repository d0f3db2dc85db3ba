/** Five-field cron expressions, in the local time of this computer. */

/** Every set holds its values in rising order. */
export interface ParsedCron {
  minute: Set<number>
  hour: Set<number>
  /** Day of the month. */
  dom: Set<number>
  /** The expression names the last day of the month. */
  lastDay: boolean
  month: Set<number>
  /** Day of the week, Sunday being 0. */
  dow: Set<number>
  /** The field is a plain star. */
  domAny: boolean
  dowAny: boolean
  /** The expression keeps an interval all through the hour or the day, and names no times of day. */
  steady: boolean
}

export function parseCron(expression: string): ParsedCron | null {
  const fields = cronFields(expression)
  if (!fields) return null
  const minute = parseCronField(fields[0], 0, 59)
  const hour = parseCronField(fields[1], 0, 23)
  const days = fields[2].split(',')
  const numbered = days.filter(day => day !== 'L')
  const lastDay = numbered.length < days.length
  const dom = lastDay && numbered.length === 0 ? new Set<number>() : parseCronField(numbered.join(','), 1, 31)
  const month = parseCronField(fields[3], 1, 12)
  const dow = parseCronField(fields[4], 0, 7)
  if (!minute || !hour || !dom || !month || !dow) return null
  const weekdays = dow.delete(7) ? new Set([0, ...dow]) : dow
  const anyDay = { domAny: fields[2] === '*', dowAny: fields[4] === '*' }
  const steady = fields[0].startsWith('*') || fields[1] === '*'
  return { minute, hour, dom, lastDay, month, dow: weekdays, ...anyDay, steady }
}

type CronFields = [minute: string, hour: string, dom: string, month: string, dow: string]

export function cronFields(expression: string): CronFields | null {
  const fields = expression.trim().split(/\s+/)
  return fields.length === 5 ? (fields as CronFields) : null
}

function parseCronField(field: string, lowest: number, highest: number): Set<number> | null {
  const values: number[] = []
  for (const element of field.split(',')) {
    const match = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(element)
    if (!match) return null
    const [, first, last, every] = match
    const start = Number(first ?? lowest)
    const end = Number(last ?? (first === undefined || every !== undefined ? highest : start))
    const step = Number(every ?? 1)
    if (step < 1 || start < lowest || end > highest || start > end) return null
    for (let value = start; value <= end; value += step) values.push(value)
  }
  return new Set(values.sort((a, b) => a - b))
}

const dayMs = 86_400_000

/** Long enough to meet a 29 February. */
const daysSearched = 5 * 366

/**
 * The first matching minute after the minute of `time`. It walks the calendar, not the clock: a time of day that summer
 * time skips comes an hour later, and one that its end repeats comes once. Intervals go on in the repeated hour.
 */
export function nextCronMatch(expression: string | ParsedCron, time: number): number | null {
  const cron = typeof expression === 'string' ? parseCron(expression) : expression
  if (!cron) return null
  const from = new Date(time)
  const day = new Date(Date.UTC(from.getFullYear(), from.getMonth(), from.getDate()))
  let after = from.getHours() * 60 + from.getMinutes()
  for (let days = 0; days <= daysSearched; days++) {
    const match = dayMatches(cron, day) ? matchOnDay(cron, day, after, time) : null
    if (match !== null) return match
    day.setTime(day.getTime() + dayMs)
    after = -1
  }
  return null
}

/** `day` holds the date in its UTC fields. When both day fields are restricted, either of them is enough. */
function dayMatches({ month, dom, lastDay, dow, domAny, dowAny }: ParsedCron, day: Date): boolean {
  if (!month.has(day.getUTCMonth() + 1)) return false
  const byDate = dom.has(day.getUTCDate()) || (lastDay && new Date(day.getTime() + dayMs).getUTCDate() === 1)
  const byWeekday = dow.has(day.getUTCDay())
  return domAny || dowAny ? byDate && byWeekday : byDate || byWeekday
}

function matchOnDay(cron: ParsedCron, day: Date, afterMinuteOfDay: number, afterTime: number): number | null {
  if (cron.steady) {
    const start = new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate())
    const end = new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate() + 1)
    const isLonger = end.getTimezoneOffset() > start.getTimezoneOffset()
    if (isLonger) return matchByTheClock(cron, Math.max(start.getTime() - 1, afterTime), end.getTime())
  }
  for (const hour of cron.hour) {
    if (hour * 60 + 59 <= afterMinuteOfDay) continue
    for (const minute of cron.minute) {
      if (hour * 60 + minute <= afterMinuteOfDay) continue
      const match = new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate(), hour, minute).getTime()
      if (match > afterTime) return match // in a repeated hour, a later minute can be an earlier moment
    }
  }
  return null
}

function matchByTheClock({ hour, minute }: ParsedCron, after: number, end: number): number | null {
  for (let time = (Math.floor(after / 60_000) + 1) * 60_000; time < end; time += 60_000) {
    const date = new Date(time)
    if (hour.has(date.getHours()) && minute.has(date.getMinutes())) return time
  }
  return null
}

/** The last match after `from` and not after `until`. */
export function lastCronMatch(expression: string, from: number, until: number): number | null {
  const cron = parseCron(expression)
  let last: number | null = null
  for (let steps = 0; cron && steps < 20_000; steps++) {
    const next = nextCronMatch(cron, last ?? from)
    if (next === null || next > until) break
    last = next
  }
  return last
}

/** The gap between the next two matches. */
export function cronIntervalMinutes(expression: string, from: number): number | null {
  const first = nextCronMatch(expression, from)
  const second = first === null ? null : nextCronMatch(expression, first)
  return first === null || second === null ? null : (second - first) / 60_000
}
