// Lines that stand beside each other, as the cells of a table do.
import type { PdfTextLine } from './text-lines'

/** Whether words stand in rows and columns. */
export function isGrid(lines: readonly PdfTextLine[]): boolean {
  return rowsOf(lines).filter(row => row.length > 1 || row.some(({ wideGaps }) => wideGaps > 0)).length > 1
}

export function rowsOf(lines: readonly PdfTextLine[]): PdfTextLine[][] {
  const rows = new Map<number, PdfTextLine[]>()
  for (const line of lines) {
    const row = rows.get(Math.round(line.base))
    if (row) row.push(line)
    else rows.set(Math.round(line.base), [line])
  }
  return [...rows.values()]
}

export const isInCells = (row: readonly PdfTextLine[]) => row.length > 1 && row.some(({ text }) => text.length < 25)

/** Whether cells stand right under it and what is beside it. */
export function namesColumns(line: PdfTextLine, lines: readonly PdfTextLine[]): boolean {
  const names = lines.filter(({ base }) => Math.abs(base - line.base) < 1)
  const next = rowsOf(lines.filter(({ base }) => base > line.y1 && base < line.y1 + 6 * line.size)).filter(isInCells)
  const isOver = (name: PdfTextLine, cell: PdfTextLine) =>
    Math.abs(name.x0 - cell.x0) < 1 || Math.abs(name.x0 + name.x1 - cell.x0 - cell.x1) < 2
  return next.some(row => names.filter(name => row.some(cell => isOver(name, cell))).length > 1)
}
