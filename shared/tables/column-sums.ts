import { ellipsize } from '../basics/values'
import { searchable } from '../edits/plain-signs'
import { plainNumber } from './numbers'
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

function sumsOf({ name, rows: table, styles }: Table, query: string): ColumnSums[] {
  const read: ReadNumber = (cell, column) => plainNumber(cell, styles?.[column] ?? 'either')
  const start = table.findIndex(([, ...cells]) => cells.some(cell => cell.trim())) // below a title over all columns
  const all = table.slice(Math.max(0, start)).filter(row => row.length > 1)
  const [first = []] = all
  const numbers = first.filter((cell, column) => read(cell, column) !== null && !isName(cell))
  const hasNames = numbers.length === 0
  if (!hasNames && numbers.every(cell => /^\d+$/.test(cell))) return [] // these may be names or amounts
  const rows = withoutTotals(all.slice(hasNames ? 1 : 0), read).filter(
    row => !query || row.some(cell => searchable(cell).includes(query)),
  )
  const sums = first.flatMap((title, column) => {
    const cells = rows.map(row => row[column]?.trim() ?? '').filter(cell => cell !== '')
    const sum = styles?.[column]?.startsWith('perhaps') ? null : sumOf(cells, cell => read(cell, column))
    return sum === null ? [] : `${(hasNames && ellipsize(title.trim(), longestTitle)) || column + 1} ${sum}`
  })
  return sums.length > 0 ? [{ name, rows: rows.length, sums: sums.slice(0, mostSums).join('; ') }] : []
}

/** Years, dates and the numbers of accounts are no amounts. */
const isName = (cell: string) => /^(?:(?:19|20)\d\d|\d{6,})$/.test(cell)

const totals = [
  '(?:grand |sub-?|sous-)?totals?|sum|all|year|averages?|mean|合计|总计|小计|共计|平均(?:值|数)?',
  '(?:zwischen|gesamt|end)?summe|(?:ins)?gesamt|durchschnitt|mittelwert|somme|moyenne|suma|promedio|somma|totale|totaal',
  '合計|小計|総計|합계|소계|총계|평균|итого|всего',
]
const total = new RegExp(`^(?:${totals.join('|')})\\s*[:：]?$`, 'i')
const partTotal = new RegExp(`^(?:${totals.join('|')})\\s`, 'i')
const nameOf = (row: readonly string[]) => row.find(cell => cell.trim())?.trim() ?? ''
/** Whether a row is named after what it makes of the others. */
export const isTotal = (row: readonly string[]) => total.test(nameOf(row))

const countOf = (row: readonly string[] = []) => row.filter(cell => cell.trim()).length

/** Whatever a row is called: where its amounts are the sums of those above, they must not count twice. */
function withoutTotals(rows: readonly string[][], read: ReadNumber): string[][] {
  const all: number[] = []
  /** Since the last row of sums. */
  let part: number[] = []
  let inPart = 0
  const filled = rows.filter(row => !isTotal(row) && row.some(cell => cell.trim()))
  return filled.filter((row, i) => {
    const amounts = row.map((cell, column) => Number(read(cell, column) ?? Number.NaN))
    const given = amounts.flatMap((amount, column) => (amount ? [{ amount, column }] : []))
    const isSure = () => {
      // Small numbers may be the sums of those above by chance: 1 and 2, 1 and 1, 2 and 3.
      const digits = given.reduce((count, { amount }) => count + String(amount).replace(/\D/g, '').length, 0)
      const isLikely = i === filled.length - 1 ? given.length > 1 || (given.length === 1 && i > 2) : digits > 4
      // So may be the third of three instalments, with its tax: a sum has no date.
      return isLikely && (i > 2 || countOf(row) < countOf(filled[i - 1]) || partTotal.test(nameOf(row)))
    }
    // Each amount may have been rounded to cents by itself.
    const isSumOf = (sums: readonly number[]) =>
      given.every(({ amount, column }) => {
        const sum = sums[column] ?? 0
        return Math.abs(amount - sum) < 0.005 + Math.min(i * 0.005, Math.abs(sum) / 500)
      })
    if (i > 1 && (isSumOf(all) || (inPart > 1 && isSumOf(part))) && isSure()) {
      part = []
      inPart = 0
      return false
    }
    inPart++
    for (const sums of [all, part])
      for (const [column, amount] of amounts.entries()) sums[column] = (sums[column] ?? 0) + (amount || 0)
    return true
  })
}

/** Null where not all are amounts. */
function sumOf(cells: string[], read: (cell: string) => string | null): string | null {
  if (cells.length < 2 || cells.every(isName)) return null
  const amounts = cells.map(read)
  if (!amounts.every(amount => amount !== null)) return null
  const decimals = amounts.reduce((most, amount) => Math.max(most, Math.min(6, amount.split('.')[1]?.length ?? 0)), 0)
  const unit = 10 ** decimals // whole numbers add up without rounding
  return (amounts.reduce((sum, amount) => sum + Math.round(Number(amount) * unit), 0) / unit).toFixed(decimals)
}
