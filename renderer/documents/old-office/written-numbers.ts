/** How a column writes its numbers: 1,200.50 or 1.200,50. "either": each cell may do it in its own way. */
type NumberStyle = 'points' | 'commas' | 'either'

/** What stands beside an amount. Without the codes that are words or names, too, such as ALL and PHP. */
const currency = String.raw`(?:(?:US|HK|NT|R)?\$|[£€¥₹₩₽元]|kr|zł|${[
  ...['AED', 'AUD', 'BRL', 'CAD', 'CHF', 'CNY', 'CZK', 'DKK', 'EUR', 'GBP', 'HKD', 'HUF', 'ILS', 'INR', 'JPY', 'KRW'],
  ...['MXN', 'NOK', 'NZD', 'PLN', 'RMB', 'RON', 'RUB', 'SEK', 'SGD', 'THB', 'TWD', 'UAH', 'USD', 'ZAR'],
].join('|')})`

const chineseUnits: Record<string, number> = { 万: 1e4, 亿: 1e8 }

/** "£1,234.50" → "1234.50", "1.2万元" → "12000". Null for numbers of accounts, members and telephones, too. */
export function plainNumber(cell: string, style: NumberStyle): string | null {
  // A table may have a million cells: most are words, or plain already.
  if (!/[\d０-９]/.test(cell) || /[a-z]{4}|^0\d|^\d{16}/i.test(cell)) return null
  if (/^-?\d+$/.test(cell) || (style !== 'commas' && /^-?\d+\.\d+$/.test(cell))) return cell
  const text = cell.trim().normalize('NFKC') // Chinese input methods also type wide digits
  const [, amount = '', unit = ''] = /^(.*\d)\s*([万亿])元?$/.exec(text) ?? []
  const counted = amount && plainNumber(amount, style)
  if (counted) return String(Number((Number(counted) * (chineseUnits[unit] ?? 1)).toPrecision(15)))
  const bare = withoutSigns(text)
  const isCommas = style === 'commas'
  if (!isCommas && /^[-+]?(?:\d+|\d{1,3}(?:,\d{3})+|(?=\.))(?:\.\d+)?$/.test(bare)) return bare.replaceAll(',', '')
  if (!isCommas && /^[-+]?\d(?:\.\d+)?e[-+]\d+$/i.test(bare)) return String(Number(bare))
  const decimals = isCommas ? /^[-+]?(?:\d+|\d{1,3}(?:\.\d{3})+|(?=,))(?:,\d+)?$/ : germanAmount
  if (style !== 'points' && decimals.test(bare)) return bare.replaceAll('.', '').replace(',', '.')
  return null
}

const germanAmount = /^[-+]?(?:\d+|\d{1,3}(?:\.\d{3})+),\d{1,2}$/

const beside = new RegExp(`^([-+−]?)\\s*${currency}\\s*|\\s*${currency}$`, 'g')

/** Accounts write what is taken off as "55,35-" or "($55.35)", too. A bare "(3)" counts something. */
const withoutSigns = (text: string) =>
  withoutGaps(text.replace(/^(?=.*[^\d()])(\D*)\((.*)\)$/, '-$1$2'))
    .replace(beside, '$1')
    .replace('−', '-')
    .replace(/^(\d[\d.,]*[.,]\d\d)-$/, '-$1')

/** "1 200,50" → "1200,50", "1'200.50 €" → "1200.50 €". Without decimals, it may be the number of an article. */
const withoutGaps = (text: string) => text.replace(gaps, (_, before, whole) => before + whole.replace(/\D/g, ''))

const gaps = new RegExp(`^([-+−]?\\s?${currency}?\\s?)(\\d{1,3}(?:[\\s'’]\\d{3})+)(?=[.,]\\d\\d?-?\\s?${currency}?$)`)

/** What the cells of a column tell of its numbers. "short" and "long": whole ones, below a thousand or not. */
type Signs = Set<'points' | 'commas' | '1.200' | '1,200' | 'short' | 'long'>

/**
 * How each column of a text writes its numbers. 1.200 may be a thousand or little more than one: the others in its column
 * tell, or else those in the other columns.
 */
export function numberStyles(rows: readonly (readonly string[])[], separator: string): NumberStyle[] {
  const columns: Signs[] = []
  for (const row of rows) {
    for (const [i, cell] of row.entries()) {
      columns[i] ??= new Set()
      const sign = signOf(cell, separator)
      if (sign) columns[i].add(sign)
    }
  }
  const [hasCommas, hasPoints] = [
    columns.some(signs => signs.has('commas')),
    columns.some(signs => signs.has('points')),
  ]
  return columns.map(signs => {
    if (signs.has('points')) return signs.has('commas') ? 'either' : 'points'
    if (hasCommas) return 'commas'
    if (separator === ',') return 'points'
    if (!signs.has('1.200') && !signs.has('1,200')) return 'either'
    // Thousands stand beside hundreds.
    const isAlike = signs.has('1.200') !== signs.has('1,200')
    if (isAlike && signs.has('short') && !signs.has('long')) return signs.has('1.200') ? 'commas' : 'points'
    // Semicolons stand between the cells where commas stand before the decimals.
    return separator === ';' && !hasPoints ? 'commas' : 'points'
  })
}

function signOf(cell: string, separator: string): (Signs extends Set<infer Sign> ? Sign : never) | undefined {
  const text = withoutSigns(cell.trim()).replace(/^[-+]|\s?%$/g, '')
  if (/^[1-9]\d*$/.test(text)) return text.length < 4 ? 'short' : 'long'
  if (/^[1-9]\d{0,2}\.\d{3}$/.test(text)) return '1.200'
  if (/^[1-9]\d{0,2},\d{3}$/.test(text)) return '1,200'
  // Between quotes in a file with commas, "1,5" may also be a list.
  if (separator === ',' ? /^\d{1,3}(?:\.\d{3})+,\d+$/.test(text) : hasDecimals(text)) return 'commas'
  return hasDecimals(text.replace(/[.,]/g, sign => (sign === '.' ? ',' : '.'))) ? 'points' : undefined
}

/** Behind a comma, or has groups with points. */
const hasDecimals = (text: string) => /^(?:\d*|\d{1,3}(?:\.\d{3})+),\d+$|^\d{1,3}(?:\.\d{3}){2,}$/.test(text)
