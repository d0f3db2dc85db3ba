import { allInside, attributeOf, childOf, elementsOf, parseXml } from '../../../shared/office/xml'

/** What the style of a cell says of its number. */
export interface NumberFormat {
  /** A time is a number of days. "span": hours beyond 24, as a sheet of working hours has them. */
  time?: 'date' | 'clock' | 'both' | 'span' | undefined
  /** A postcode such as 01067 is stored as 1067: how many digits it has. */
  digits?: number | undefined
}

/** What the style of a cell says of its value. */
export interface CellFormat extends NumberFormat {
  struckOut: boolean
}

/** The formats that a cell names by their place in the list. */
export function cellFormats(xml: string): CellFormat[] {
  const styles = childOf(parseXml(xml), 'styleSheet')
  const fonts = elementsOf(childOf(styles, 'fonts')).map(font => {
    const strike = childOf(font, 'strike')
    return strike !== undefined && !/^(0|false)$/.test(attributeOf(strike.attributes, 'val') ?? '')
  })
  const codes = new Map(
    allInside(childOf(styles, 'numFmts'), 'numFmt').map(({ attributes }) => [
      Number(attributeOf(attributes, 'numFmtId')),
      attributeOf(attributes, 'formatCode') ?? '',
    ]),
  )
  return elementsOf(childOf(styles, 'cellXfs')).map(({ attributes }) => {
    const id = Number(attributeOf(attributes, 'numFmtId'))
    return {
      struckOut: fonts[Number(attributeOf(attributes, 'fontId'))] ?? false,
      ...numberFormat(codes.get(id) ?? usualCode(id)),
    }
  })
}

/** Those that every program knows by number. From 27 on they are dates of Chinese, Japanese and Korean. */
export function usualCode(id: number): string {
  if ((id >= 14 && id <= 17) || (id >= 27 && id <= 36) || (id >= 50 && id <= 58)) return 'd'
  return id === 22 ? 'd h' : id === 46 ? '[h]' : (id >= 18 && id <= 21) || id === 45 || id === 47 ? 'h' : ''
}

export const numberFormat = (code: string): NumberFormat => ({
  time: timeIn(code),
  digits: /^(?:\[\$[^\]]*\])?(00+)$/.exec(code)?.[1]?.length,
})

/** A number as it is read: one of days as a time, one of a postcode with all its digits. */
export function numberText(stored: string, { time, digits = 0 }: NumberFormat = {}, since1904 = false): string {
  if (time) return timeText(stored, time, since1904)
  return /^\d+$/.test(stored) ? stored.padStart(digits, '0') : stored
}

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
