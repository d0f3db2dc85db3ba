/*
 * Turns a number and a format code into the text that a cell shows. `formatNumber` picks the
 * section for the sign of the value, and `sectionText` hands dates and times to `timeText`, powers
 * to `powerText`, and fills the digit places itself. Null from any of these means that the format
 * isn't known, and passes unchanged to the caller. `roundTo` and `fixedText` also serve other
 * modules.
 */
import { dateOf } from './dates'

const months = 'January February March April May June July August September October November December'.split(' ')
const days = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ')
const chineseDays = [...'日一二三四五六']
const two = (value: number) => String(value).padStart(2, '0')

/** How a cell shows its number. Null for a format that we don't know. */
export function formatNumber(value: number, code: string): string | null {
  if (!code || /^general$/i.test(code)) return generalText(value)
  // Splits at semicolons outside quotes. The pattern matches once more, empty, at the very end, so
  // "0;(0)" gives three entries; the lengths compared below count that one too.
  const sections = code.match(/(?:"[^"]*"|\\.|[^;])*(?:;|$)/g)?.map(section => section.replace(/;$/, '')) ?? []
  if (/\[[<>=]/.test(code)) return null
  const negative = value < 0 && sections.length > 2
  const [index, shown] =
    value < 0 && (negative || sections.length === 3)
      ? [1, -value]
      : value === 0 && sections.length > 3
        ? [2, 0]
        : [0, value]
  return sectionText(shown, sections[index] ?? '')
}

/** As many digits as a cell shows. */
function generalText(value: number): string {
  const size = Math.abs(value)
  if (value !== 0 && (size >= 1e11 || size < 1e-9)) {
    // `Number` drops trailing zeros, so 1e12 reads "1E+12" and not "1.00000E+12".
    const [digits = '', power = ''] = value.toExponential(5).split('e')
    return `${Number(digits)}E${power[0]}${two(Math.abs(Number(power)))}`
  }
  return String(Number(value.toPrecision(Math.max(1, Math.min(15, 10)))))
}

/** What stands in quotes, after a backslash, or in brackets. */
const fixed = /"([^"]*)"|\\(.)|_.|\*.|\[\$([^\]-]*)(?:-[^\]]*)?\]|\[(?:[a-z]+\d*|dbnum\d)\]/gi

function sectionText(value: number, section: string): string | null {
  // `fixed` also removes "[h]", so elapsed time is looked for in the untouched section first.
  // Letters in quotes must not make a number a date.
  if (/\[[hms]+\]/i.test(section) || /[ymdhsa]/i.test(section.replace(fixed, ''))) return timeText(value, section)
  const texts: string[] = []
  const code = section.replace(fixed, (all, quoted, escaped, money) => {
    if (all.startsWith('*')) return ''
    texts.push(all.startsWith('_') ? ' ' : (quoted ?? escaped ?? money ?? ''))
    return `\x01${texts.length - 1}\x02`
  })
  // Blanks the markers, whose index digits would pass for places. The length stays the same, so
  // that positions found here also fit `code`.
  const place = code.replace(/\x01\d+\x02/g, found => '\x03'.repeat(found.length))
  const [found] = /[#0?](?:[#0?,.]*[#0?])?,*/.exec(place) ?? []
  const put = (text: string) => text.replace(/\x01(\d+)\x02/g, (_, i) => texts[Number(i)] ?? '')
  if (found === undefined) return put(code).replace('@', generalText(value))
  if (/[#0?]\s*\/|E[+-]/i.test(place)) return powerText(value, place)
  const at = place.indexOf(found)
  const percents = place.split('%').length - 1
  const thousands = /,+$/.exec(found)?.[0].length ?? 0
  const [whole = '', decimals = ''] = found.replace(/,+$/, '').split('.')
  // Rounding to 15 digits removes binary noise: 0.07 * 100 is 7.000000000000001. Each comma at the
  // end of the places divides by 1000.
  const size = Number((Math.abs(value) * 100 ** percents).toPrecision(15)) / 1000 ** thousands
  const [digits = '', rest = ''] = fixedText(size, decimals.length).split('.')
  const least = whole.replace(/[^0]/g, '').length
  // A lone 0 is dropped before padding, so 0.5 is ".50" in "#.00" but "0.50" in "0.00".
  const filled = (digits === '0' ? '' : digits).padStart(least, '0')
  const grouped = whole.includes(',') ? filled.replace(/\B(?=(?:\d{3})+$)/g, ',') : filled
  // Decimals up to the last 0 of the code must show, later ones only if they aren't zero: "0.0#"
  // gives "2.0" and "1.25".
  const needed = decimals.replace(/[#?]+$/, '').length
  const end = rest.slice(0, Math.max(needed, rest.replace(/0+$/, '').length))
  const text = grouped + (end || (decimals && found.includes('.') && needed > 0) ? `.${end}` : '')
  // -0.001 in "0.00" shows no sign, as no digit but 0 is left.
  const sign = value < 0 && /[1-9]/.test(text) ? '-' : ''
  return sign + put(code.slice(0, at)) + text + put(code.slice(at + found.length))
}

/** Rounds as people do: 1.005 is 1.01. */
export function fixedText(value: number, decimals: number): string {
  return roundTo(value, decimals).toFixed(Math.min(decimals, 30))
}

export function roundTo(value: number, decimals: number): number {
  const [digits = '0', power = '0'] = Math.abs(value).toPrecision(15).split('e')
  // Shifts the point in the written number, since 1.005 * 100 falls just below 100.5. Here 1.005e2
  // is 100.5, rounds to 101 and becomes 1.01. Working without the sign rounds halves away from
  // zero.
  const rounded = Number(`${Math.round(Number(`${digits}e${Number(power) + decimals}`))}e${-decimals}`)
  return Math.sign(value) * (Number.isFinite(rounded) ? rounded : Math.abs(value)) || 0
}

function powerText(value: number, place: string): string | null {
  const [, decimals = ''] = /^0(?:\.(0*))?E\+0+$/i.exec(place) ?? []
  // Fractions such as "# ?/?" end here as unknown.
  if (!/^0(?:\.0*)?E\+0+$/i.test(place)) return null
  const [digits = '', power = ''] = value.toExponential(decimals.length).split('e')
  return `${digits}E${power[0]}${two(Math.abs(Number(power)))}`
}

function timeText(value: number, section: string): string | null {
  if (value < 0 || /[s\]]\.0/i.test(section)) return null
  const date = dateOf(value)
  const half = /am\/pm|a\/p|上午\/下午/i.test(section)
  const seconds = Math.round(value * 86_400)
  // Carried from one piece to the next, so the replacement has to run from left to right.
  let afterHours = false
  const piece =
    /"([^"]*)"|\\(.)|\[([hms])+\]|\[[^\]]*\]|am\/pm|a\/p|上午\/下午|y+|m+|d+|h+|s+(?:\.0+)?|a{3,4}|[_*].|./gi
  return section.replace(piece, (found, quoted, escaped, all, at: number) => {
    if (quoted !== undefined || escaped !== undefined) return quoted ?? escaped
    const kind = found.toLowerCase()
    if (all) {
      afterHours = true
      const unit = { h: 3600, m: 60, s: 1 }[all.toLowerCase() as 'h' | 'm' | 's']
      // Elapsed units don't wrap at a day: 1.5 in "[h]" is 129600 / 3600 = 36.
      return String(Math.floor(seconds / unit)).padStart(found.length - 2, '0')
    }
    const hours = date.getUTCHours()
    if (kind === 'am/pm') return hours < 12 ? 'AM' : 'PM'
    if (kind === 'a/p') return hours < 12 ? 'A' : 'P'
    if (kind === '上午/下午') return hours < 12 ? '上午' : '下午'
    if (/^[_*[]/.test(kind)) return kind.startsWith('_') ? ' ' : ''
    const padded = (number: number) => (found.length > 1 ? two(number) : String(number))
    if (kind.startsWith('y')) return found.length > 2 ? String(date.getUTCFullYear()) : two(date.getUTCFullYear() % 100)
    if (/^a{3,4}$/.test(kind)) return (found.length > 3 ? '星期' : '') + chineseDays[date.getUTCDay()]
    if (kind.startsWith('d')) {
      const name = days[date.getUTCDay()] ?? ''
      return found.length > 3 ? name : found.length > 2 ? name.slice(0, 3) : padded(date.getUTCDate())
    }
    if (kind.startsWith('h')) {
      afterHours = true
      // Hour 0 becomes 12, and 13 becomes 1.
      return padded(half ? hours % 12 || 12 : hours)
    }
    if (kind.startsWith('s')) return padded(date.getUTCSeconds())
    if (!kind.startsWith('m')) return found
    // One or two m are minutes after an hour, as in "h:mm", or when seconds come next, as in
    // "mm:ss". Otherwise, and from three on, they are the month.
    const isMinute = found.length < 3 && (afterHours || /^[^ymdh]*s/i.test(section.slice(at + found.length)))
    afterHours = false
    if (isMinute) return padded(date.getUTCMinutes())
    const name = months[date.getUTCMonth()] ?? ''
    return found.length > 4
      ? name.slice(0, 1)
      : found.length > 3
        ? name
        : found.length > 2
          ? name.slice(0, 3)
          : padded(date.getUTCMonth() + 1)
  })
}
