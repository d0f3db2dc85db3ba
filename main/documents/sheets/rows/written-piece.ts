import { withoutTextMark } from '../../../../shared/sheets/sheet-text'
import { csvRows } from '../../../../shared/tables/csv'
import { separatorOf } from '../../../../shared/tables/read-tables'
import { cellOf } from '../cells/cell-values'
import { isRule } from '../rules'
import { columnPlan } from './column-plan'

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
 * become what is read of them, so that their formulas stay, too. So does a result that is no longer what it was when the
 * piece was read, once its row is found by what else it holds. Null where no place says this, or more than one.
 */
export function writtenPiece(lines: readonly ReadLine[], old: string, next: string): Piece | null {
  const separator = separatorOf(old)
  const rowsIn = (text: string) =>
    text.split('\n').map(line => (isRule(line) ? [line] : (csvRows(line, separator, true)[0] ?? [])))
  const [wanted, put] = [rowsIn(old), rowsIn(next)]
  const stays = (row: number, cell: number) => wanted[row]?.[cell] === put[row]?.[cell]
  const exact = placesOf(wanted, lines, () => false)
  const isDone = () => placesOf(put, lines, stays).length > 0 // and another row may be like this one was
  const places = exact.length > 0 || isDone() ? exact : placesOf(wanted, lines, stays)
  const isLeft = (row: number, cell: number) => exact.length === 0 && stays(row, cell)
  const [place] = places
  if (!place || places.length > 1) return null

  const { line, column } = place
  const textOf = (rows: readonly (readonly string[])[]) => rows.map(cells => cells.join('\t')).join('\n')
  const reckons = (row: number, cell: number) => wanted[row]?.[cell]?.startsWith('=') === true
  const columns = columnPlan(textOf(wanted).split('\n'), textOf(put).split('\n'), reckons)?.columns ?? []
  /** The same formula in another column is another one, which its column may have had before. */
  const keyOf = (cell: string, column: number) => (cell.startsWith('=') ? `${column} ${cell}` : cell)
  const read = new Map<string, string>()
  const found = wanted.map((row, i) => {
    const from = i === 0 ? column : 0
    const cells = (lines[line + i]?.cells ?? []).slice(from, i < wanted.length - 1 ? undefined : from + row.length)
    for (const [j, cell] of row.entries()) if (!isLeft(i, j)) read.set(keyOf(cell, j), cells[j] ?? '')
    return cells
  })
  const all = textOf(lines.map(({ cells }) => cells))
  const head = [...lines.slice(0, line).map(({ cells }) => cells), [...(lines[line]?.cells.slice(0, column) ?? []), '']]
  const before = textOf(head)
  const piece = textOf(found)
  return {
    before,
    old: piece,
    next: textOf(
      put.map((row, i) =>
        row.map((cell, j) => (isLeft(i, j) ? found[i]?.[j] : read.get(keyOf(cell, columns[j] ?? j))) ?? cell),
      ),
    ),
    after: all.slice(before.length + piece.length),
  }
}

/** Where rows stand. Of results for which `stays` is true, any will do. */
function placesOf(
  rows: readonly string[][],
  lines: readonly ReadLine[],
  stays: (row: number, cell: number) => boolean,
): { line: number; column: number }[] {
  const meant = rows.map(row => row.map(meaningOf))
  const isAt = (line: number, column: number) => {
    let isNamed = false
    const isFound = meant.every((row, i) => {
      const { cells = [], formulas } = lines[line + i] ?? {}
      const from = i === 0 ? column : 0
      const length = i < meant.length - 1 ? Math.max(row.length, cells.length - from) : row.length
      return Array.from({ length }, (_, j) => row[j] ?? '').every((cell, j) => {
        const formula = formulas?.get(from + j)
        const isSame = cell === meaningOf(formula ?? cells[from + j] ?? '')
        isNamed ||= isSame && cell !== ''
        return isSame || (formula !== undefined && !cell.startsWith('=') && stays(i, j))
      })
    })
    return isFound && isNamed
  }
  return lines.flatMap(({ cells }, line) =>
    (rows.length > 1 ? [''] : cells).flatMap((_, column) => (isAt(line, column) ? { line, column } : [])),
  )
}

/** What a cell says, however it is written: 1,200 is 1200. */
function meaningOf(text: string): string {
  if (isRule(text)) return text.slice(0, text.indexOf('{')).trim()
  try {
    const { value, isFormula } = cellOf(withoutTextMark(text).replace(/^--- 工作表：/, '--- '))
    return isFormula ? `=${value}` : value
  } catch {
    return text
  }
}
