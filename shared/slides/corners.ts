import type { Size } from './elements'
import type { PathSegment } from './paths'

export interface Corners {
  radius?: number
  /** The only ones that are round, clockwise from 0, the upper left one. Absent: all. */
  roundAt?: number[]
}

export const radiiOf = ({ radius = 0, roundAt }: Corners) =>
  [0, 1, 2, 3].map(corner => (!roundAt || roundAt.includes(corner) ? radius : 0))

export const roundedAt = (corners: number[], radius: number): Corners =>
  corners.length > 0 ? { radius, ...(corners.length < 4 && { roundAt: corners }) } : {}

/** The outline of a box whose upper left corner is at 0, 0. */
export function boxOutline({ w, h }: Size, corners: Corners): PathSegment[] {
  const [first = 0, second = 0, third = 0, last = 0] = radiiOf(corners)
  const flat = 0.45 // a circle's quarter, as nearly as a curve comes to it
  return [
    ['M', first, 0],
    ['L', w - second, 0],
    ['C', w - flat * second, 0, w, flat * second, w, second],
    ['L', w, h - third],
    ['C', w, h - flat * third, w - flat * third, h, w - third, h],
    ['L', last, h],
    ['C', flat * last, h, 0, h - flat * last, 0, h - last],
    ['L', 0, first],
    ['C', 0, flat * first, flat * first, 0, first, 0],
    ['Z'],
  ]
}
