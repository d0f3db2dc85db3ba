import { ellipsize } from '../../../../shared/basics/values'
import { columnName } from '../../../../shared/sheets/formula'
import { formatNumber } from '../../../../shared/sheets/number-format'
import { cellsText, copiedFormula } from '../../../../shared/sheets/references'
import { looksLikeDate } from '../../../../shared/sheets/sheet-text'
import { colorRules } from '../arrange/color-rules'
import { toldComments } from '../comments'
import { type Cell, isNumberCell, isTextCell, storedText, styleOf } from '../sheet-xml'
import { WorkbookFile } from '../workbook-file'
import { formulaOf } from './cell-formulas'
import { renewResults } from './results'

const mostTold = 20
/** Larger files take their time to be looked through. */
const largest = 5_000_000

function shownText(cell: Cell, book: WorkbookFile | null): string {
  const stored = storedText(cell, book?.strings ?? [])
  const format = stored && isNumberCell(cell) && book?.styles.formatOf(styleOf(cell))
  return format ? (formatNumber(Number(stored), format) ?? stored) : stored
}

/**
 * The formulas of an Excel file, of which its text has only the results: "D2:D9 =B2*C2 → 12". Those alike are told once,
 * and those that stood in the file `before` with the same result not at all. Dates that are kept as text look like others
 * there: why a sum by date is 0 is told, too.
 */
export async function toldFormulas([bytes, before]: [Uint8Array, before?: Uint8Array]): Promise<string> {
  const known = new Set(before && formulaLines(await bookIn(before)).map(({ line }) => line))
  const book = await bookIn(bytes)
  const told = formulaLines(book).filter(({ line }) => !known.has(line))
  const main = new Set(told.toSorted((one, other) => other.cells - one.cells).slice(0, mostTold))
  const lines = told.flatMap(formula => (main.has(formula) ? formula.line : []))
  const more = told.length > mostTold ? `; and ${told.length - mostTold} more` : ''
  const dates = told.length > 0 || !before ? textDates(book) : []
  return [
    dates.length > 0 &&
      `The dates in ${dates.join(', ')} are texts, which SUMIFS can't compare: SUMPRODUCT with DATEVALUE can`,
    told.length > 0 && `Formulas, with the first result: ${lines.join('; ')}${more}`,
  ]
    .filter(Boolean)
    .join('. ')
}

/** What the text of an Excel file leaves out. Who changes it can name the rules as lines of that text. */
export async function toldBesideText(bytes: Uint8Array): Promise<string> {
  const book = await bookIn(bytes)
  if (!book) return ''
  const rules = book.sheets.flatMap(sheet => {
    const lines = [...colorRules(sheet, book).keys()].slice(0, mostTold)
    return lines.length > 0 ? `${sheet.name}: ${lines.map(line => `\`${line}\``).join(', ')}` : []
  })
  const told = rules.length > 0 && `Colour rules, which edit_file can change: ${rules.join('; ')}`
  return [await toldComments(book), told, await toldFormulas([bytes])].filter(Boolean).join('. ')
}

async function bookIn(bytes: Uint8Array): Promise<WorkbookFile | null> {
  const book = bytes.length < largest ? await WorkbookFile.open(Buffer.from(bytes)).catch(() => null) : null
  if (book?.isUnreckoned) renewResults(book, [])
  return book
}

/** The columns that hold mostly such dates. */
function textDates(book: WorkbookFile | null): string[] {
  return (book?.sheets ?? []).flatMap(({ name, xml }) => {
    const counts = new Map<number, number>()
    for (const cell of xml.rows.flatMap(({ cells }) => cells)) {
      if (!cell.inner) continue
      const isDate = isTextCell(cell) && looksLikeDate(storedText(cell, book?.strings ?? []))
      counts.set(cell.column, (counts.get(cell.column) ?? 0) + (isDate ? 1 : -1))
    }
    return [...counts].flatMap(([column, more]) => (more > 0 ? `${name}!${columnName(column)}` : []))
  })
}

/** With how many cells have it. */
function formulaLines(book: WorkbookFile | null): { line: string; cells: number }[] {
  return (book?.sheets ?? []).flatMap(({ name, xml }) => {
    const groups: { column: number; from: number; to: number; text: string; result: string }[] = []
    for (const { number, cells } of xml.rows) {
      for (const cell of cells) {
        const text = formulaOf(cell)?.text
        if (!text) continue
        const above = groups.findLast(({ column }) => column === cell.column)
        if (above?.to === number - 1 && copiedFormula(above.text, 0, number - above.from) === text) above.to = number
        else groups.push({ column: cell.column, from: number, to: number, text, result: shownText(cell, book) })
      }
    }
    return groups.map(({ column, from, to, text, result }) => {
      const cells = cellsText({ left: column, right: column, top: from - 1, bottom: to - 1 })
      const place = (book?.sheets.length ?? 0) > 1 ? `${name}!${cells}` : cells
      const line = `${place} =${ellipsize(text, 200)} → ${ellipsize(result, 60) || '?'}`
      return { line, cells: 1 + to - from }
    })
  })
}
