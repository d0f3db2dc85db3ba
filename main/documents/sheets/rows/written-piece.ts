import { withoutTextMark } from '../../../../shared/sheets/sheet-text'
import { csvRows } from '../../../../shared/tables/csv'
import { separatorOf } from '../../../../shared/tables/read-tables'
import { cellOf } from '../cells/cell-values'
import { isRule } from '../rules'

/** The cells of a line as they are read, and the formulas of which that shows only the results. */
export interface ReadLine {
  cells: readonly string[]
  formulas: ReadonlyMap<number, string>
}

/** A piece of a text with what stands around it, and what comes in its place. */
export interface Piece {
  before: string
  old: string
  next: string
  after: string
}

/**
 * Finds a piece that is written as for a new file: `Gas,5,=B2*2` is read as "Gas\t5\t10". Cells that stay the same in it
 * become what is read of them, so that their formulas stay, too. Null where no place says this, or more than one.
 */
export function writtenPiece(lines: readonly ReadLine[], old: string, next: string): Piece | null {
  const separator = separatorOf(old)
  const rowsIn = (text: string) =>
    text.split('\n').map(line => (isRule(line) ? [line] : (csvRows(line, separator, true)[0] ?? [])))
  const wanted = rowsIn(old)
  const meant = wanted.map(row => row.map(meaningOf))
  const isAt = (line: number, column: number) =>
    meant.every((row, i) => {
      const { cells = [], formulas } = lines[line + i] ?? {}
      const from = i === 0 ? column : 0
      return row.every((cell, j) => cell === meaningOf(formulas?.get(from + j) ?? cells[from + j] ?? ''))
    })
  const places = lines.flatMap(({ cells }, line) =>
    (wanted.length > 1 ? [''] : cells).flatMap((_, column) => (isAt(line, column) ? { line, column } : [])),
  )
  const [place] = places
  if (!place || places.length > 1) return null

  const { line, column } = place
  const read = new Map<string, string>()
  const found = wanted.map((row, i) => {
    const from = i === 0 ? column : 0
    const cells = (lines[line + i]?.cells ?? []).slice(from, from + row.length)
    for (const [j, cell] of row.entries()) read.set(cell, cells[j] ?? '')
    return cells
  })
  const textOf = (rows: readonly (readonly string[])[]) => rows.map(cells => cells.join('\t')).join('\n')
  const all = textOf(lines.map(({ cells }) => cells))
  const head = [...lines.slice(0, line).map(({ cells }) => cells), [...(lines[line]?.cells.slice(0, column) ?? []), '']]
  const before = textOf(head)
  const piece = textOf(found)
  return {
    before,
    old: piece,
    next: textOf(rowsIn(next).map(row => row.map(cell => read.get(cell) ?? cell))),
    after: all.slice(before.length + piece.length),
  }
}

/** What a cell says, however it is written: 1,200 is 1200. */
function meaningOf(text: string): string {
  if (isRule(text)) return text.slice(0, text.lastIndexOf('{')).trim()
  try {
    const { value, isFormula } = cellOf(withoutTextMark(text).replace(/^--- 工作表：/, '--- '))
    return isFormula ? `=${value}` : value
  } catch {
    return text
  }
}
