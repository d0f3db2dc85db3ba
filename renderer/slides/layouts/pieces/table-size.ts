import type { TableSpec } from '../../../../shared/slides/deck'
import type { Size, TableElement, TableRow, TextPara } from '../../../../shared/slides/elements'
import { runsText, stressRuns } from '../../../../shared/slides/paragraphs'
import { type Fitted, shrinkToFloor, smallestSize } from './fit'
import { limited, sum, tallest } from './geometry'
import type { TextMeasurer } from './measurer'
import { spaced, wordsOfText } from './text'

/** The grid is worked out here and not by the browser, so that the preview and PowerPoint draw the same one. */
export type SizedTable = Omit<TableElement, 'x' | 'y'>

export interface TableSizes {
  start: number
  /** Tried before `start`, as long as every cell stays on one line. */
  large?: number
  /** Down to this size it is worth shrinking only to keep every cell on one line. */
  flat: number
  least: number
}

type Row = Omit<TableRow, 'h'>

/** A table taller than its room is the caller's to warn of. */
export function fitTable(
  table: TableSpec,
  room: Size,
  { start, large = start, flat, least }: TableSizes,
  m: TextMeasurer,
): SizedTable {
  const rows = rowsOf(table)
  const measure = (size: number, pad = 0.48) => sizeTable(rows, size, room.w, pad, m)
  const downTo = (to: number) => ({ from: start, to, step: 0.5 })
  const [tidy, isTidy] = shrinkToFloor(
    { ...downTo(flat), from: large },
    measure,
    ({ oneLine, sized }) => oneLine && sized.h <= room.h,
  )
  if (isTidy) return tidy.sized
  const fits = ({ tight, sized }: typeof tidy) => !tight && sized.h <= room.h
  const [airy, isAll] = shrinkToFloor(downTo(least), measure, fits)
  if (isAll && airy.sized.size >= readable) return airy.sized
  // Closer rows are better than small words.
  const sizes = { ...downTo(isAll ? least : Math.max(least, readable)), from: Math.min(start, readable) }
  const [dense, isClose] = shrinkToFloor(sizes, size => measure(size, 0.2), fits)
  if (!isClose || (isAll && dense.sized.size <= airy.sized.size)) return airy.sized
  const roomier = [0.45, 0.4, 0.35, 0.3, 0.25].map(pad => measure(dense.sized.size, pad)).find(fits)
  return (roomier ?? dense).sized
}

/** The least size of words that everybody in a room can read. */
export const readable = 12

/** Sets a table. One that is too tall even at its least size counts as too much, and is set as small as it takes. */
export function squeezeTable(table: TableSpec, room: Size, sizes: TableSizes, m: TextMeasurer): Fitted<SizedTable> {
  const sized = fitTable(table, room, sizes, m)
  if (sized.h <= room.h) return [sized, true]
  const squeezed = fitTable(table, room, { start: readable, flat: readable, least: smallestSize - 1 }, m)
  return [squeezed, squeezed.h <= room.h && squeezed.size >= readable - 0.5]
}

/** Rows take up to half as much again, until the table has the height. */
export function withHigherRows(table: SizedTable, most: number): SizedTable {
  const factor = limited(most / table.h, 1, 1.5)
  return { ...table, h: table.h * factor, rows: table.rows.map(row => ({ ...row, h: row.h * factor })) }
}

/** As a company's people make them: figures end near the end of their column, but not close to the next one's words. */
export function withFiguresAtEnds(table: SizedTable): SizedTable {
  return { ...table, spare: table.spare?.map((free, i, all) => (i < all.length - 1 ? Math.min(free, 40) : 0)) }
}

/** The size to start from: the fewer rows, the larger. */
export function sizeByRows({ rows }: TableSpec, [few, some, many] = [16, 15, 14]): number {
  return rows.length <= 4 ? few : rows.length <= 7 ? some : many
}

function rowsOf({ header = [], rows, highlight }: TableSpec): Row[] {
  const length = Math.max(1, header.length, ...rows.map(row => row.length))
  const filled = (cells: string[]) => Array.from({ length }, (_, i) => cells[i] ?? '')
  const body = rows.map((row, i) => ({ cells: filled(row), ...(i === highlight && { hi: true }) }))
  return header.length > 0 ? [{ cells: filled(header), header: true }, ...body] : body
}

function sizeTable(rows: Row[], size: number, w: number, padding: number, m: TextMeasurer) {
  const columns = (rows[0]?.cells ?? []).map((_, column) => widthsOf(rows, column, size, m))
  const natural = sum(columns.map(column => column.natural))
  const narrowest = sum(columns.map(column => column.narrowest))
  const cols = columns.map(column => {
    if (natural <= w) return column.natural + (w - natural) / columns.length
    if (narrowest > w) return (column.narrowest * w) / narrowest
    return column.narrowest + ((column.natural - column.narrowest) * (w - narrowest)) / (natural - narrowest)
  })
  const pad = Math.round(size * padding)
  const measured = rows.map(row => {
    const style = { ...spaced(size, 1.38), bold: row.header || row.hi }
    const cells = cols.map((width, i) =>
      m.text([{ runs: stressRuns(row.cells[i] ?? '') }], Math.max(10, width - 20), style),
    )
    return { ...row, h: tallest(cells) + 2 * pad }
  })
  const spare = cols.map((width, i) => Math.max(0, width - (columns[i]?.natural ?? width)))
  const sized: SizedTable = {
    t: 'table',
    w,
    h: sum(measured.map(row => row.h)),
    cols,
    spare,
    rows: measured,
    size,
    pad,
  }
  return { sized, tight: narrowest > w + 0.5, oneLine: natural <= w }
}

/** How wide a column would like to be, and how narrow it can get before a word has to be broken. */
function widthsOf(rows: Row[], column: number, size: number, m: TextMeasurer) {
  const cells = rows.map(({ cells, header, hi }) => {
    const cell = cells[column] ?? ''
    return stressRuns(cell, undefined, { bold: header || hi || cell.includes('**') })
  })
  const pieces = cells.flatMap(runs => {
    const look = { bold: runs[0]?.bold, mono: runs.some(run => run.mono) }
    return wordsOfText(runsText(runs)).map(text => [{ ...look, text }])
  })
  const widest = (lines: TextPara['runs'][]) =>
    m.width(
      lines.map(runs => ({ runs })),
      { size },
    ) + 22
  const natural = limited(widest(cells), 48, 360)
  return { natural, narrowest: limited(widest(pieces), 24, natural) }
}
