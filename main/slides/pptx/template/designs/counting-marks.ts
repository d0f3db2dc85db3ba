import type { Size } from '../../../../../shared/slides/elements'
import type { Leaf } from './leaves'
import { spanOfPoints, strokesIn } from './outline-strokes'

/**
 * Marks that count the parts of their slide, as I, II and III do: one stroke, and then one more of the same for each. They
 * are right for all words. `drawings`: the leaves of each.
 */
export function countingMarks<Drawing>(drawings: Drawing[], leavesOf: (drawing: Drawing) => Leaf[]): Drawing[] {
  const marks = drawings
    .map(drawing => ({ drawing, strokes: leavesOf(drawing).flatMap(strokesOf) }))
    .toSorted((one, other) => one.strokes.length - other.strokes.length)
  const rows = marks.flatMap(({ strokes: [stroke, ...more] }) => {
    const row = stroke && more.length === 0 ? marks.filter(({ strokes }) => areLike(stroke, strokes)) : []
    return row.length > 1 && row.every(({ strokes }, i) => strokes.length === i + 1) ? [row] : []
  })
  return rows.flat().map(({ drawing }) => drawing)
}

/** Many people draw the fifth one across four. */
const areLike = (stroke: Size, all: Size[]) =>
  all.filter(other => !isLike(stroke, other)).length <= Math.floor(all.length / 5)

const isLike = (one: Size, other: Size) => Math.hypot(one.w - other.w, one.h - other.h) < 0.05 * Math.max(one.w, one.h)

/** One shape may hold several. */
function strokesOf({ outline, box }: Leaf): Size[] {
  if (!outline) return [box]
  const strokes = strokesIn(outline).map(({ corners }) => corners)
  const all = spanOfPoints(strokes.flat())
  return strokes.map(spanOfPoints).map(({ w, h }) => ({ w: (w / all.w) * box.w, h: (h / all.h) * box.h }))
}
