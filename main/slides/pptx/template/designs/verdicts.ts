import type { Leaf } from './leaves'
import { type Point, spanOfPoints, strokesIn } from './outline-strokes'

type Line = readonly [from: Point, to: Point]

/** A tick or a cross: what these say of the two sides of a comparison suits every other one. */
export function isVerdict({ preset, outline = '' }: Pick<Leaf, 'preset' | 'outline'>): boolean {
  if (preset === 'mathMultiply') return true
  const points = pointsAlong(outline)
  const [left] = points.toSorted(([x], [other]) => x - other)
  const [low] = points.toSorted(([, y], [, other]) => other - y)
  if (!left || !low) return false
  const isTick = left[1] > 0.3 && left[1] < 0.85 && low[0] > 0.15 && low[0] < 0.5
  return (
    isDrawnAlong(points, cross) ||
    (isTick &&
      isDrawnAlong(points, [
        [left, low],
        [low, [1, 0]],
      ]))
  )
}

const cross: Line[] = [
  [
    [0, 0],
    [1, 1],
  ],
  [
    [1, 0],
    [0, 1],
  ],
]

/** All of it is near these lines, which it follows to their ends. Lengths are shares of its box. */
function isDrawnAlong(points: Point[], lines: Line[]): boolean {
  const near = 0.2
  const isBy = (point: Point) => lines.some(line => distanceTo(line, point) < near)
  return (
    points.every(isBy) && lines.flat().every(end => points.some(([x, y]) => Math.hypot(x - end[0], y - end[1]) < near))
  )
}

function distanceTo([[fromX, fromY], [toX, toY]]: Line, [x, y]: Point): number {
  const [w, h] = [toX - fromX, toY - fromY]
  const along = ((x - fromX) * w + (y - fromY) * h) / (w * w + h * h)
  const share = Math.min(1, Math.max(0, along))
  return Math.hypot(x - fromX - share * w, y - fromY - share * h)
}

/** At its corners and between them. */
function pointsAlong(outline: string): Point[] {
  const points = strokesIn(outline).flatMap(({ corners, isClosed }) => {
    const ends = isClosed ? [...corners.slice(1), ...corners.slice(0, 1)] : corners.slice(1)
    return ends.flatMap(([x, y], i) => {
      const [fromX, fromY] = corners[i] ?? [x, y]
      return [0, 0.25, 0.5, 0.75, 1].map(share => [fromX + share * (x - fromX), fromY + share * (y - fromY)] as const)
    })
  })
  const { x: left, y: top, w, h } = spanOfPoints(points)
  return w > 0 && h > 0 ? points.map(([x, y]) => [(x - left) / w, (y - top) / h]) : []
}
