import type { Box } from '../../../../../shared/slides/elements'

interface Place {
  box: Box
  /** Of its letters. */
  size?: number
}

type Span = (box: Box) => [from: number, to: number]
const fromLeft: Span = ({ x, w }) => [x, x + w]
const fromRight: Span = ({ x, w }) => [-x - w, -x]
const down: Span = ({ y, h }) => [y, y + h]

/**
 * What lies close together is read together: a heading with what stands under it, a number with the words beside it.
 * What is as wide as several columns comes before or after them. Boxes in several rows are counted row by row. In Arabic,
 * Hebrew and their like the first column is the right one.
 */
export function inReadingOrder<One extends Place>(places: One[], isLeftwards = false): One[] {
  if (places.length < 2) return places
  const across = isLeftwards ? fromRight : fromLeft
  const [columns, rows] = [apart(places, across), apart(places, down)]
  if (columns.length + rows.length === 2)
    return places.toSorted((one, other) => one.box.y - other.box.y || across(one.box)[0] - across(other.box)[0])
  const [beside, below] = [widestGap(columns, across), widestGap(rows, down)]
  const block = columns.length === 1 && columnsAmong(rows)
  const parts = block
    ? [rows.slice(0, block[0]), rows.slice(...block), rows.slice(block[1])]
    : beside.gap >= below.gap && !isGrid(places, columns, { beside, below })
      ? [columns.slice(0, beside.at), columns.slice(beside.at)]
      : [rows.slice(0, below.at), rows.slice(below.at)]
  return parts.flatMap(part => inReadingOrder(part.flat(), isLeftwards))
}

/**
 * The same boxes in each row. Columns that are alike, too, and much further apart than the rows are read one after the
 * other, as of a long list.
 */
function isGrid(places: Place[], columns: Place[][], { beside, below }: Record<'beside' | 'below', Gap>): boolean {
  const rows = apart(places, down, below.gap / 2)
  if (rows.length < 2 || !areAlike(rows, ['x', 'w', 'h'])) return false
  const halves = [columns.slice(0, beside.at), columns.slice(beside.at)].map(half => half.flat())
  const isBroad = columns.length > 2 && rows.length < 4
  const areLists = !isBroad && [columns, halves].some(parts => areAlike(parts, ['y', 'w', 'h']))
  return !areLists || beside.gap < 2 * below.gap + 1e4
}

/** Each has the same places, as far as these sides go. */
function areAlike([first = [], ...others]: Place[][], sides: (keyof Box)[]): boolean {
  const isAlike = (one: Place, other: Place) =>
    one.size === other.size && sides.every(side => Math.abs(one.box[side] - other.box[side]) < overlap)
  return others.every(
    group => group.length === first.length && group.every(place => first.some(other => isAlike(place, other))),
  )
}

/** The most rows below each other that have columns in common: headings with what stands under them. */
function columnsAmong(rows: Place[][]): [from: number, to: number] | undefined {
  for (let count = rows.length - 1; count > 1; count--) {
    for (let from = 0; from + count <= rows.length; from++) {
      const block = rows.slice(from, from + count)
      if (block.every(row => row.length > 1) && apart(block.flat(), fromLeft).length > 1) return [from, from + count]
    }
  }
}

/** Groups between which there is a gap from one edge to the other. Boxes may touch, and overlap a little. */
function apart<One extends Place>(places: One[], span: Span, least = -overlap): One[][] {
  const groups: One[][] = []
  let end = Number.NEGATIVE_INFINITY
  for (const place of places.toSorted((one, other) => span(one.box)[0] - span(other.box)[0])) {
    const [from, to] = span(place.box)
    if (from < end + least) groups.at(-1)?.push(place)
    else groups.push([place])
    end = Math.max(end, to)
  }
  return groups
}

/** In EMU. */
const overlap = 90_000

/** `at`: the group that follows it. */
interface Gap {
  gap: number
  at: number
}

function widestGap(groups: Place[][], span: Span): Gap {
  return groups.slice(1).reduce(
    (widest, group, i) => {
      const ends = (groups[i] ?? []).map(({ box }) => span(box)[1])
      const gap = Math.min(...group.map(({ box }) => span(box)[0])) - Math.max(...ends)
      return gap > widest.gap + 1 ? { gap, at: i + 1 } : widest
    },
    { gap: Number.NEGATIVE_INFINITY, at: 0 },
  )
}
