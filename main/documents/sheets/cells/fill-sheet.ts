import { el, wrap } from '../../../../shared/office/write-xml'
import { columnName } from '../../../../shared/sheets/formula'
import { runsLeftwards } from '../../../../shared/slides/paragraphs'
import type { SheetWishes } from '../rules'
import { type Cell, isNumberCell, setStyle, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { lettersIn, widest } from './cell-room'
import { cellOf } from './cell-values'
import type { Look } from './styles'
import { writeCell } from './written-cell'
import { datesIn } from './written-dates'

/** Further down, the titles of a table would fill the window if they stayed in view with all above them. */
const lowestFrozen = 10

/**
 * Puts tables into a new sheet. The titles of the first one stay in view, and titles are bold unless the wishes say what is.
 * Answers the numbers of all rows of titles.
 */
export function fillSheet(
  sheet: Sheet,
  rows: readonly string[][],
  book: WorkbookFile,
  { rules }: SheetWishes,
): number[] {
  const { xml } = sheet
  const { styles, notes, names } = book
  const isStyled = rules.some(({ look }) => look.bold !== undefined)
  const filled = (row: readonly string[] = []) => row.filter(Boolean).length
  const least = rows.some(row => filled(row) > 1) ? 2 : 1 // one alone is a note, but in a list of one column
  const isList = (row?: readonly string[]) => filled(row) >= least
  const isWords = (row: readonly string[]) => row.every(text => !cellOf(text, names).format)
  const widthOf = (row: readonly string[]) => row.findLastIndex(Boolean) + 1
  // The first words of a list may say whose it is: its titles are as wide as it.
  const heads = rows.flatMap((row, i) => {
    if (isList(rows[i - 1]) || !isList(row)) return []
    const end = rows.findIndex((one, at) => at >= i && !(isList(one) && isWords(one)))
    const widths = rows.slice(i, end < 0 ? undefined : end).map(widthOf)
    const head = i + widths.indexOf(Math.max(...widths))
    return widths.length > 0 && isList(rows[head + 1]) ? head + 1 : []
  })
  // What stands above a list is none of it.
  const above = (heads[0] ?? 1) - 1
  const columns = Array.from({ length: Math.max(0, ...rows.map(row => row.length)) }, (_, column) =>
    rows.slice(above).map(row => row[column]?.trim() ?? ''),
  )
  const dates = columns.map(texts => datesIn(texts))
  // Among the titles of films, 1984 and 11:14 are titles.
  const areWords = columns.map((texts, column) => {
    const others = texts.filter(text => text && (cellOf(text, names).format || dates[column]?.read(text)))
    return !others.some(text => text.startsWith('=')) && texts.filter(Boolean).length > 20 * others.length
  })
  // Whoever types the number of one more card into a cell of numbers would lose its last digits.
  const haveNames = columns.map(texts => texts.some(text => /^\d+$/.test(text) && !cellOf(text, names).format))
  const arePostcodes = columns.map(texts => texts.some(text => /^0\d+$/.test(text))) // also those without a zero
  const doubtful = dates.flatMap(({ isDoubtful }, column) => (isDoubtful ? columnName(column) : []))
  if (doubtful.length > 0) {
    notes.push(` The dates in ${doubtful.join(', ')} can be read in two ways and stay text: write them as 2026-12-31.`)
  }
  const hasTitle = rows.length > 1 && isWords(rows[0] ?? [])
  rows.forEach((row, i) => {
    const target = xml.rowAt(i + 1)
    row.forEach((typed, column) => {
      if (!typed && !haveNames[column]) return
      const isWord = i >= above && (areWords[column] || (arePostcodes[column] && /^\d+$/.test(typed.trim())))
      const date = isWord ? undefined : dates[column]?.read(typed.trim())
      const text = date?.iso ?? typed
      const written = isWord ? { value: text } : { ...cellOf(text, names), ...(date && { format: date.format }) }
      const isNote = row.filter(Boolean).length === 1 && rows.length > 1 // it runs over the empty cells beside it
      const isLong = text.includes('\n') || (!isNote && !written.isFormula && lettersIn(text) > widest)
      const isWhole = written.format === '0' && written.value.length < 12 // the next one may have decimals
      const format = isWhole ? undefined : (written.format ?? (haveNames[column] ? '@' : undefined))
      const look: Look = {
        ...(!isStyled && (heads.includes(i + 1) || (hasTitle && i === 0)) && { bold: true }),
        ...(isLong && { wrap: true, vertical: 'top' }),
        ...(format && { format: book.withOwnDays(format) }),
      }
      const cell: Cell = { column, attributes: '', inner: '' }
      if (Object.values(look).some(Boolean)) setStyle(cell, styles.with(0, look))
      if (typed) writeCell(cell, target, text, sheet, book, isWord)
      target.cells.push(cell)
    })
  })
  const [head = lowestFrozen + 1] = heads
  const frozen =
    head <= lowestFrozen &&
    el('pane', { ySplit: head, topLeftCell: `A${head + 1}`, activePane: 'bottomLeft', state: 'frozen' })
  // In Hebrew and Arabic the first column stands at the right.
  const rightToLeft = runsLeftwards(rows.slice(0, 100).flat().join(' ')) ? 1 : undefined
  xml.put('sheetViews', wrap('sheetViews', el('sheetView', { rightToLeft, workbookViewId: 0 }, frozen)))
  return heads
}

/** Titles stand at the same side as what is below them: numbers are at the right. */
export function alignHeads({ xml }: Sheet, heads: readonly number[], { styles }: WorkbookFile): void {
  for (const head of heads) {
    for (const cell of xml.findRow(head)?.cells ?? []) {
      const below = xml.findRow(head + 1)?.cells.find(({ column, inner }) => column === cell.column && inner)
      const horizontal = below && (styles.sideOf(styleOf(below)) ?? (isNumberCell(below) ? 'right' : undefined))
      if (horizontal && !styles.sideOf(styleOf(cell))) setStyle(cell, styles.with(styleOf(cell), { horizontal }))
    }
  }
}
