import { officeKind } from '../basics/file-types'
import { csvRows } from './csv'

export interface Table {
  /** The file's, and the sheet's where there are several. */
  name: string
  rows: string[][]
  /** What stood between the cells. */
  separator: string
}

/** The tables in the text of a file; none in what is no table. */
export function tablesIn(path: string, text: string): Table[] {
  if (/\.[ct]sv$/i.test(path)) {
    const separator = separatorOf(text)
    return [{ name: path, rows: csvRows(text, separator), separator }]
  }
  if (!/\.(?:xls|ods)$/i.test(path) && officeKind(path) !== 'xlsx') return []
  // Workbooks are read as text, with tabs between the cells.
  const [, ...sheets] = text.split(/^--- 工作表：(.*) ---$/m)
  return sheets.flatMap((sheet, i) => {
    if (i % 2 === 0) return []
    const rows = sheet.split('\n').map(line => line.split('\t'))
    return { name: sheets.length > 2 ? `${path} (${sheets[i - 1]})` : path, rows, separator: '\t' }
  })
}

/** Of a table, by its first line. */
export function separatorOf(text: string): string {
  const [first = ''] = text.split('\n', 1)
  const countOf = (sign: string) => first.split(sign).length
  return [',', ';', '\t'].reduce((best, sign) => (countOf(sign) > countOf(best) ? sign : best))
}

const chineseUnits: Record<string, number> = { 万: 1e4, 亿: 1e8 }

/** "£1,234.50" → "1234.50", "1.2万元" → "12000". Where commas don't separate the cells, they may stand before the decimals. */
export function plainNumber(cell: string, separator: string): string | null {
  const text = cell.trim().normalize('NFKC') // Chinese input methods also type wide digits
  const [, amount = '', unit = ''] = /^(.*\d)\s*([万亿])元?$/.exec(text) ?? []
  const counted = amount && plainNumber(amount, separator)
  if (counted) return String(Number((Number(counted) * (chineseUnits[unit] ?? 1)).toPrecision(15)))
  const bare = text.replace(/^([-+−]?)\s*[$£€¥]\s*|\s*[€元]$/g, '$1').replace('−', '-')
  if (/^[-+]?(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d+)?$/.test(bare)) return bare.replaceAll(',', '')
  if (separator !== ',' && /^[-+]?(?:\d+|\d{1,3}(?:\.\d{3})+),\d{1,2}$/.test(bare))
    return bare.replaceAll('.', '').replace(',', '.')
  return null
}
