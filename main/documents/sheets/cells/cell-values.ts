import { ellipsize } from '../../../../shared/basics/values'
import { dayOf } from '../../../../shared/sheets/dates'
import type { Names, Node } from '../../../../shared/sheets/formula'
import { currency } from '../../../../shared/tables/numbers'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { spreadingFunction, storedFormula } from '../formulas/stored-formula'
import { leadsOut } from '../formulas/ways-out'

export interface WrittenCell {
  /** The format of its number; absent for text. */
  format?: string
  value: string
  isFormula?: boolean
  /** Of a formula that goes through whole ranges. */
  isArray?: boolean
}

/** Longer numbers, and those that begin with a zero or are long behind a plus, are names: of a card, a telephone. */
const number = new RegExp(
  `^(?!\\+\\d{6})([-+−]?)((?:${currency} ?)?)(-?)((?:0|[1-9]\\d{0,14}|[1-9]\\d{0,2}(?:,\\d{3})+|(?=\\.))(?:\\.(\\d{1,10}))?)(%?)((?: ?${currency})?)$`,
)
const day = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[ T](\d{1,2}):(\d{2})(?::(\d{2}))?)?$/
const clock = /^([01]?\d|2[0-3]):([0-5]\d)$/

/** What a text in a cell means, as if it were typed there. `names`: what the workbook has a name for. */
export function cellOf(written: string, names?: Names): WrittenCell {
  const text = written.trim()
  if (text.startsWith('=')) return formulaCell(text, names)
  const typed = text.normalize('NFKC') // Chinese input methods also type wide digits
  const [, before, sign = '', inner, digits = '', rest = '', percent, unit = ''] = number.exec(typed) ?? []
  if (digits && !(percent && (sign || unit))) {
    const decimals = rest && `.${'0'.repeat(rest.length)}`
    const plain = Number(digits.replaceAll(',', '')) * (inner || (before && before !== '+') ? -1 : 1)
    const grouped = digits.includes(',') || /^[$£€¥]/.test(sign) ? `#,##0${decimals}` : decimals ? `0${decimals}` : '0'
    const quoted = (words: string) => words && `"${words}"`
    const format = percent ? `0${decimals}%` : quoted(sign) + grouped + quoted(unit)
    const signed = before === '+' ? `+${format};-${format};${format}` : format
    return { format: signed, value: String(percent ? Number((plain / 100).toPrecision(15)) : plain) }
  }
  const [, hours = '', minutes] = clock.exec(text) ?? []
  if (hours)
    return { format: hours.length > 1 ? 'hh:mm' : 'h:mm', value: String((Number(hours) * 60 + Number(minutes)) / 1440) }
  const date = day.exec(text)
  const [year = 0, month = 0, date1 = 0, hour = 0, minute = 0, second = 0] = (date ?? [])
    .slice(1)
    .map(part => Number(part ?? 0))
  if (!date || year < 1901 || new Date(Date.UTC(year, month - 1, date1)).getUTCMonth() !== month - 1)
    return { value: text }
  const value = String(dayOf(year, month, date1) + (hour * 3600 + minute * 60 + second) / 86_400)
  return { format: `yyyy-mm-dd${date[4] ? ' hh:mm' : ''}${date[6] ? ':ss' : ''}`, value }
}

/** Excel opens no file with a broken formula. */
function formulaCell(text: string, names: Names | undefined): WrittenCell {
  if (leadsOut(text)) return { value: text }
  const formula = storedFormula(text.slice(1), names)
  if (formula) return { format: 'General', value: formula.text, isFormula: true, isArray: formula.isArray }
  if (!/[A-Z]\$?\d|[A-Z]\(/i.test(text)) return { value: text }
  const spreads = spreadingFunction(text.slice(1))
  throw new ToolInputError(
    spreads
      ? translate('{0} 会填满旁边的格子，这里写不了。排序请用 sheet {sort}，其他的写成每格一个公式', spreads)
      : translate('公式写得不对：{0}', ellipsize(text, 200)),
  )
}

const ofDates: Record<string, string> = {
  ...{ TODAY: 'yyyy-mm-dd', DATE: 'yyyy-mm-dd', EDATE: 'yyyy-mm-dd', EOMONTH: 'yyyy-mm-dd', WORKDAY: 'yyyy-mm-dd' },
  ...{ DATEVALUE: 'yyyy-mm-dd', NOW: 'yyyy-mm-dd hh:mm', TIME: 'hh:mm' },
}
/** Their result is one of the values that they are given, or of their kind. Before these may stand conditions and keys. */
const alike =
  /^(?:MIN|MAX|SUM|AVERAGE|MEDIAN|LARGE|SMALL|ROUND(?:UP|DOWN)?|ABS|SUBTOTAL|IF|IFERROR|IFNA|(?:SUM|AVERAGE)IF|INDEX|[VHX]?LOOKUP|MOD)$/
/** Here the values stand first. */
const alikeFirst = /^(?:SUM|AVERAGE|MAX|MIN)IFS$/

export const isTime = (format: string | undefined) => /[ymh]/.test(format ?? '')

/** How the result of a formula looks, going by the cells that it is made of: as it would if it were typed into Excel. */
export function formulaFormat(
  node: Node,
  formatAt: (column: number, row: number) => string | undefined,
): string | undefined {
  const formatsOf = (nodes: readonly Node[]) => nodes.map(one => formulaFormat(one, formatAt))
  if (node.kind === 'area') {
    const { left, right, top, bottom, sheet } = node.area
    if (sheet) return
    for (let row = top; row <= Math.min(bottom, top + 20); row++) {
      const format = formatAt(right - left > 20 ? left : right, row)
      if (format && format !== 'General') return format
    }
  }
  if (node.kind === 'sign') {
    const [first, second] = formatsOf(node.sides)
    if (/^[*/]$/.test(node.sign)) return scaled(first, second, node.sign)
    if (!/^[-+]$/.test(node.sign)) return
    if (!first || !second) return first ?? second
    if (!isTime(first)) return first
    if (node.sign === '+') return isSpan(first) && isSpan(second) ? '[h]:mm' : first
    return isSpan(first) || first.includes('h') ? '[h]:mm' : undefined
  }
  if (node.kind !== 'call') return
  const inner = formatsOf(node.inner)
  const format =
    ofDates[node.name] ??
    (alike.test(node.name) ? inner.findLast(Boolean) : alikeFirst.test(node.name) ? inner[0] : undefined)
  if (format && /^(?:AVERAGE|MEDIAN)/.test(node.name)) return withDecimals(format)
  return node.name === 'SUM' && isSpan(format) ? '[h]:mm' : format
}

/** Money times a number is money, and so is a part of it; but how often one amount goes into another is none. */
function scaled(one = '', other = '', sign: string): string | undefined {
  const kind = [money, /^[#,0]+\.0+$/].find(kind => [one, other].some(format => !isTime(format) && kind.test(format)))
  return !kind || (sign === '/' && kind.test(other)) ? undefined : withDecimals(kind.test(one) ? one : other)
}

/** A part of whole numbers is none. */
const withDecimals = (format: string) =>
  /\.0/.test(format) || isTime(format) ? format : format.replace(/0(?=[^0;]*(?:;|$))/g, '0.00')

const money = new RegExp(currency)

/** A time without a day may be a duration. */
const isSpan = (format: string | undefined) => /^\[?h/.test(format ?? '')
