import type { Box } from '../../../../../shared/slides/elements'

type Span = (box: Box) => [from: number, to: number]
const fromLeft: Span = ({ x, w }) => [x, x + w]
const fromRight: Span = ({ x, w }) => [-x - w, -x]
const down: Span = ({ y, h }) => [y, y + h]

/**
 * What lies close together is read together: a heading with what stands under it, a number with the words beside it.
 * What is as wide as several columns comes before or after them. In Arabic, Hebrew and their like the first column is the
 * right one.
 */
export function inReadingOrder<Place extends { box: Box }>(places: Place[], isLeftwards = false): Place[] {
  if (places.length < 2) return places
  const across = isLeftwards ? fromRight : fromLeft
  const [columns, rows] = [apart(places, across), apart(places, down)]
  if (columns.length + rows.length === 2)
    return places.toSorted((one, other) => one.box.y - other.box.y || across(one.box)[0] - across(other.box)[0])
  const [beside, below] = [widestGap(columns, across), widestGap(rows, down)]
  const block = columns.length === 1 && columnsAmong(rows)
  const parts = block
    ? [rows.slice(0, block[0]), rows.slice(...block), rows.slice(block[1])]
    : beside.gap >= below.gap
      ? [columns.slice(0, beside.at), columns.slice(beside.at)]
      : [rows.slice(0, below.at), rows.slice(below.at)]
  return parts.flatMap(part => inReadingOrder(part.flat(), isLeftwards))
}

/** The most rows below each other that have columns in common: headings with what stands under them. */
function columnsAmong<Place extends { box: Box }>(rows: Place[][]): [from: number, to: number] | undefined {
  for (let count = rows.length - 1; count > 1; count--) {
    for (let from = 0; from + count <= rows.length; from++) {
      const block = rows.slice(from, from + count)
      if (block.every(row => row.length > 1) && apart(block.flat(), fromLeft).length > 1) return [from, from + count]
    }
  }
}

/** Groups between which there is a gap from one edge to the other. */
function apart<Place extends { box: Box }>(places: Place[], span: Span): Place[][] {
  const groups: Place[][] = []
  let end = Number.NEGATIVE_INFINITY
  for (const place of places.toSorted((one, other) => span(one.box)[0] - span(other.box)[0])) {
    const [from, to] = span(place.box)
    // Boxes may touch, and overlap a little.
    if (from < end - overlap) groups.at(-1)?.push(place)
    else groups.push([place])
    end = Math.max(end, to)
  }
  return groups
}

/** In EMU. */
const overlap = 90_000

/** `at`: the group that follows it. */
function widestGap<Place extends { box: Box }>(groups: Place[][], span: Span): { gap: number; at: number } {
  return groups.slice(1).reduce(
    (widest, group, i) => {
      const ends = (groups[i] ?? []).map(({ box }) => span(box)[1])
      const gap = Math.min(...group.map(({ box }) => span(box)[0])) - Math.max(...ends)
      return gap > widest.gap + 1 ? { gap, at: i + 1 } : widest
    },
    { gap: Number.NEGATIVE_INFINITY, at: 0 },
  )
}
