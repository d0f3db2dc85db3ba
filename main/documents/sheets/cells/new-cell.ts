import { type Cell, type Row, setStyle, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'

/** Rows that are further away look like others. */
export const farthest = 50

/**
 * Puts an empty cell into a row. It looks like the nearest of its column in a row of the same kind, and in a new column
 * like the one beside it, which may hold numbers of another kind. With none beside it, it goes on a list above.
 */
export function addCell(column: number, row: Row, { xml }: Sheet, { styles }: WorkbookFile): Cell {
  const styleAt = (row: Row | undefined, column: number) => {
    const cell = row?.cells.find(cell => cell.column === column)
    return cell && styleOf(cell)
  }
  const next = [column - 1, column + 1].find(column => styleAt(row, column) !== undefined)
  const beside = next === undefined ? undefined : styleAt(row, next)
  let style: number | undefined
  if (next === undefined) {
    const [above, over] = [1, 2].map(far => styleAt(xml.findRow(row.number - far), column))
    style = above === over ? above : undefined // else it may be a title
  } else {
    for (let far = 1; far < farthest && style === undefined; far++) {
      const near = [row.number - far, row.number + far].map(number => xml.findRow(number))
      style = near.flatMap(other => (styleAt(other, next) === beside ? (styleAt(other, column) ?? []) : []))[0]
    }
  }
  const cell: Cell = { column, attributes: '', inner: '' }
  setStyle(cell, style ?? (beside ? styles.with(beside, { format: 'General' }) : 0))
  row.cells.push(cell)
  return cell
}
