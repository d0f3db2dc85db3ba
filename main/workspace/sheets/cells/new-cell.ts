import { type Cell, type Row, setStyle, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'

/**
 * Puts an empty cell into a row. It looks like the nearest of its column in a row of the same kind, and in a new column
 * like the one to its left, which may hold numbers of another kind.
 */
export function addCell(column: number, row: Row, { xml }: Sheet, { styles }: WorkbookFile): Cell {
  const styleAt = ({ cells }: Row, column: number) => {
    const cell = cells.find(cell => cell.column === column)
    return cell && styleOf(cell)
  }
  const beside = styleAt(row, column - 1)
  const far = ({ number }: Row) => Math.abs(number - row.number)
  const alike = xml.rows.filter(other => far(other) < 50 && styleAt(other, column - 1) === beside)
  const own = alike.sort((a, b) => far(a) - far(b)).flatMap(other => styleAt(other, column) ?? [])[0]
  const cell: Cell = { column, attributes: '', inner: '' }
  setStyle(cell, own ?? (beside ? styles.with(beside, { format: 'General' }) : 0))
  row.cells.push(cell)
  return cell
}
