// Where the words of a table need several lines, a good share of its width leaves them as few as can be.
import { reserve } from './fit'
import { sum } from './geometry'
import type { TextMeasurer } from './measurer'
import { besideWords, type ColumnNeeds, piecesOfCell, type Row, runsOfCell } from './table-cells'

/** The `usual` widths, unless others make the table lower. */
export function withFewestLines(
  rows: Row[],
  usual: number[],
  columns: ColumnNeeds[],
  size: number,
  m: TextMeasurer,
): number[] {
  const words = wordsIn(rows, m)
  const linesAt = (column: number, width: number) => {
    const room = (width - besideWords - (columns[column]?.gap ?? 0) + 0.5) / size
    return words.map(row => linesOf(row[column] ?? [], room))
  }
  const heightOf = (cols: number[]) => {
    const lines = cols.map((width, column) => linesAt(column, width))
    return sum(rows.map((_, row) => Math.max(...lines.map(column => column[row] ?? 1))))
  }
  // A third line is worse than a second one.
  const strainAt = (column: number, width: number) => sum(linesAt(column, width).map(count => count * count))
  const cols = columns.map(({ narrowest }) => narrowest)
  const total = sum(usual)
  for (;;) {
    const left = total - sum(cols)
    const [best] = cols
      .flatMap((width, column) => {
        const now = strainAt(column, width)
        const steps = Array.from({ length: Math.floor((2 * left) / size) }, (_, i) => ((i + 1) * size) / 2)
        return steps.map(more => ({ column, more, gain: (now - strainAt(column, width + more)) / more }))
      })
      .toSorted((one, other) => other.gain - one.gain)
    if (!best || best.gain <= 0) break
    cols[best.column] = (cols[best.column] ?? 0) + best.more
  }
  const even = (total - sum(cols)) / cols.length
  const wider = cols.map(width => width + even)
  return heightOf(wider) < heightOf(usual) ? wider : usual
}

/** How many lines such words take. */
function linesOf(words: number[], room: number): number {
  let [lines, end] = [1, 0]
  for (const width of words) {
    const next = end > 0 ? end + space + width : width
    if (next > room && end > 0) lines++
    end = next > room ? width : next
  }
  return lines
}

/** Of the letters' size. */
const space = 0.28

const known = new WeakMap<Row[], number[][][]>()

/** How wide the words of each cell are, in sizes of their letters: the same table is tried in many. */
function wordsIn(rows: Row[], m: TextMeasurer): number[][][] {
  const size = 40
  const widthsIn = (row: Row, column: number) => {
    const runs = runsOfCell(row, column)
    const widthOf = (text: string) => m.width([{ runs: [{ ...runs[0], text }] }], { size }) / reserve / size
    return piecesOfCell(runs).map(widthOf)
  }
  const found = known.get(rows) ?? rows.map(row => row.cells.map((_, column) => widthsIn(row, column)))
  known.set(rows, found)
  return found
}
