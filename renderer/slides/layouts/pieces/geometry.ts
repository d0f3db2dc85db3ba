import type { Box, LineElement, Size } from '../../../../shared/slides/elements'
import { twoDecimals } from '../../../../shared/slides/paths'

export const rightOf = (box: Box) => box.x + box.w
export const bottomOf = (box: Box) => box.y + box.h
export const areaOf = (size: Size) => size.w * size.h
export const middleAcross = ({ x, w }: Pick<Box, 'x' | 'w'>) => x + w / 2
export const middleDown = ({ y, h }: Pick<Box, 'y' | 'h'>) => y + h / 2

/** What a box takes of the page, turned about its middle. */
export function seenBox(box: Box & { turn?: number }): Box {
  if (!box.turn) return box
  const angle = (box.turn * Math.PI) / 180
  const [across, down] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const [w, h] = [box.w * across + box.h * down, box.w * down + box.h * across]
  return { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h }
}

/** Only the box of something that has more, and the one around a line from corner to corner. */
export function boxOf(one: Box | LineElement): Box {
  if ('x' in one) return { x: one.x, y: one.y, w: one.w, h: one.h }
  const { x1, y1, x2, y2 } = one
  return { x: Math.min(x1, x2), y: Math.min(y1, y2), w: Math.abs(x2 - x1), h: Math.abs(y2 - y1) }
}

export const boxOfRect = ({ x, y, width, height }: DOMRect): Box => ({ x, y, w: width, h: height })

/** The middle of a box, as one without any size. */
export const middleOf = (box: Box): Box => ({ x: middleAcross(box), y: middleDown(box), w: 0, h: 0 })

/** The box with more room around it. */
export function grown({ x, y, w, h }: Box, aside: number, above = aside): Box {
  return { x: x - aside, y: y - above, w: w + 2 * aside, h: h + 2 * above }
}

/** Of what is free in the box of some words, the share that lies above them. */
export const shareAbove = { top: 0, middle: 0.5, bottom: 1 }

export function rounded({ x, y, w, h }: Box): Box {
  return { x: twoDecimals(x), y: twoDecimals(y), w: twoDecimals(w), h: twoDecimals(h) }
}

export function limited(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value))
}

export function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}

/** 0 for none. */
export function tallest(things: { h: number }[]): number {
  return Math.max(0, ...things.map(({ h }) => h))
}

/** The height of something that may be absent, with the gap that goes with it. */
export function withGap(gap: number, { h }: { h: number }): number {
  return h > 0 ? gap + h : 0
}

/** Where something `h` high starts when `share` of the spare room lies above it. A little under half looks centred. */
export function topIn(room: Pick<Box, 'y' | 'h'>, h: number, share = 0.5): number {
  return room.y + Math.max(0, room.h - h) * share
}

/** In upright room, things stand under each other that would be side by side elsewhere. */
export const isUpright = ({ w, h }: Size) => h > w

/** `count` columns of equal width. */
export function columnsIn(room: Pick<Box, 'x' | 'w'>, count: number, gap: number) {
  const w = (room.w - gap * (Math.max(1, count) - 1)) / Math.max(1, count)
  return { w, left: (column: number) => room.x + column * (w + gap) }
}

/** Where something of that size stands in a box: as large as it fits, in the middle. What was made for the box fills it. */
export function containedIn(box: Box, natural: Size): Box {
  const scale = Math.min(box.w / natural.w, box.h / natural.h)
  const [w, h] = [natural.w * scale, natural.h * scale]
  if (isAsWide(natural, box)) return boxOf(box)
  return { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h }
}

/** Both have the same proportions, but for the rounding of their sides. */
export const isAsWide = (one: Size, other: Size) => Math.abs((one.w * other.h) / (one.h * other.w) - 1) < 0.005

/** The smallest box that holds them all, with what else the first has. */
export function spanOf<One extends Box>(boxes: One[]): One | undefined {
  const [first] = boxes
  if (!first) return undefined
  const [x, y] = [Math.min(...boxes.map(box => box.x)), Math.min(...boxes.map(box => box.y))]
  return {
    ...first,
    x,
    y,
    w: Math.max(...boxes.map(rightOf)) - x,
    h: Math.max(...boxes.map(bottomOf)) - y,
  }
}

/** What two boxes share; no width or no height when that is nothing. */
export function overlapOf(a: Box, b: Box): Box {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)]
  const w = Math.max(0, Math.min(rightOf(a), rightOf(b)) - x)
  return { x, y, w, h: Math.max(0, Math.min(bottomOf(a), bottomOf(b)) - y) }
}

/** The lower one has more than half of its height where the other is, too. */
export const areBeside = (one: Box, other: Box) =>
  overlapOf({ ...one, x: 0, w: 1 }, { ...other, x: 0, w: 1 }).h > 0.5 * Math.min(one.h, other.h)

/** Unlike the area that they share, this holds for a line, too. */
export const touches = (one: Box, other: Box) =>
  one.x < rightOf(other) && rightOf(one) > other.x && one.y < bottomOf(other) && bottomOf(one) > other.y

export function liesInside(inner: Box, outer: Box, tolerance: number): boolean {
  const beyond = [
    outer.x - inner.x,
    outer.y - inner.y,
    rightOf(inner) - rightOf(outer),
    bottomOf(inner) - bottomOf(outer),
  ]
  return beyond.every(length => length <= tolerance)
}
