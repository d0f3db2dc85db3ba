/*
 * Holds the small matrix arithmetic with which points of the drawing are placed. `times` chains
 * transformations, and `placeOf` applies the result to a point, the inner one first.
 */
import type { Point } from './rig'

/** A flat transformation, as CSS writes it in matrix(). */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number]

/** The second one happens inside the first. */
export function times([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, a * k + c * l + e, b * k + d * l + f]
}

export function moved(x: number, y: number): Matrix {
  return [1, 0, 0, 1, x, y]
}

/** A turn by degrees, clockwise. */
export function turned(angle: number, about: Point): Matrix {
  const radians = (angle * Math.PI) / 180
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
  // With y pointing down this is clockwise: 90 degrees about the origin take [1, 0] to [0, 1].
  return around(about, [cos, sin, -sin, cos, 0, 0])
}

export function scaled(x: number, y: number, about: Point): Matrix {
  return around(about, [x, 0, 0, y, 0, 0])
}

function around([x, y]: Point, matrix: Matrix): Matrix {
  // Shifts the point to the origin and back, so it stays fixed: scaling x by -1 about 10 takes 12
  // to 8.
  return times(times(moved(x, y), matrix), moved(-x, -y))
}

export function placeOf([a, b, c, d, e, f]: Matrix, [x, y]: Point): Point {
  return [a * x + c * y + e, b * x + d * y + f]
}

export function turnedPoint(angle: number, point: Point): Point {
  return placeOf(turned(angle, [0, 0]), point)
}
