import { el, wrap } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { columnName } from '../../../../shared/sheets/formula'
import { formatNumber } from '../../../../shared/sheets/number-format'
import { runsLeftwards } from '../../../../shared/slides/paragraphs'
import { type Cell, isNumberCell, isTextCell, type SheetXml, setStyle, storedText, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { cellOf } from './cell-values'
import type { Look } from './styles'
import { writeCell } from './written-cell'
import { datesIn } from './written-dates'

/** A column, in letters. Longer texts take several lines. */
const widest = 60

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

/** Makes room for all that the cells show, once the results are there. */
export function fitColumns({ xml }: Sheet, { styles, strings }: WorkbookFile): void {
  const widths: number[] = []
  for (const { cells } of xml.rows) {
    for (const cell of cells) {
      const stored = storedText(cell, strings)
      if (!stored || (cells.length === 1 && xml.rows.length > 1 && isTextCell(cell))) continue
      const isNumber = isNumberCell(cell)
      const text = isNumber ? (formatNumber(Number(stored), styles.formatOf(styleOf(cell))) ?? stored) : stored
      widths[cell.column] = Math.max(widths[cell.column] ?? 0, lettersIn(text))
    }
  }
  const columns = Array.from(widths, (width = 8, i) =>
    el('col', { min: i + 1, max: i + 1, width: Math.min(widest, Math.max(9, width + 2)), customWidth: 1 }),
  )
  if (columns.length > 0) xml.put('cols', wrap('cols', ...columns))
}

/** Of the longest line. Chinese ones are twice as wide. */
function lettersIn(text: string): number {
  return Math.max(...text.split('\n').map(line => line.replace(/[^\x00-\xff]/g, '00').length))
}

interface Columns {
  min: number
  max: number
  /** What else is said of them. */
  rest: string
}

/** One element may speak of several columns. */
function columnsIn(xml: SheetXml): Columns[] {
  return [...(xml.element('cols') ?? '').matchAll(/<col(\s[^<>]*?)\/?>/g)].map(([, attributes = '']) => ({
    min: Number(attributeOf(attributes, 'min')),
    max: Number(attributeOf(attributes, 'max')),
    rest: attributes.replace(/\s(?:min|max)="\d+"/g, ''),
  }))
}

/** Those beside this one keep what is said of them. */
export function setWidth(xml: SheetXml, column: number, width: number): void {
  const place = column + 1
  const all = columnsIn(xml).flatMap(one => {
    if (one.min > place || one.max < place) return one
    const own = one.rest.replace(/\s(?:width|customWidth|bestFit|hidden)="[^"]*"/g, '')
    return [
      { ...one, max: place - 1 },
      { min: place, max: place, rest: own },
      { ...one, min: place + 1 },
    ]
  })
  if (!all.some(({ min }) => min === place)) all.push({ min: place, max: place, rest: '' })
  const written = all
    .filter(({ min, max }) => min <= max)
    .sort((a, b) => a.min - b.min)
    .map(({ min, max, rest }) => {
      return `<col min="${min}" max="${max}"${rest}${min === place ? ` width="${width}" customWidth="1"` : ''}/>`
    })
  xml.put('cols', wrap('cols', ...written))
}

/** Columns that were there before are as wide as someone wanted them, but a number that doesn't fit can't be read. */
export function makeRoom({ xml }: Sheet, cell: Cell, { styles, strings }: WorkbookFile): void {
  const stored = storedText(cell, strings)
  if (!stored || !isNumberCell(cell)) return
  const { rest = '' } = columnsIn(xml).find(({ min, max }) => min <= cell.column + 1 && max > cell.column) ?? {}
  const usual = attributeOf(xml.element('sheetFormatPr')?.slice(14) ?? '', 'defaultColWidth') ?? 8.43
  const format = styles.formatOf(styleOf(cell))
  const text = format === 'General' ? String(Math.trunc(Number(stored))) : formatNumber(Number(stored), format) // decimals give way
  const letters = lettersIn(text ?? stored)
  const needed = letters - (text?.match(/[.,:; ]/g)?.length ?? 0) / 2 + 0.7 // signs are narrow, and the edges take a part
  const isHidden = /\shidden="(?:1|true)"/.test(rest)
  if (!isHidden && needed > Number(attributeOf(rest, 'width') ?? usual)) setWidth(xml, cell.column, letters + 2)
}
