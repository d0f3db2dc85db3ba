import { el, wrap } from '../../../../shared/office/write-xml'
import { columnName } from '../../../../shared/sheets/formula'
import { runsLeftwards } from '../../../../shared/slides/paragraphs'
import { type Cell, setStyle } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { lettersIn, widest } from './cell-room'
import { cellOf } from './cell-values'
import type { Look } from './styles'
import { writeCell } from './written-cell'
import { datesIn } from './written-dates'

/** Puts a table into a new sheet. Its head stays in view. */
export function fillSheet(sheet: Sheet, rows: readonly string[][], book: WorkbookFile): void {
  const { xml } = sheet
  const { styles, notes, names } = book
  const dates = Array.from({ length: Math.max(0, ...rows.map(row => row.length)) }, (_, column) =>
    datesIn(rows.map(row => row[column]?.trim() ?? '')),
  )
  const doubtful = dates.flatMap(({ isDoubtful }, column) => (isDoubtful ? columnName(column) : []))
  if (doubtful.length > 0) {
    notes.push(` The dates in ${doubtful.join(', ')} can be read in two ways and stay text: write them as 2026-12-31.`)
  }
  const hasHead = rows.length > 1 && (rows[0] ?? []).every(text => !cellOf(text, names).format)
  rows.forEach((row, i) => {
    const target = xml.rowAt(i + 1)
    row.forEach((typed, column) => {
      if (!typed) return
      const date = dates[column]?.read(typed.trim())
      const text = date?.iso ?? typed
      const written = { ...cellOf(text, names), ...(date && { format: date.format }) }
      const isNote = row.filter(Boolean).length === 1 && rows.length > 1 // it runs over the empty cells beside it
      const isLong = text.includes('\n') || (!isNote && !written.isFormula && lettersIn(text) > widest)
      const look: Look = {
        ...(hasHead && i === 0 && { bold: true }),
        ...(isLong && { wrap: true, vertical: 'top' }),
        ...(written.format && { format: written.format }),
      }
      const cell: Cell = { column, attributes: '', inner: '' }
      if (Object.values(look).some(Boolean)) setStyle(cell, styles.with(0, look))
      writeCell(cell, target, text, sheet, book)
      target.cells.push(cell)
    })
  })
  const frozen = hasHead && '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>'
  // In Hebrew and Arabic the first column stands at the right.
  const rightToLeft = runsLeftwards(rows.slice(0, 100).flat().join(' ')) ? 1 : undefined
  xml.put('sheetViews', wrap('sheetViews', el('sheetView', { rightToLeft, workbookViewId: 0 }, frozen)))
}
