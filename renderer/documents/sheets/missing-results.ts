/*
 * Works out the formulas of all sheets, and writes each result into its row as text and into its
 * cell as a value. Every sheet is first wrapped in a view, and one `Reckoner` gets all the views,
 * so that it can look up cells across sheets. Rows and cells are changed in place.
 */
import { numberText } from '../../../shared/sheets/number-text'
import { Reckoner, type SheetCells } from '../../../shared/sheets/reckon'
import { CellError, truthText } from '../../../shared/sheets/values'
import type { CellFormat } from './cell-formats'
import type { Sheet } from './xlsx'

/** Puts what formulas come to into the rows. Where that can't be worked out, the formula stays. `names`: of ranges. */
export function addResults(
  sheets: readonly Sheet[],
  formats: readonly CellFormat[],
  names: ReadonlyMap<string, string>,
): void {
  const views = sheets.map(({ name, rows, numbers, cells, total, hidesRows }): SheetCells => {
    const last = numbers[rows.length - 1] ?? 0
    // The view of a cut sheet claims one row beyond the last one read, and `at` answers undefined
    // there.
    const isCut = total > numbers.length
    return {
      name,
      columns: rows.reduce((most, row) => Math.max(most, row.length), 0),
      rows: last + Number(isCut),
      at: (column, row) => {
        // Undefined stands for what isn't known, null below for an empty cell.
        if (isCut && row >= last) return undefined
        // Rows count from 0 in a view but from 1 in `cells`, hence also the `number - 1` further
        // down.
        const { value = '', formula, isArray } = cells?.get(row + 1)?.[column] ?? {}
        if (formula !== undefined) {
          const isPartial = hidesRows && /\b(?:SUBTOTAL|AGGREGATE)\(/i.test(formula) // of the rows that are shown
          return isPartial ? undefined : { formula, array: isArray }
        }
        // Stored errors such as "#DIV/0!" are plain text until here.
        if (typeof value === 'string' && /^#[A-Z\d/]+[!?]?$/.test(value)) return CellError.of(value)
        return value === '' ? null : value
      },
    }
  })
  const reckoner = new Reckoner(views, names)
  for (const [i, { rows, numbers, cells }] of sheets.entries()) {
    const view = views[i]
    for (const [place, row] of rows.entries()) {
      const number = numbers[place] ?? 0
      for (const [column, cell] of (cells?.get(number) ?? []).entries()) {
        const result = cell?.formula !== undefined && view ? reckoner.resultAt(view, column, number - 1) : undefined
        if (result === undefined) continue
        // An empty result becomes 0.
        const value = result instanceof CellError ? result.code : (result ?? 0)
        const other = typeof value === 'boolean' ? truthText(value) : String(value)
        // Fifteen digits drop what binary fractions add, so 0.1 + 0.2 reads 0.3; `cell.value`
        // keeps the unrounded number.
        row[column] =
          typeof value === 'number'
            ? numberText(String(Number(value.toPrecision(15))), formats[cell?.style ?? 0])
            : other
        if (cell) cell.value = value
      }
    }
  }
}
