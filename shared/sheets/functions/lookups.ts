/*
 * Finds where a value stands in a row or column, and cuts, moves, turns or measures ranges. The
 * searching functions translate their own arguments into a `Search` for `positionOf`, which
 * answers with a place from 0 or -1; `found` makes #N/A of the latter. `partOf` then cuts out the
 * cell, row or column. What it cuts from a range of the sheet keeps its `area`, so that functions
 * such as ROW and OFFSET still know where it lies.
 */
import type { Evaluation } from '../evaluate'
import type { Node } from '../formula'
import { parseFormula } from '../formula'
import {
  compare,
  type Grid,
  gridOf,
  noPlace,
  notFound,
  noValue,
  numberOf,
  type Scalar,
  Unknown,
  type Value,
} from '../values'
import { wildcards } from './texts'

type Call = (evaluation: Evaluation, inner: Node[]) => Value

interface Search {
  /** 0: the same; -1: or the next smaller; 1: or the next larger. */
  near: number
  /** Whether * and ? stand for anything. */
  wild?: boolean
  fromEnd?: boolean
  /** The list is in order, and the last of equal ones counts. */
  sorted?: boolean
}

/** Where a value stands in a row or column, from 0; -1 if it isn't there. */
function positionOf(wanted: Scalar, list: Grid, { near, wild, fromEnd, sorted }: Search): number {
  // An empty wanted value is looked for as 0; empty cells themselves are passed over below.
  if (wanted === null) return positionOf(0, list, { near })
  const across = list.height === 1
  const length = across ? list.usedWidth : list.usedHeight
  const at = (i: number) => (across ? list.at(i, 0) : list.at(0, i))
  const pattern = wild && typeof wanted === 'string' ? wildcards(wanted) : undefined
  let best = -1
  for (let step = 0; step < length; step++) {
    const i = fromEnd ? length - 1 - step : step
    const cell = at(i)
    // Only the same type is compared. This also passes over errors, which `LOOKUP(1,0/(…),…)`
    // needs: of 0, #DIV/0!, 0 just the zeros are looked at.
    if (typeof cell !== typeof wanted || cell === null) continue
    const order = pattern
      ? pattern.isMet(String(cell))
        ? 0
        : 1
      : near === 0
        ? Number(!isSame(cell, wanted))
        : compareSafely(cell, wanted)
    // `order` is below 0 where the cell is smaller than the wanted value, so its sign can be held
    // against `near`. In a sorted list the search goes on past equal ones to the last, and ends at
    // the first cell on the wrong side: for 45300 in 45292, 45323 it stops at the second and keeps
    // the first.
    if (order === 0) {
      if (!sorted) return i
      best = i
    } else if (near !== 0 && Math.sign(order) === near) {
      // Unsorted, a cell replaces the best only if it lies closer: for 5 in 1, 4, 3 with `near`
      // -1, 4 replaces 1, and 3 doesn't replace 4.
      if (best < 0 || sorted || Math.sign(compareSafely(cell, at(best))) === -near) best = i
    } else if (sorted && near !== 0) break
  }
  return best
}

/** Quick, as whole columns are searched. */
function isSame(cell: Scalar, wanted: Scalar): boolean {
  if (typeof cell !== 'string' || typeof wanted !== 'string')
    return cell === wanted || compareSafely(cell, wanted) === 0
  // Comparing lengths first spares most cells the change to lower case.
  return cell.length === wanted.length && cell.toLowerCase() === wanted.toLowerCase()
}

/**
 * NaN is neither equal, smaller nor larger, so an error or empty cell never counts as a match.
 */
const compareSafely = (a: Scalar, b: Scalar) =>
  typeof a === 'object' || typeof b === 'object' ? Number.NaN : compare(a, b)

function found(position: number): number {
  if (position < 0) throw notFound
  return position
}

/** A row, a column or a single cell; 0 takes all. */
function partOf(grid: Grid, row: number, column: number): Value {
  if (row < 0 || column < 0 || row > grid.height || column > grid.width) throw noPlace
  // Rows and columns count from 1 here. Only with both given is the answer a bare value; callers
  // that cast to `Grid` pass 0 for one of them.
  if (row && column) return grid.at(column - 1, row - 1)
  const [left, top] = [Math.max(0, column - 1), Math.max(0, row - 1)]
  const size = { width: column ? 1 : grid.width, height: row ? 1 : grid.height }
  const used = {
    usedWidth: column ? Math.min(1, grid.usedWidth) : grid.usedWidth,
    usedHeight: row ? Math.min(1, grid.usedHeight) : grid.usedHeight,
  }
  // The corner moves along with the cut, and the far edges follow from the new size below.
  const area = grid.area && { ...grid.area, left: grid.area.left + left, top: grid.area.top + top }
  return {
    ...{ ...size, ...used, at: (x, y) => grid.at(left + x, top + y) },
    ...(area && { area: { ...area, right: area.left + size.width - 1, bottom: area.top + size.height - 1 } }),
  }
}

/**
 * `down` is for VLOOKUP: keys in the first column, answer from column `index`. Otherwise the two
 * directions change places.
 */
function inTable(evaluation: Evaluation, [wanted, table, index, near]: Node[], down: boolean): Scalar {
  const grid = evaluation.grid(table)
  const line = Math.trunc(evaluation.number(index))
  // Below 1 is #VALUE!, past the table's edge #REF!.
  if (line < 1) throw noValue
  if (line > (down ? grid.width : grid.height)) throw noPlace
  // Left out, the fourth argument means the nearest smaller key, which expects the keys in order.
  const isNear = near ? evaluation.truth(near) : true
  const keys = partOf(grid, down ? 0 : 1, down ? 1 : 0) as Grid
  const position = found(
    positionOf(evaluation.scalar(wanted), keys, isNear ? { near: -1, sorted: true } : { near: 0, wild: true }),
  )
  return down ? grid.at(line - 1, position) : grid.at(position, line - 1)
}

/**
 * The full size, not just the used part: `ROWS(B:B)` is 1,048,576.
 */
const size =
  (side: 'width' | 'height'): Call =>
  (evaluation, [node]) =>
    evaluation.grid(node)[side]
/**
 * Without an argument, the formula's own place. Places are kept from 0, hence the + 1.
 */
const place =
  (side: 'row' | 'column', edge: 'top' | 'left'): Call =>
  (evaluation, [node]) =>
    (node ? (evaluation.grid(node).area?.[edge] ?? 0) : evaluation.here[side]) + 1

export const lookupFunctions: Record<string, Call> = {
  VLOOKUP: (evaluation, inner) => inTable(evaluation, inner, true),
  HLOOKUP: (evaluation, inner) => inTable(evaluation, inner, false),
  LOOKUP: (evaluation, [wanted, keys, results]) => {
    // `widely` has a calculation such as 0/(A2:A6="Anna") worked out for each cell, not just for
    // the one in the formula's row.
    const grid = evaluation.widely.grid(keys)
    const across = grid.width > grid.height
    const list = grid.width === 1 || grid.height === 1 ? grid : (partOf(grid, across ? 1 : 0, across ? 0 : 1) as Grid)
    // Without an exact place, the last that isn't larger: that is what LOOKUP(1,0/(…),…) lives by.
    const position = found(positionOf(evaluation.scalar(wanted), list, { near: -1, sorted: true }))
    const from = results ? evaluation.grid(results) : grid
    if (from.height === 1) return from.at(position, 0)
    // Without a range of results, the answer comes from the far edge of the table itself: its last
    // column, or its last row if it is wider than tall.
    return results || !across ? from.at(from.width - 1, position) : from.at(position, from.height - 1)
  },
  MATCH: (evaluation, [wanted, list, kind]) => {
    // MATCH counts the other way round from `near`: its 1, also the default, means the next
    // smaller and becomes -1. For 0 this gives -0, which still equals 0.
    const near = kind ? -Math.sign(evaluation.number(kind)) : -1
    return (
      found(
        positionOf(evaluation.scalar(wanted), evaluation.grid(list), { near, wild: near === 0, sorted: near !== 0 }),
      ) + 1
    )
  },
  XMATCH: (evaluation, [wanted, list, near, way]) =>
    found(positionOf(evaluation.scalar(wanted), evaluation.widely.grid(list), searchOf(evaluation, near, way))) + 1,
  XLOOKUP: (evaluation, [wanted, keys, results, none, near, way]) => {
    const list = evaluation.widely.grid(keys)
    const position = positionOf(evaluation.scalar(wanted), list, searchOf(evaluation, near, way))
    // The fallback is worked out only when nothing was found. One left empty between commas is a
    // null value and counts as not given, so #N/A follows.
    if (position < 0 && none && !(none.kind === 'value' && none.value === null)) return evaluation.scalar(none)
    const grid = evaluation.grid(results)
    // Keys in a row pick a column of the results, keys in a column pick a row. That is a whole row
    // if the results have several columns.
    return list.height === 1
      ? partOf(grid, 0, found(position) + 1)
      : partOf(grid, found(position) + 1, grid.width === 1 ? 1 : 0)
  },
  INDEX: (evaluation, [node, row, column]) => {
    const grid = evaluation.grid(node)
    const [first, second] = [Math.trunc(evaluation.number(row)), Math.trunc(evaluation.number(column))]
    // In a single row, the one number given counts columns: `INDEX(A1:G1,3)` is C1.
    if (!column && grid.height === 1) return partOf(grid, 1, first)
    return partOf(grid, first, column ? second : grid.width === 1 ? 1 : 0)
  },
  OFFSET: (evaluation, [node, rows, columns, height, width]) => {
    const { area } = evaluation.grid(node)
    if (!area) throw noValue
    // An argument left empty between commas counts as not given, so height and width keep the size
    // of the range.
    const whole = (part: Node | undefined, otherwise = 0) => {
      const isGiven = part && !(part.kind === 'value' && part.value === null)
      return isGiven ? Math.trunc(evaluation.number(part)) : otherwise
    }
    // `OFFSET(B2,1,0,3)` starts at row index 2 and ends at 2 + 3 - 1 = 4, which is B3:B5.
    const [left, top] = [area.left + whole(columns), area.top + whole(rows)]
    const right = left + whole(width, area.right - area.left + 1) - 1
    const bottom = top + whole(height, area.bottom - area.top + 1) - 1
    // This covers the top and left edges and sizes below 1; past the last row or column, `part`
    // throws `Unknown`.
    if (left < 0 || top < 0 || right < left || bottom < top) throw noPlace
    return evaluation.part({ ...area, left, top, right, bottom })
  },
  INDIRECT: (evaluation, [text]) => {
    // The text is read by the same parser as a formula, and anything but a plain range gives
    // #REF!.
    const node = parseFormula(evaluation.text(text))
    if (node?.kind !== 'area') throw noPlace
    return evaluation.part(node.area)
  },
  TRANSPOSE: (evaluation, [node]) => {
    const grid = evaluation.grid(node)
    // The turned cells are all read and copied at once, hence a limit; the other functions here
    // pass on a view.
    if (grid.usedHeight * grid.usedWidth > 100_000) throw new Unknown()
    return gridOf(
      Array.from({ length: grid.usedWidth }, (_, x) =>
        Array.from({ length: grid.usedHeight }, (_, y) => grid.at(x, y)),
      ),
    )
  },
  ROW: place('row', 'top'),
  COLUMN: place('column', 'left'),
  ROWS: size('height'),
  COLUMNS: size('width'),
}

function searchOf(evaluation: Evaluation, near: Node | undefined, way: Node | undefined): Search {
  const kind = numberOf(evaluation.scalar(near))
  // 2 asks for an exact match with wildcards, so it becomes `near` 0 with `wild`. A `way` of -1
  // starts at the end: for "Anna" in A2:A6 that finds the fifth, not the first.
  return { near: kind === 2 ? 0 : kind, wild: kind === 2, fromEnd: evaluation.number(way, 1) === -1 }
}
