import type { Point } from '../pieces/shapes'

/** Where a point comes to lie when all is turned about 0, 0 by so many degrees, clockwise. */
export function turned([x, y]: Point, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return [x * cos - y * sin, x * sin + y * cos]
}
