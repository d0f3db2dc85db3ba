import type { TableSpec } from '../../../../shared/slides/deck'
import type { Size, TableElement, TableRow, TextPara } from '../../../../shared/slides/elements'
import { runsText, stressRuns } from '../../../../shared/slides/paragraphs'
import { columnLooks } from '../../../../shared/slides/table-columns'
import type { LayoutContext } from '../context'
import { shrink, smallestSize } from './fit'
import { limited, sum, tallest } from './geometry'
import type { TextMeasurer } from './measurer'
import { spaced, wordsOfText } from './text'
import { reserve } from './whole-words'

/** The grid is worked out here and not by the browser, so that the preview and PowerPoint draw the same one. */
type SizedTable = Omit<TableElement, 'x' | 'y'>

interface TableSizes {
  start: number
  /** Down to this size it is worth shrinking only to keep every cell on one line. */
  flat: number
  least: number
}

type Row = Omit<TableRow, 'h'>

/** What is free above and below the words of a row, as shares of their size. Closer rows are better than small words. */
const paddings = [0.48, 0.36, 0.25]

/** What is free between columns, as a share of their size, also where figures end and words begin. */
const between = 1.6

/** A table taller than its room is the caller's to warn of. */
function fitTable(table: TableSpec, room: Size, { start, flat, least }: TableSizes, m: TextMeasurer): SizedTable {
  const rows = rowsOf(table)
  const measure = (size: number) => {
    const tried = paddings.map(padding => sizeTable(rows, size, room.w, padding, m))
    return tried.find(({ sized }) => sized.h <= room.h) ?? sizeTable(rows, size, room.w, 0.25, m)
  }
  const downTo = (to: number) => ({ from: start, to, step: 0.5 })
  const [tidy, isTidy] = shrink(downTo(flat), measure, ({ oneLine, sized }) => oneLine && sized.h <= room.h)
  if (isTidy) return tidy.sized
  return shrink(downTo(least), measure, ({ tight, sized }) => !tight && sized.h <= room.h)[0].sized
}

/** One that is too tall even at its least size counts as too much, and is set as small as it takes. */
export function squeezeTable(
  table: TableSpec,
  room: Size,
  sizes: TableSizes,
  { m, warn }: Pick<LayoutContext, 'm' | 'warn'>,
): [table: SizedTable, fits: boolean] {
  const { size } = table
  const sized = fitTable(table, room, size ? { start: size, flat: size, least: sizes.least } : sizes, m)
  if (size && sized.size < size - 1)
    warn(
      `there is no room for the table in letters of ${size} pt, so they have ${sized.size} pt — fewer rows or words?`,
    )
  if (sized.h <= room.h) return [sized, true]
  return [fitTable(table, room, { start: sizes.least, flat: sizes.least, least: smallestSize - 1 }, m), false]
}

/** Rows take up to half as much again, until the table has three quarters of the height. */
export function withHigherRows(table: SizedTable, most: number): SizedTable {
  const factor = limited((0.75 * most) / table.h, 1, 1.5)
  return { ...table, h: Math.min(table.h * factor, most), rows: table.rows.map(row => ({ ...row, h: row.h * factor })) }
}

/** The size to start from: the fewer rows, the larger. */
export function sizeByRows({ rows }: TableSpec, most: number): number {
  return Math.min(most, rows.length <= 4 ? most : rows.length <= 7 ? 16.5 : 15)
}

function rowsOf({ header = [], rows, highlight }: TableSpec): Row[] {
  const length = Math.max(1, header.length, ...rows.map(row => row.length))
  const filled = (cells: string[]) => Array.from({ length }, (_, i) => cells[i] ?? '')
  const body = rows.map((row, i) => ({ cells: filled(row), ...(i === highlight && { hi: true }) }))
  return header.length > 0 ? [{ cells: filled(header), header: true }, ...body] : body
}

function sizeTable(rows: Row[], size: number, w: number, padding: number, m: TextMeasurer) {
  // At the table's edges, words stand flush with its lines where no row is filled.
  const inset = rows.some(({ hi }) => hi) ? 10 : 0
  const looks = columnLooks({ cols: rows[0]?.cells.map(() => 0) ?? [], rows, side: (between * size) / 2, inset })
  const asides = looks.map(({ left, right }) => left + right)
  const columns = asides.map((aside, column) => widthsOf(rows, column, size, aside, m))
  const natural = sum(columns.map(column => column.natural))
  const narrowest = sum(columns.map(column => column.narrowest))
  const free = Math.max(0, w - natural) / columns.length
  const cols = columns.map(column => {
    if (natural <= w) return column.natural + free
    if (narrowest > w) return (column.narrowest * w) / narrowest
    return column.narrowest + ((column.natural - column.narrowest) * (w - narrowest)) / (natural - narrowest)
  })
  const pad = Math.round(size * padding)
  const measured = rows.map(row => {
    const cells = cols.map((width, i) =>
      m.text([{ runs: runsOfCell(row, i) }], Math.max(10, width - (asides[i] ?? 0)), spaced(size, 1.38)),
    )
    return { ...row, h: tallest(cells) + 2 * pad }
  })
  const sized: SizedTable = {
    t: 'table',
    w,
    h: sum(measured.map(row => row.h)),
    cols,
    rows: measured,
    size,
    pad,
    side: (between * size + free) / 2,
  }
  return { sized, tight: narrowest > w + 0.5, oneLine: natural <= w }
}

/** How wide a column would like to be, and how narrow it can get before a word has to be broken. */
function widthsOf(rows: Row[], column: number, size: number, aside: number, m: TextMeasurer) {
  const cells = rows.map(row => runsOfCell(row, column))
  const pieces = cells.flatMap(runs => piecesOf(runsText(runs)).map(text => [{ ...runs[0], text }]))
  const widest = (lines: TextPara['runs'][]) =>
    m.width(
      lines.map(runs => ({ runs })),
      { size },
    ) /
      reserve +
    aside
  const natural = limited(widest(cells), 48, 360)
  return { natural, narrowest: limited(widest(pieces), 24, natural) }
}

/** Between which its line may break: a date or an amount is whole. */
const piecesOf = (text: string) => (text.length <= 12 && /\p{Nd}/u.test(text) ? [text] : wordsOfText(text))

function runsOfCell({ cells, header, hi }: Row, column: number): TextPara['runs'] {
  const cell = cells[column] ?? ''
  return stressRuns(cell, undefined, { bold: header || hi || cell.includes('**') })
}
