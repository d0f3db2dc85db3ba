import { ellipsize } from '../basics/values'
import { searchable } from '../edits/plain-signs'
import { currency, plainNumber } from './numbers'
import { type Table, tablesIn } from './read-tables'

export interface ColumnSums {
  /** Of the table: the file's path, and the sheet where there are several. */
  name: string
  /** How many were added up. */
  rows: number
  /** "Amount -12.50; Fee 3" */
  sums: string
}

/** What takes longer to add up than a model may wait. */
const longestText = 5_000_000

/**
 * Many models add up in their heads, and are wrong. So a table brings the sums of those rows that have the `query`, which
 * is `searchable`. Nothing comes of what is no table, or has nothing to add up.
 */
export function columnSums(path: string, text: string, query = ''): ColumnSums[] {
  if (text.length > longestText) return []
  return tablesIn(path, text).flatMap(table => sumsOf(table, query))
}

/** So many lines a model can add up by itself. */
const fewLines = 10

/** The sums of a whole table in a few words, where a model needs them. */
export function sumsOfAll(path: string, text: string): string {
  if (text.split('\n', fewLines + 2).length < fewLines + 2) return ''
  const tables = columnSums(path, text).slice(0, 10)
  return tables.map(({ name, sums }) => (name === path ? sums : `${name.slice(path.length + 1)} ${sums}`)).join('; ')
}

/** More would fill a model's memory. */
const mostSums = 50
const longestTitle = 80

/** A cell as a number, by its column. */
type ReadNumber = (cell: string, column: number) => string | null

function sumsOf({ name, rows: table, separator, styles }: Table, query: string): ColumnSums[] {
  const read: ReadNumber = (cell, column) => plainNumber(cell, styles?.[column] ?? 'either')
  const start = table.findIndex(([, ...cells]) => cells.some(cell => cell.trim())) // below a title over all columns
  const all = table.slice(Math.max(0, start))
  const [first = []] = all
  const numbers = first.filter((cell, column) => read(cell, column) !== null && !isName(cell))
  const hasNames = numbers.length === 0
  if (!hasNames && numbers.every(cell => /^\d+$/.test(cell))) return [] // these may be names or amounts
  const body = all.slice(hasNames ? 1 : 0)
  const end = body.findIndex(endsTable)
  const counted = (end < 0 ? body : body.slice(0, end)).filter(row => row.length > 1)
  const below = end < 0 ? [] : body.slice(end).filter(row => !isTotal(row))
  // Nobody can tell what counts twice, or not at all.
  if (below.some(row => row.some((cell, column) => read(cell, column) !== null)) || holdsSums(counted, read)) return []
  const rows = counted.filter(row => !query || searchable(row.join(separator)).includes(query))
  const cellsOf = (rows: readonly string[][], column: number) =>
    rows.map(row => row[column]?.trim() ?? '').filter(cell => cell !== '')
  const sums = first.flatMap((title, column) => {
    const whole = cellsOf(counted, column)
    if (whole.every(isName) || isCount(whole.map(cell => Number(read(cell, column) ?? Number.NaN)))) return []
    const cells = cellsOf(rows, column)
    const sum = styles?.[column]?.startsWith('perhaps') ? null : sumOf(cells, cell => read(cell, column))
    return sum === null ? [] : `${(hasNames && ellipsize(title.trim(), longestTitle)) || column + 1} ${sum}`
  })
  return sums.length > 0 ? [{ name, rows: rows.length, sums: sums.slice(0, mostSums).join('; ') }] : []
}

/** 1, 2, 3 … only number the rows. */
const isCount = (numbers: number[]) => numbers.every((number, i) => number === (numbers[0] ?? 0) + i)

/** Years, dates and the numbers of accounts and phones are no amounts. A sum too many does less harm than one too few. */
const isName = (cell: string) => /^(?:(?:19|20)\d\d(?:\d{4})?|\+\d{5,}|\d{10,})$/.test(cell)

const totals = [
  '(?:grand |sub-?|sous-)?totals?|sum|all|year|averages?|mean|.{0,4}[合总小共]计|平均(?:值|数)?',
  '(?:zwischen|gesamt|end)?summe|(?:ins)?gesamt|durchschnitt|mittelwert|somme|moyenne|suma|promedio|somma|totale|totaal',
  '合計|小計|総計|합계|소계|총계|평균|итого|всего',
]
const total = new RegExp(`^(?:${totals.join('|')})\\s*[:：]?$`, 'i')
/** Whether a row is named after what it makes of the others. */
export const isTotal = (row: readonly string[]) => total.test(row.find(cell => cell.trim())?.trim() ?? '')

const endsTable = (row: readonly string[]) => isTotal(row) || row.every(cell => !cell.trim())

/**
 * Whether the amounts of a row are the sums of those above it, be it a total of any name or chance. What has a date or a
 * customer besides its name is none.
 */
function holdsSums(rows: readonly string[][], read: ReadNumber): boolean {
  const above: number[] = []
  return rows.some((row, i) => {
    const amounts = row.map((cell, column) => Number(read(cell, column) ?? 0))
    // Each amount may have been rounded to cents by itself.
    const isSum = (amount: number, column: number) => !amount || Math.abs(amount - (above[column] ?? 0)) < i * 0.005
    const isNamedOnce = row.filter((cell, column) => cell.trim() && read(cell, column) === null).length < 2
    const areSums = i > 1 && isNamedOnce && amounts.some(Boolean) && amounts.every(isSum)
    for (const [column, amount] of amounts.entries()) above[column] = (above[column] ?? 0) + amount
    return areSums
  })
}

const unitOf = (cell: string) => (/[¥￥元万亿]/.test(cell) ? '元' : (unit.exec(cell)?.[0] ?? ''))
const unit = new RegExp(currency)

/** Null where not all are amounts of one kind. */
function sumOf(cells: string[], read: (cell: string) => string | null): string | null {
  if (cells.length < 2 || new Set(cells.map(unitOf)).size > 1) return null
  const amounts = cells.map(cell => read(cell) ?? 'none')
  if (amounts.some(amount => amount.includes('e'))) return null // nor is 1e-7 an amount
  const decimals = amounts.reduce((most, amount) => Math.max(most, Math.min(6, amount.split('.')[1]?.length ?? 0)), 0)
  const unit = 10 ** decimals // whole numbers add up without rounding
  return (amounts.reduce((sum, amount) => sum + Math.round(Number(amount) * unit), 0) / unit).toFixed(decimals)
}
