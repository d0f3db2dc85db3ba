import { looksLikeDate } from '../../../../shared/sheets/sheet-text'
import { type Cell, isNumberCell, type Row, setStyle, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { cellOf, isTime } from './cell-values'

/** Rows that are further away look like others. */
export const farthest = 50

/** The format of the nearest date in a column. */
export function dateFormatNear(
  column: number,
  { number }: Row,
  { xml }: Sheet,
  { styles }: WorkbookFile,
): string | undefined {
  for (let far = 0; far < farthest; far++) {
    for (const place of [number - far, number + far]) {
      const cell = xml.findRow(place)?.cells.find(cell => cell.column === column)
      const format = cell?.inner && isNumberCell(cell) ? styles.formatOf(styleOf(cell)) : ''
      if (isTime(format) && /[yd]/.test(format)) return format
    }
  }
  return
}

/** Has a cell look like the dates of its column if it is to hold one, too. Answers whether it is. */
export function joinDates(cell: Cell, row: Row, text: string, sheet: Sheet, book: WorkbookFile): boolean {
  const format = looksLikeDate(text.trim()) ? dateFormatNear(cell.column, row, sheet, book) : undefined
  if (!format || (text.includes(':') && !format.includes('h'))) return false // they would hide its time
  if (!isTime(book.styles.formatOf(styleOf(cell)))) setStyle(cell, book.styles.with(styleOf(cell), { format }))
  return true
}

/** A cell of a new column looks like the one beside it, but for the format if it gets a number of another kind. */
export function ownFormat(cell: Cell, text: string, { styles }: WorkbookFile): void {
  const format = styles.formatOf(styleOf(cell))
  const own = text.startsWith('=') ? 'General' : cellOf(text).format
  const isAlike = isTime(own)
    ? isTime(format)
    : /^0(?:\.0*)?$/.test(own ?? '') && !isTime(format) && !/[@%]/.test(format)
  if (own && !isAlike) setStyle(cell, styles.with(styleOf(cell), { format: 'General' }))
}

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
