/*
 * Turns the formulas of a workbook into one short text. Each sheet's formulas are gathered by
 * column into runs of rows, and each run becomes a line with its place, formula and first result.
 * Lines also found in the earlier file are dropped before the count is limited.
 */
import { formatNumber } from '../../../../shared/sheets/number-format'
import { cellsText, copiedFormula } from '../../../../shared/sheets/references'
import { ellipsize } from '../../../../shared/values'
import { type Cell, isNumberCell, storedText, styleOf } from '../sheet-xml'
import { WorkbookFile } from '../workbook-file'
import { formulasIn } from './results'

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
 * and those that stood in the file `before` with the same result not at all.
 */
export async function toldFormulas(bytes: Uint8Array, before?: Uint8Array): Promise<string> {
  // Whole lines are compared, so a formula whose first result or range has changed is told again.
  // Without `before` the set is empty.
  const known = new Set(before && (await formulaLines(before)))
  const told = (await formulaLines(bytes)).filter(line => !known.has(line))
  const more = told.length > mostTold ? `; and ${told.length - mostTold} more` : ''
  return told.length > 0 ? `Formulas, with the first result: ${told.slice(-mostTold).join('; ')}${more}` : ''
}

async function formulaLines(bytes: Uint8Array): Promise<string[]> {
  // A file that is too large or cannot be opened gives no lines rather than an error.
  const book = bytes.length < largest ? await WorkbookFile.open(Buffer.from(bytes)).catch(() => null) : null
  return (book?.sheets ?? []).flatMap(({ name, xml }) => {
    const formulas = formulasIn(xml.rows)
    const groups: { column: number; from: number; to: number; text: string; result: string }[] = []
    for (const { number, cells } of formulas.size > 0 ? xml.rows : []) {
      for (const cell of cells) {
        const text = formulas.get(cell)?.text
        if (!text) continue
        const above = groups.findLast(({ column }) => column === cell.column)
        // A run grows only if the row follows directly and the formula is what copying the run's
        // first one down would give: D2 =B2*C2 takes in D3 =B3*C3, one row on.
        if (above?.to === number - 1 && copiedFormula(above.text, 0, number - above.from) === text) above.to = number
        else
          groups.push({
            column: cell.column,
            from: number,
            to: number,
            text,
            result: shownText(cell, book),
          })
      }
    }
    return groups.map(({ column, from, to, text, result }) => {
      // Row numbers count from 1 but areas from 0, so rows 2 to 9 become 1 to 8.
      const cells = cellsText({ left: column, right: column, top: from - 1, bottom: to - 1 })
      const place = (book?.sheets.length ?? 0) > 1 ? `${name}!${cells}` : cells
      return `${place} =${ellipsize(text, 200)} → ${ellipsize(result, 60) || '?'}`
    })
  })
}
