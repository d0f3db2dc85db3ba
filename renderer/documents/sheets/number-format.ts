import { timeText } from './time-format'

const two = (value: number) => String(value).padStart(2, '0')

/** How a cell shows its number. Null for a format that we don't know. */
export function formatNumber(value: number, code: string): string | null {
  if (!code || /^general$/i.test(code)) return generalText(value)
  if (/\[[<>=]/.test(code)) return null
  const [first = '', forNegative, forZero] = sectionsOf(code)
  const own = value < 0 ? forNegative : value === 0 ? forZero : undefined
  return own === undefined ? sectionText(value, first) : sectionText(Math.abs(value), own)
}

/** "0.0;(0.0);none" has one for numbers above zero, one for those below it, and one for zero. */
function sectionsOf(code: string): string[] {
  const sections = code.match(/(?:"[^"]*"|\\.|[^;])*(?:;|$)/g) ?? []
  return sections.slice(0, -1).map(section => section.replace(/;$/, '')) // the last one is the end of the text
}

/** As many digits as a cell shows. */
function generalText(value: number): string {
  const size = Math.abs(value)
  if (value !== 0 && (size >= 1e11 || size < 1e-9)) {
    const [digits = '', power = ''] = value.toExponential(5).split('e')
    return `${Number(digits)}E${power[0]}${two(Math.abs(Number(power)))}`
  }
  return String(Number(value.toPrecision(10)))
}

/** What stands there as it is: in quotes, after a backslash, or in brackets. */
const fixed = /"([^"]*)"|\\(.)|_.|\*.|\[\$([^\]-]*)(?:-[^\]]*)?\]|\[(?:[a-z]+\d*|dbnum\d)\]/gi

function sectionText(value: number, section: string): string | null {
  if (/\[[hms]+\]/i.test(section) || /[ymdhsa]/i.test(section.replace(fixed, ''))) return timeText(value, section)
  const texts: string[] = [] // they may hold signs that mean digits elsewhere
  const code = section.replace(fixed, (all, quoted, escaped, money) => {
    if (all.startsWith('*')) return ''
    texts.push(all.startsWith('_') ? ' ' : (quoted ?? escaped ?? money ?? ''))
    return `\x01${texts.length - 1}\x02`
  })
  const place = code.replace(/\x01\d+\x02/g, found => '\x03'.repeat(found.length))
  const [found] = /[#0?](?:[#0?,.]*[#0?])?,*/.exec(place) ?? []
  const put = (text: string) => text.replace(/\x01(\d+)\x02/g, (_, i) => texts[Number(i)] ?? '')
  if (found === undefined) return put(code).replace('@', generalText(value))
  if (/[#0?]\s*\/|E[+-]/i.test(place)) return powerText(value, place)
  const at = place.indexOf(found)
  const percents = place.split('%').length - 1
  const text = digitsText(Math.abs(value) * 100 ** percents, found)
  const sign = value < 0 && /[1-9]/.test(text) ? '-' : ''
  return sign + put(code.slice(0, at)) + text + put(code.slice(at + found.length))
}

/** `places` are such as "#,##0.0#": a "0" always has its digit, and each comma at the end leaves out a thousand. */
function digitsText(value: number, places: string): string {
  const thousands = /,+$/.exec(places)?.[0].length ?? 0
  const [whole = '', decimals = ''] = places.replace(/,+$/, '').split('.')
  const size = Number(value.toPrecision(15)) / 1000 ** thousands
  const [digits = '', rest = ''] = fixedText(size, decimals.length).split('.')
  const filled = (digits === '0' ? '' : digits).padStart(whole.replace(/[^0]/g, '').length, '0')
  const grouped = whole.includes(',') ? filled.replace(/\B(?=(?:\d{3})+$)/g, ',') : filled
  const needed = decimals.replace(/[#?]+$/, '').length
  const end = rest.slice(0, Math.max(needed, rest.replace(/0+$/, '').length))
  return end ? `${grouped}.${end}` : grouped
}

/** Rounds as people do: 1.005 is 1.01. */
function fixedText(value: number, decimals: number): string {
  return roundTo(value, decimals).toFixed(Math.min(decimals, 30))
}

function roundTo(value: number, decimals: number): number {
  const [digits = '0', power = '0'] = Math.abs(value).toPrecision(15).split('e')
  const rounded = Number(`${Math.round(Number(`${digits}e${Number(power) + decimals}`))}e${-decimals}`)
  return Math.sign(value) * (Number.isFinite(rounded) ? rounded : Math.abs(value)) || 0
}

function powerText(value: number, place: string): string | null {
  const [, decimals = ''] = /^0(?:\.(0*))?E\+0+$/i.exec(place) ?? []
  if (!/^0(?:\.0*)?E\+0+$/i.test(place)) return null
  const [digits = '', power = ''] = value.toExponential(decimals.length).split('e')
  return `${digits}E${power[0]}${two(Math.abs(Number(power)))}`
}
