const months = 'January February March April May June July August September October November December'.split(' ')
const days = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ')
const chineseDays = [...'日一二三四五六']
const secondsIn: Record<string, number> = { h: 3600, m: 60, s: 1 }

/** The words for the halves of a day. With one of them, hours go to 12. */
const halves: Record<string, [string, string]> = {
  'am/pm': ['AM', 'PM'],
  'a/p': ['A', 'P'],
  '上午/下午': ['上午', '下午'],
}
const half = /am\/pm|a\/p|上午\/下午/i

const padded = (value: number, length: number) => String(value).padStart(Math.min(2, length), '0')
const named = (value: number, name: string, length: number) =>
  length > 3 ? name : length > 2 ? name.slice(0, 3) : padded(value, length)

/** What stands for a letter that is written so many times. */
const parts: Record<string, (date: Date, length: number) => string> = {
  y: (date, length) => (length > 2 ? String(date.getUTCFullYear()) : padded(date.getUTCFullYear() % 100, 2)),
  month: (date, length) => {
    const name = months[date.getUTCMonth()] ?? ''
    return length > 4 ? name.slice(0, 1) : named(date.getUTCMonth() + 1, name, length)
  },
  d: (date, length) => named(date.getUTCDate(), days[date.getUTCDay()] ?? '', length),
  aaa: date => chineseDays[date.getUTCDay()] ?? '',
  aaaa: date => `星期${chineseDays[date.getUTCDay()]}`,
  h: (date, length) => padded(date.getUTCHours(), length),
  minute: (date, length) => padded(date.getUTCMinutes(), length),
  s: (date, length) => padded(date.getUTCSeconds(), length),
}

const pieces = /"([^"]*)"|\\(.)|\[([hms])+\]|\[[^\]]*\]|am\/pm|a\/p|上午\/下午|y+|m+|d+|h+|s+|a{3,4}|[_*].|./gi

/** How a format such as "d. mmmm yyyy" or "[h]:mm" shows a day or a time. Null for what is none, or is written in another way. */
export function timeText(value: number, format: string): string | null {
  const date = dateOf(value)
  if (value < 0 || Number.isNaN(date.getTime()) || /[s\]]\.0/i.test(format)) return null
  const hasHalves = half.test(format)
  /** "m" is a minute after hours and before seconds. */
  let afterHours = false
  return format.replace(pieces, (found, quoted, escaped, whole, at: number) => {
    if (quoted !== undefined || escaped !== undefined) return quoted ?? escaped
    const { length } = found
    const kind = found.toLowerCase()
    if (whole) {
      afterHours = true
      const count = Math.floor(Math.round(value * 86_400) / (secondsIn[whole.toLowerCase()] ?? 1))
      return String(count).padStart(length - 2, '0')
    }
    if (halves[kind]) return halves[kind][date.getUTCHours() < 12 ? 0 : 1]
    if (/^[_*[]/.test(kind)) return kind.startsWith('_') ? ' ' : ''
    if (kind.startsWith('m')) {
      const isMinute = length < 3 && (afterHours || /^[^ymdh]*s/i.test(format.slice(at + length)))
      afterHours = false
      return parts[isMinute ? 'minute' : 'month']?.(date, length)
    }
    if (kind.startsWith('h')) {
      afterHours = true
      if (hasHalves) return padded(date.getUTCHours() % 12 || 12, length)
    }
    return (parts[kind] ?? parts[kind.charAt(0)])?.(date, length) ?? found
  })
}

/** Sheets count days since 1900, and take 1900 for a leap year: day 60 is 29 February. */
function dateOf(day: number): Date {
  const whole = Math.floor(day)
  const start = Date.UTC(1899, 11, whole < 60 ? 31 : 30)
  return new Date(start + whole * 86_400_000 + Math.round((day - whole) * 86_400) * 1000)
}
