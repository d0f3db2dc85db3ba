/*
 * Works out the date and time functions of a sheet, looked up by name. Days are numbers, with the
 * time of day as their fraction. `date` checks the range and makes a `Date` read in UTC, and
 * `dayOf` turns year, month and day back into a number. Wrong arguments throw a cell error instead
 * of returning one, so callers must catch it.
 */
import { dateOf, dayIn, dayNow, dayOf } from '../dates'
import { noNumber, noValue, numberOf, type Scalar, textOf } from '../values'

type Step = (...values: Scalar[]) => Scalar

/**
 * Cuts toward zero, so -1.5 becomes -1. Only an omitted argument takes `otherwise`; an empty cell
 * is null and counts as 0.
 */
const whole = (value: Scalar | undefined, otherwise = 0) =>
  value === undefined ? otherwise : Math.trunc(numberOf(value))

/** Day 0 is the one before 1 January 1900, which sheets count to that month. */
const isBefore = (value: Scalar | undefined) => numberOf(value ?? null) < 1

function date(value: Scalar | undefined): Date {
  const day = numberOf(value ?? null)
  if (day < 0 || day > 2_958_465) throw noNumber
  return dateOf(day)
}

/** The same day so many months later, or the last that the month has. */
function monthsLater(value: Scalar | undefined, months: Scalar | undefined, day?: number): number {
  const start = date(value)
  // Day 0 counts as day 0 of January, and `Math.max` below holds its year at 1900, whatever date
  // `dateOf` gives for it.
  const [first, own] = isBefore(value) ? [0, 0] : [start.getUTCMonth(), start.getUTCDate()]
  const [year, month] = [Math.max(1900, start.getUTCFullYear()), first + whole(months)]
  // Day 0 of the next month is the last day of the wanted one: 31 January 2023 and one month gives
  // 28, which then caps the 31.
  const last = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
  const later = dayOf(year, month + 1, Math.min(last, day ?? own))
  if (later < 0) throw noNumber
  return later
}

function between(from: Scalar | undefined, to: Scalar | undefined, unit: string): number {
  const [start, end] = [date(whole(from)), date(whole(to))]
  if (start > end) throw noNumber
  const [days, years] = [end.getUTCDate() - start.getUTCDate(), end.getUTCFullYear() - start.getUTCFullYear()]
  // A month counts only once its day is reached: 15 January to 10 March is 2 - 1 = 1.
  const months = years * 12 + end.getUTCMonth() - start.getUTCMonth() - (days < 0 ? 1 : 0)
  const past = (year: number, month: number) =>
    Math.round((end.getTime() - Date.UTC(year, month, start.getUTCDate())) / 86_400_000)
  switch (unit.toUpperCase()) {
    case 'Y':
      return Math.floor(months / 12)
    case 'M':
      return months
    case 'D':
      return Math.floor(numberOf(to ?? null)) - Math.floor(numberOf(from ?? null))
    case 'YM':
      return months % 12
    case 'MD':
      // 15 January to 10 March 2023 is 5 days short, so it counts from 15 February: 23.
      return days >= 0 ? days : past(end.getUTCFullYear(), end.getUTCMonth() - 1)
    case 'YD': {
      const sameYear = past(end.getUTCFullYear(), start.getUTCMonth())
      return sameYear >= 0 ? sameYear : past(end.getUTCFullYear() - 1, start.getUTCMonth())
    }
    default:
      throw noNumber
  }
}

/** 1 is Sunday unless `kind` says otherwise. */
function weekday(value: Scalar | undefined, kind = 1): number {
  const day = date(value).getUTCDay()
  if (kind === 3) return (day + 6) % 7
  // Kinds 11 to 17 start the week on Monday to Sunday: 11 gives 1, 17 gives 0.
  const first = kind === 2 ? 1 : kind >= 11 && kind <= 17 ? (kind - 10) % 7 : 0
  return ((day - first + 7) % 7) + 1
}

function isoWeek(value: Scalar | undefined): number {
  if (isBefore(value)) return 52
  // The Thursday of a week that starts on Monday decides its year. Friday 1 January 2021 leads to
  // 31 December 2020, 365 days after that year began, so the week is 53.
  const thursday = Math.floor(numberOf(value ?? null)) + 4 - weekday(value, 2)
  return Math.floor((thursday - dayOf(dateOf(thursday).getUTCFullYear(), 1, 1)) / 7) + 1
}

/** By months of 30 days. */
function days360(from: Scalar | undefined, to: Scalar | undefined, european: boolean): number {
  const [start, end] = [date(from), date(to)]
  const isLast = (day: Date) => new Date(day.getTime() + 86_400_000).getUTCMonth() !== day.getUTCMonth()
  const first =
    start.getUTCDate() === 31 || (!european && start.getUTCMonth() === 1 && isLast(start)) ? 30 : start.getUTCDate()
  // The end depends on the start as already adjusted. 28 February to 31 March 2023 is 30 + 30 - 30
  // = 30 days, but 30 + 30 - 28 = 32 the European way.
  const last = end.getUTCDate() === 31 && (european || first === 30) ? 30 : end.getUTCDate()
  return (
    (end.getUTCFullYear() - start.getUTCFullYear()) * 360 +
    (end.getUTCMonth() - start.getUTCMonth()) * 30 +
    last -
    first
  )
}

export const timeFunctions: Record<string, Step> = {
  TODAY: () => Math.floor(dayNow()),
  NOW: () => dayNow(),
  DATE: (year, month, day) => {
    const made = dayOf(whole(year), whole(month), whole(day))
    if (made < 0) throw noNumber
    return made
  },
  TIME: (hours, minutes, seconds) => {
    // Single parts may run over or be negative, as only the sum is checked: 25 hours wrap round to
    // 1.
    const time = (whole(hours) * 3600 + whole(minutes) * 60 + whole(seconds)) / 86_400
    if (time < 0) throw noNumber
    return time % 1
  },
  YEAR: value => (isBefore(value) ? 1900 : date(value).getUTCFullYear()),
  MONTH: value => (isBefore(value) ? 1 : date(value).getUTCMonth() + 1),
  DAY: value => (isBefore(value) ? 0 : date(value).getUTCDate()),
  HOUR: value => date(value).getUTCHours(),
  MINUTE: value => date(value).getUTCMinutes(),
  SECOND: value => date(value).getUTCSeconds(),
  DATEVALUE: (text = null) => Math.floor(dayIn(textOf(text)) ?? fail()),
  TIMEVALUE: (text = null) => (dayIn(textOf(text)) ?? fail()) % 1,
  DATEDIF: (from, to, unit = null) => between(from, to, textOf(unit)),
  DAYS: (to, from) => Math.floor(numberOf(to ?? null)) - Math.floor(numberOf(from ?? null)),
  DAYS360: (from, to, european = false) => days360(from, to, Boolean(european)),
  EDATE: (value, months) => monthsLater(value, months),
  EOMONTH: (value, months) => monthsLater(value, months, 31),
  WEEKDAY: (value, kind) => weekday(value, whole(kind, 1)),
  ISOWEEKNUM: value => isoWeek(value),
  WEEKNUM: (value, kind) => {
    if (whole(kind, 1) === 21) return isoWeek(value)
    if (isBefore(value)) return 0
    const start = dayOf(date(value).getUTCFullYear(), 1, 1)
    // The weekday of 1 January, less 1, fills up the first week. In 2021 that is a Friday, so
    // Sunday 3 January gives (2 + 6 - 1) / 7 + 1 = 2.
    return Math.floor((Math.floor(numberOf(value ?? null)) - start + weekday(start, whole(kind, 1)) - 1) / 7) + 1
  },
  YEARFRAC: (from, to, kind) => {
    const days = Math.abs(numberOf(to ?? null) - numberOf(from ?? null))
    const way = whole(kind)
    if (way === 2) return days / 360
    if (way === 3) return days / 365
    if (way === 1) return days / yearLength(date(from), date(to))
    // `days360` turns negative for a later start, so the earlier day goes first.
    const [start, end] = numberOf(from ?? null) > numberOf(to ?? null) ? [to, from] : [from, to]
    return days360(start, end, way === 4) / 360
  },
}

/** On average, over the years that it touches. Within one year or less, 366 where a 29 February lies in it. */
function yearLength(one: Date, other: Date): number {
  const [start, end] = one < other ? [one, other] : [other, one]
  const [first, last] = [start.getUTCFullYear(), end.getUTCFullYear()]
  const isLeap = (year: number) => new Date(Date.UTC(year, 1, 29)).getUTCMonth() === 1
  const nextYear = new Date(start)
  nextYear.setUTCFullYear(first + 1)
  if (end <= nextYear) {
    const leap = [first, last].some(
      year => isLeap(year) && start.getTime() <= Date.UTC(year, 1, 29) && end.getTime() >= Date.UTC(year, 1, 29),
    )
    // Two days in the same leap year give 366 even when 29 February lies outside them.
    return leap || (first === last && isLeap(first)) ? 366 : 365
  }
  const years = Array.from({ length: last - first + 1 }, (_, i) => (isLeap(first + i) ? 366 : 365))
  return years.reduce((sum, length) => sum + length, 0) / years.length
}

function fail(): never {
  throw noValue
}
