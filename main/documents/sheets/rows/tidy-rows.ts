/*
 * Carries out the sort wishes of a sheet, one after the other. For each list it reckons the
 * current results, turns the values of the sort columns into comparable keys, finds the columns of
 * neighbouring tables that must not move, and hands the new order to one shared writer, whose
 * changed cells are returned at the end. What was sorted, what stayed and which texts could not be
 * read as dates goes into the notes of the book.
 */
import { ellipsize } from '../../../../shared/basics/values'
import { dayIn } from '../../../../shared/sheets/dates'
import { areaOf, columnName, columnOf } from '../../../../shared/sheets/formula'
import { CellError, compare, type Scalar } from '../../../../shared/sheets/values'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { nameOfRow } from '../arrange/conditions'
import { dateFormatNear } from '../cells/new-cell'
import { datesIn } from '../cells/written-dates'
import { renewResults } from '../formulas/results'
import type { SheetWishes } from '../rules'
import type { Cell, Row } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { type List, listIn } from './lists'
import { RowWriter } from './rewrite-rows'

/** Sorts the rows that rules name. Of a whole list, its titles and a last row of sums stay where they are. */
export async function tidyRows(book: WorkbookFile, sheet: Sheet, { rules, page }: SheetWishes): Promise<Set<Cell>> {
  const writer = new RowWriter(book, sheet)
  // The page's own sort comes last and names no rows, so column A stands in for its list.
  for (const { sort, areas } of [...rules, { sort: page.sort, areas: [areaOf('A:A')] }]) {
    if (sort !== undefined) for (const area of areas) await sortList(sort, listIn(area, sheet, book))
  }
  return writer.changed

  async function sortList(columns: string, { head, rows }: List): Promise<void> {
    const by = columnsIn(columns)
    if (by.length === 0) throw new ToolInputError(translate('sort 要写列，比如 C desc'))
    // Reckoned anew for each sort, since an earlier one may have moved rows that this one reads.
    const reckoner = renewResults(book, [])
    const view = reckoner.sheets[book.sheets.indexOf(sheet)]
    const [first, last] = [rows[0], rows.at(-1)]
    if (!view || !first || !last) return
    const keys = by.map(({ column }) => {
      const values = rows.map(({ number }) => reckoner.resultAt(view, column, number - 1) ?? null)
      const meant = meantIn(values, dateFormatNear(column, first, sheet, book))
      // Texts that still hold a digit after `meantIn` were read neither as number nor as date, so
      // the note tells that they go by their letters.
      const word = meant.find(value => typeof value === 'string' && /\d/.test(value))
      if (word) {
        book.notes.push(
          ` Texts in ${columnName(column)} such as "${ellipsize(String(word), 30)}" are sorted letter by letter: dates go by their day once they are written as 2026-12-31.`,
        )
      }
      return meant
    })
    const values = new Map(rows.map((row, i) => [row, keys.map(column => column[i] ?? null)])) // before any row moves
    const [from, to] = [first, last].map(({ number }) => `${number} (${nameOfRow(number - 1, view)})`)
    const beside = columnsBeside([...(head ? [head] : []), ...rows], by)
    // `toSorted` leaves `rows` as it is and is stable: rows with equal keys keep their present
    // order.
    await writer.sort(
      rows.toSorted((a, b) => orderOf(values.get(a) ?? [], values.get(b) ?? [], by)),
      beside,
    )
    book.notes.push(` Sorted: what was in rows ${from} to ${to}.`)
    if (beside.size === 0) return
    const [left = 0, right = 0] = [Math.min(...beside), Math.max(...beside)]
    book.notes.push(` What stands beside the list, in ${columnName(left)}:${columnName(right)}, stayed where it is.`)
  }
}

interface SortColumn {
  column: number
  down: boolean
}

/**
 * Errors count as empty and so go to the end; 0 and false are values.
 */
const isEmpty = (value: Scalar) => value === null || value === '' || value instanceof CellError

const number = /^-?\d+(?:\.\d+)?$/

/** The values of a column as they are sorted: numbers and dates that are kept as text count as what they mean. */
function meantIn(values: readonly Scalar[], dateFormat: string | undefined): Scalar[] {
  const texts = values.flatMap(value => (typeof value === 'string' ? value.trim() || [] : []))
  const { read } = datesIn(texts, dateFormat)
  // One real number in the column is enough for texts like "10" to count as numbers. Without one,
  // all the texts must look like numbers: "10" and "9" then sort as 9, 10, but an "A3" among them
  // prevents that.
  const areNumbers = values.some(value => typeof value === 'number') || texts.every(text => number.test(text))
  return values.map(value => {
    if (typeof value !== 'string') return value
    const text = value.trim()
    return areNumbers && number.test(text) ? Number(text) : (dayIn(read(text)?.iso ?? text) ?? value)
  })
}

/** Which of two rows comes first, by their values in these columns. Empty ones come last, either way. */
function orderOf(ones: readonly Scalar[], others: readonly Scalar[], by: readonly SortColumn[]): number {
  for (const [i, { down }] of by.entries()) {
    const [one = null, other = null] = [ones[i], others[i]]
    // Decided before `down` is looked at, so that a descending sort does not bring the empty rows
    // to the top.
    if (isEmpty(one) !== isEmpty(other)) return isEmpty(one) ? 1 : -1
    const result = isEmpty(one) ? 0 : compare(one, other)
    if (result !== 0) return down ? -result : result
  }
  return 0
}

/**
 * Those of other tables: behind an empty column, and not filled in the same rows as the list. `of`: columns of the list,
 * which else is the first one.
 */
function columnsBeside(rows: readonly Row[], of: readonly SortColumn[]): ReadonlySet<number> {
  const filled = rows.map(({ cells }) => new Set(cells.flatMap(({ column, inner }) => (inner ? column : []))))
  const tables: number[][] = []
  // Neighbouring columns form one table: filled columns 0, 1, 2, 5 and 6 give [0, 1, 2] and [5,
  // 6]. This needs them in ascending order.
  for (const column of [...new Set(filled.flatMap(columns => [...columns]))].sort((a, b) => a - b)) {
    const last = tables.at(-1)
    if (last?.at(-1) === column - 1) last.push(column)
    else tables.push([column])
  }
  const own = tables.filter((table, i) => (of.length > 0 ? of.some(({ column }) => table.includes(column)) : i === 0))
  const holds = (columns: ReadonlySet<number>, table: readonly number[]) => table.some(column => columns.has(column))
  // One row in which just one of the two tables is filled is enough. With a list in A:C for rows 2
  // to 9 and E:F filled only in rows 2 to 5, row 6 shows that E:F is another table, so it stays.
  // Filled in the same rows throughout, it would move along.
  const isBeside = (table: number[]) =>
    !own.includes(table) && filled.some(columns => holds(columns, table) !== holds(columns, own.flat()))
  return new Set(tables.filter(isBeside).flat())
}

/** "C desc, A" */
function columnsIn(list: string): SortColumn[] {
  // "C desc, A" gives column 2 downward, then column 0 upward. Only capitals are read as columns,
  // so a small "asc" is passed over.
  return [...list.matchAll(/\b([A-Z]{1,3})\b(?:\s*(desc|降序))?/g)].map(([, letters = '', down]) => ({
    column: columnOf(letters),
    down: Boolean(down),
  }))
}
