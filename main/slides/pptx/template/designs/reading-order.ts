import type { Box } from '../../../../../shared/slides/elements'

/**
 * Columns from left to right, each from top to bottom: a heading goes with what stands under it. What is as wide as
 * several columns comes before or after them.
 */
export function inReadingOrder<Place extends { box: Box }>(places: Place[]): Place[] {
  if (places.length < 2) return places
  const columns = apart(places, ({ x, w }) => [x, x + w])
  if (columns.length > 1) return columns.flatMap(inReadingOrder)
  const rows = apart(places, ({ y, h }) => [y, y + h])
  if (rows.length < 2) return places.toSorted((one, other) => one.box.y - other.box.y || one.box.x - other.box.x)
  const [from, to] = columnsAmong(rows) ?? [0, 1]
  return [rows.slice(0, from), rows.slice(from, to), rows.slice(to)].flatMap(part => inReadingOrder(part.flat()))
}

/** The most rows below each other that have columns in common: headings with what stands under them. */
function columnsAmong<Place extends { box: Box }>(rows: Place[][]): [from: number, to: number] | undefined {
  for (let count = rows.length - 1; count > 1; count--) {
    for (let from = 0; from + count <= rows.length; from++) {
      const block = rows.slice(from, from + count)
      if (block.every(row => row.length > 1) && apart(block.flat(), ({ x, w }) => [x, x + w]).length > 1)
        return [from, from + count]
    }
  }
}

/** Groups between which there is a gap from one edge to the other. */
function apart<Place extends { box: Box }>(places: Place[], span: (box: Box) => [from: number, to: number]): Place[][] {
  const groups: Place[][] = []
  let end = Number.NEGATIVE_INFINITY
  for (const place of places.toSorted((one, other) => span(one.box)[0] - span(other.box)[0])) {
    const [from, to] = span(place.box)
    // Boxes may touch, and overlap by a hair.
    if (from < end - 40_000) groups.at(-1)?.push(place)
    else groups.push([place])
    end = Math.max(end, to)
  }
  return groups
}
