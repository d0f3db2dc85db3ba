/** What the style of a cell says of its number. */
export interface NumberFormat {
  /** A time is a number of days. "span": hours beyond 24, as a sheet of working hours has them. */
  time?: 'date' | 'clock' | 'both' | 'span' | undefined
  /** A postcode such as 01067 is stored as 1067: how many digits it has. */
  digits?: number | undefined
}

export const numberFormat = (code = ''): NumberFormat => ({
  time: timeIn(code),
  digits: /^(?:\[\$[^\]]*\])?(00+)$/.exec(code)?.[1]?.length,
})

/** A number as it is read: one of days as a time, one of a postcode with all its digits. */
export function numberText(stored: string, { time, digits = 0 }: NumberFormat = {}, since1904 = false): string {
  if (time) return timeText(stored, time, since1904)
  return /^\d+$/.test(stored) ? stored.padStart(digits, '0') : plainNumber(stored)
}

/** Excel shows 15 digits, and stores what binary numbers leave of them: 75.29 as 75.290000000000006. */
const plainNumber = (stored: string) =>
  /^-?(?=\d*\.)[\d.]{17,}(?:e[-+]?\d+)?$/i.test(stored) ? String(Number(Number(stored).toPrecision(15))) : stored

function timeIn(code: string): NumberFormat['time'] {
  const signs = code.replace(/"[^"]*"|\\.|_.|\*./g, '').replace(/\[(?![hms]+\])[^\]]*\]|general|e[+-]/gi, '')
  if (/\[[hms]+\]/i.test(signs)) return 'span'
  const [hasDay, hasClock] = [/[yd]|^[^hs]*m[^hs]*$/i.test(signs), /[hs]/i.test(signs)]
  return hasDay ? (hasClock ? 'both' : 'date') : hasClock ? 'clock' : undefined
}

/** "2026-09-03 14:30" for a number of days since 1900, or since 1904 as some workbooks count. */
function timeText(value: string, time: NonNullable<NumberFormat['time']>, since1904: boolean): string {
  const days = value.trim() ? Number(value) : Number.NaN
  if (!(days >= 0 && days < 2_958_466)) return value // the end of the year 9999
  const seconds = Math.round(days * 86_400)
  const two = (number: number) => String(number).padStart(2, '0')
  if (time === 'span') return `${Math.floor(seconds / 3600)}:${two(Math.floor(seconds / 60) % 60)}`
  // Day 60 is 29 February 1900, which never was.
  const start = since1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, days < 60 ? 31 : 30)
  const text = new Date(start + seconds * 1000).toISOString()
  const clock = text.slice(11, text.slice(17, 19) === '00' ? 16 : 19)
  return time === 'date' ? text.slice(0, 10) : time === 'clock' ? clock : `${text.slice(0, 10)} ${clock}`
}
