import type { TableSpec } from '../../../../shared/slides/deck'
import type { Size, TableElement, TableRow } from '../../../../shared/slides/elements'
import { columnLooks, comparesColumns } from '../../../../shared/slides/table-columns'
import type { LayoutContext } from '../context'
import { gapAfterFigures, isLikeLast, shareWidth } from './column-widths'
import { type Fitted, shrinkToFloor, smallestSize } from './fit'
import { limited, sum, tallest } from './geometry'
import type { TextMeasurer } from './measurer'
import { type Row, runsOfCell } from './table-cells'
import { withSums } from './table-sums'
import { spaced } from './text'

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

/** A table taller than its room is the caller's to warn of. */
export function fitTable(table: TableSpec, room: Size, sizes: TableSizes, m: TextMeasurer): SizedTable {
  const rows = rowsOf(table)
  const { size, pad } = largestIn(room, rows, sizes, m)
  return sizeTable(rows, size, room.w, pad / size, m, true).sized
}

function largestIn(
  room: Size,
  rows: Row[],
  { start, large = start, flat, least }: TableSizes,
  m: TextMeasurer,
): SizedTable {
  // Closer rows are better than small words.
  const measureIn = (h: number, pads: number[]) => (size: number) => {
    const tried = pads.map(pad => sizeTable(rows, size, room.w, pad, m))
    return tried.find(({ sized }) => sized.h <= h) ?? sizeTable(rows, size, room.w, pads.at(-1) ?? 0, m)
  }
  const measure = measureIn(room.h, airyRows)
  const downTo = (to: number) => ({ from: start, to, step: 0.5 })
  const [tidy, isTidy] = shrinkToFloor(
    { ...downTo(flat), from: large },
    measure,
    ({ oneLine, sized }) => oneLine && sized.h <= room.h,
  )
  if (isTidy) return tidy.sized
  const fits = ({ tight, sized }: typeof tidy) => !tight && sized.h <= room.h
  // A head of a few words looks forlorn on three lines.
  const [neat, isNeat] = shrinkToFloor(
    downTo(Math.min(start, Math.max(readable, 0.8 * start))),
    measure,
    tried => fits(tried) && !tried.isStacked,
  )
  if (isNeat) return neat.sized
  const [airy, isAll] = shrinkToFloor(downTo(least), measure, fits)
  if (isAll && airy.sized.size >= readable) return airy.sized
  const sizes = { ...downTo(isAll ? least : Math.max(least, readable)), from: Math.min(start, readable) }
  const [dense, isClose] = shrinkToFloor(sizes, measureIn(room.h, [...airyRows, 0.25, 0.2]), fits)
  return isClose && (!isAll || dense.sized.size > airy.sized.size) ? dense.sized : airy.sized
}

/** What is free above and below the words of a row, as shares of their size. */
const airyRows = [0.48, 0.42, 0.36, 0.3]

/** The least size of words that everybody in a room can read. */
export const readable = 12

/** In letters as large as the model asks for, if these have room at all: rows stand closer rather than getting smaller. */
export function tableInSize(
  table: TableSpec,
  size: number,
  room: Size,
  { m, warn }: Pick<LayoutContext, 'm' | 'warn'>,
): SizedTable {
  const rows = rowsOf(table)
  const measure = (size: number) => {
    const tried = [0.48, 0.4, 0.3, 0.2].map(pad => sizeTable(rows, size, room.w, pad, m))
    return tried.find(({ tight, sized }) => !tight && sized.h <= room.h)
  }
  const [found] = shrinkToFloor({ from: size, to: 8, step: 0.5 }, measure, tried => !!tried)
  const sized = found?.sized ?? sizeTable(rows, 8, room.w, 0.2, m).sized
  if (sized.size < size - 1)
    warn(
      `there is no room for the table in letters of ${size} pt, so they have ${sized.size} pt — fewer rows or words?`,
    )
  return sized
}

/** Sets a table. One that is too tall even at its least size counts as too much, and is set as small as it takes. */
export function squeezeTable(
  table: TableSpec,
  room: Size,
  sizes: TableSizes,
  context: LayoutContext,
): Fitted<SizedTable> {
  const { m } = context
  if (table.size) return [tableInSize(table, table.size, room, context), true]
  const sized = fitTable(table, room, sizes, m)
  if (shareWidth(rowsOf(table), sized.size, room.w, m).narrowest > room.w + 0.5) context.warn(tooManyColumns)
  if (sized.h <= room.h) return [sized, true]
  const squeezed = fitTable(table, room, { start: readable, flat: readable, least: smallestSize - 1 }, m)
  return [squeezed, squeezed.h <= room.h && squeezed.size >= readable - 0.5]
}

const tooManyColumns =
  'its table has more columns than its width has room for, so that words are broken in them — use shorter words, or fewer columns'

/** Rows take up to half as much again, until the table has the height. */
export function withHigherRows(table: SizedTable, most: number): SizedTable {
  const factor = limited(most / table.h, 1, 1.5)
  return { ...table, h: table.h * factor, rows: table.rows.map(row => ({ ...row, h: row.h * factor })) }
}

/** As a company's people make them: figures end near the end of their column, but not close to the next one's words. */
export function withFiguresAtEnds(table: SizedTable): SizedTable {
  const spare = table.spare?.map((free, i, all) => (i < all.length - 1 ? Math.min(free, 40) : 0))
  return withFiguresBetween(table) ?? withEvenEnds({ ...table, spare }, table.spare?.at(-1))
}

/** The last figures end where the table does, and those before them as far from each other. `most`: what their column can give. */
function withEvenEnds(table: SizedTable, most = 0): SizedTable {
  const { cols, spare = [] } = table
  const looks = columnLooks(table)
  const last = cols.length - 1
  const first = cols.findLastIndex((_, i) => !isLikeLast(looks, i))
  if (first === last || looks[last]?.align !== 'r') return table
  const free = Math.min(...spare.slice(first, last))
  const less = Math.min(free / 2, most)
  return {
    ...table,
    cols: cols.map((width, i) => width + (i === first ? less : i === last ? -less : 0)),
    spare: spare.map((own, i) => (i >= first && i < last ? free : own)),
  }
}

/** Figures between two columns of words stand about as near to the first, which they belong to, as the last is wide. */
function withFiguresBetween(table: SizedTable): SizedTable | undefined {
  const { cols, spare = [] } = table
  const looks = columnLooks(table)
  if (looks.map(({ align }) => align).join('') !== 'lrl') return undefined
  const free = sum(spare)
  const least = Math.min(free, gapAfterFigures * table.size)
  const middle = Math.max(0.3 * free, least)
  const more = [0.36 * (free - middle), middle, 0.64 * (free - middle)]
  return {
    ...table,
    cols: cols.map((width, i) => width - (spare[i] ?? 0) + (more[i] ?? 0)),
    spare: [0, Math.max(0.15 * free, least), 0],
  }
}

/** The size to start from: the fewer rows, the larger. */
export function sizeByRows({ rows }: TableSpec, [few, some, many] = [16, 15, 14]): number {
  return rows.length <= 4 ? few : rows.length <= 7 ? some : many
}

function rowsOf({ header = [], rows, highlight }: TableSpec): Row[] {
  const length = Math.max(1, header.length, ...rows.map(row => row.length))
  const filled = (cells: string[]) => Array.from({ length }, (_, i) => cells[i] ?? '')
  const body = rows.map((row, i) => ({ cells: filled(row), ...(i === highlight && { hi: true }) }))
  return header.length > 0 ? [{ cells: filled(header), header: true }, ...withSums(body)] : body
}

function sizeTable(rows: Row[], size: number, w: number, padding: number, m: TextMeasurer, isWhole = false) {
  const { cols, spare, natural, narrowest } = shareWidth(rows, size, w, m, isWhole)
  const pad = Math.round(size * padding)
  const usual = spaced(size, 1.38)
  const measured = rows.map(row => {
    const cells = cols.map((width, i) => {
      return m.text([{ runs: runsOfCell(row, i) }], Math.max(10, width - 20), usual)
    })
    return { ...row, h: tallest(cells) + 2 * pad }
  })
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
  // The names of things that are compared may take a second one.
  const compared = comparesColumns({ cols, rows })
  const isLine = ({ header, h }: TableRow) => h - 2 * pad < (header && compared ? 3.2 : 2.4) * size
  const oneLine = natural <= w && measured.every(isLine)
  const isStacked = measured.some(({ header, h }) => header && h - 2 * pad > 3.5 * size)
  return { sized, isStacked, tight: narrowest > w + 0.5, oneLine }
}
