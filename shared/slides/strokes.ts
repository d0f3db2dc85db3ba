// Which of many shapes are the strokes of one drawing.
import type { Box } from './elements'

/** Each with all that belong to it, also by others between them. */
export function together<Shape>(shapes: Shape[], areOne: (one: Shape, other: Shape) => boolean): Shape[][] {
  return shapes.reduce<Shape[][]>((groups, shape) => {
    const own = groups.filter(group => group.some(other => areOne(shape, other)))
    return [...groups.filter(group => !own.includes(group)), [...own.flat(), shape]]
  }, [])
}

export const areStrokesOfOne = (one: Box, other: Box) =>
  meets(one, other) || isDetail(one, other) || isDetail(other, one)

const meets = (one: Box, other: Box) =>
  one.x < other.x + other.w && other.x < one.x + one.w && one.y < other.y + other.h && other.y < one.y + one.h

/** As the steam over a cup, which doesn't touch it. */
export function isDetail(small: Box, { x, y, w, h }: Box): boolean {
  const near = Math.max(w, h) / 2
  return Math.max(small.w, small.h) < near && isWithin(small, { x, y, w, h }, near)
}

export function isWithin(inner: Box, { x, y, w, h }: Box, slack: number): boolean {
  return (
    inner.x > x - slack && inner.y > y - slack && inner.x + inner.w < x + w + slack && inner.y + inner.h < y + h + slack
  )
}
