/*
 * Works out which rows of a sheet are data, then removes repeated ones and sorts the rest through
 * one `RowWriter`. Both steps compare reckoned values instead of the cells' XML. Sort keys are
 * read before anything is removed, and removal comes before sorting, so that only the remaining
 * rows are ordered. The result is the writer's set of changed cells.
 */
import { columnOf } from '../../../../shared/sheets/formula'
import { CellError, compare, type Scalar } from '../../../../shared/sheets/values'
import { isTotal } from '../../../../shared/tables/column-sums'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../tool-failure'
import { renewResults } from '../formulas/results'
import type { SheetPage } from '../rules'
import { type Cell, isTextCell, type Row, storedText } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { RowWriter } from './rewrite-rows'

/** Sorts a table, and takes out what stands in it twice. Its titles and a last row of sums stay where they are. */
export async function tidyRows(book: WorkbookFile, sheet: Sheet, { sort, unique }: SheetPage): Promise<Set<Cell>> {
  if (sort === undefined && unique === undefined) return new Set()
  const writer = new RowWriter(book, sheet)
  const reckoner = renewResults(book, [])
  const view = reckoner.sheets[book.sheets.indexOf(sheet)]
  const valueAt = (row: Row, column: number): Scalar =>
    (view && reckoner.resultAt(view, column, row.number - 1)) ?? null
  let rows = dataRows(sheet, book)
  const sorted = columnsIn(sort ?? '')
  if (sort !== undefined && sorted.length === 0) throw new ToolInputError(translate('sort 要写列，比如 C desc'))
  // Keyed by the row object, since a row's number may change before the keys are used.
  const keys = new Map(rows.map(row => [row, sorted.map(({ column }) => valueAt(row, column))])) // before any row moves
  if (unique !== undefined) {
    const columns = columnsIn(unique)
    const seen = new Set<string>()
    const keyOf = (row: Row) => {
      // If no column is named, the whole row is compared, in column order.
      const places =
        columns.length > 0
          ? columns.map(({ column }) => column)
          : row.cells.map(({ column }) => column).sort((a, b) => a - b)
      const texts = places
        .map(column => valueAt(row, column))
        .map(value => (value instanceof CellError ? value.code : String(value ?? '').trim()))
      // Case and outer spaces don't count: "Ann " and "ann" are the same.
      return texts.join('\n').toLowerCase()
    }
    const doubles = rows.filter(row => {
      const key = keyOf(row)
      // The size is read before the key is added, so equal sizes mean that the key was there
      // already. The first of several alike is kept, and rows with a blank key are not doubles.
      return seen.size === seen.add(key).size && key.trim() !== ''
    })
    rows = rows.filter(row => !doubles.includes(row))
    await writer.remove(doubles)
    book.notes.push(` ${doubles.length} duplicate rows taken out.`)
  }
  if (sort !== undefined) {
    const order = (a: Row, b: Row) => {
      for (const [i, { down }] of sorted.entries()) {
        const [one = null, other = null] = [keys.get(a)?.[i], keys.get(b)?.[i]]
        const isEmpty = (value: Scalar) => value === null || value === '' || value instanceof CellError
        if (isEmpty(one) || isEmpty(other)) {
          // Returned without regard to `down`, so empty values and errors are last in a descending
          // sort too.
          if (isEmpty(one) !== isEmpty(other)) return isEmpty(one) ? 1 : -1 // these come last
          continue
        }
        const result = compare(one, other)
        if (result !== 0) return down ? -result : result
      }
      // Rows that tie keep their former order, as the sort is stable.
      return 0
    }
    await writer.sort([...rows].sort(order))
  }
  return writer.changed
}

function columnsIn(list: string): { column: number; down: boolean }[] {
  // Only capital letters name columns: "B, C desc" gives B ascending, then C descending.
  return [...list.matchAll(/\b([A-Z]{1,3})\b(?:\s*(desc|降序))?/g)].map(([, letters = '', down]) => ({
    column: columnOf(letters),
    down: Boolean(down),
  }))
}

/** Below the titles, down to an empty row or the sums. */
function dataRows({ xml }: Sheet, { strings }: WorkbookFile): Row[] {
  const filled = (row: Row) => row.cells.filter(({ inner }) => inner)
  const rows = [...xml.rows].sort((a, b) => a.number - b.number)
  // The first row with more than one filled cell starts the table, so a lone title above is passed
  // over. It counts as a heading only if all its filled cells are text.
  const head = rows.findIndex(row => filled(row).length > 1)
  const hasHead = filled(rows[head] ?? { number: 0, attributes: '', cells: [] }).every(isTextCell)
  const found: Row[] = []
  for (const row of rows.slice(head + (hasHead ? 1 : 0))) {
    const [first] = filled(row)
    const isSum = first && isTotal([storedText(first, strings)])
    // A gap in the numbers is an empty row too: after row 5, row 7 ends the table.
    if (!first || isSum || (found.length > 0 && row.number !== (found.at(-1)?.number ?? 0) + 1)) break
    found.push(row)
  }
  return found
}
