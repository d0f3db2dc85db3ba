// Places on a page, in points. They grow to the right and down.

/** A stretch from left to right. */
export interface Span {
  x0: number
  x1: number
}

export interface Area extends Span {
  y0: number
  y1: number
}

/** Six numbers that map a point, as PDF writes them. */
export type Matrix = ArrayLike<number>

/** Two opposite corners. */
export type Bounds = ArrayLike<number>

export const widthOf = ({ x0, x1 }: Span) => x1 - x0

/** Negative for two that are apart. */
export const overlapOf = (a: Span, b: Span) => Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0)

/** How much of the narrower one lies in the other. */
export const sharedPart = (a: Span, b: Span) => overlapOf(a, b) / Math.min(widthOf(a), widthOf(b))

export const heightOf = ({ y0, y1 }: Area) => y1 - y0

export const areaOf = (area: Area) => Math.max(0, widthOf(area)) * Math.max(0, heightOf(area))

/** What two have in common. Its sides are the wrong way round when that is nothing. */
export const common = (a: Area, b: Area): Area => ({
  x0: Math.max(a.x0, b.x0),
  y0: Math.max(a.y0, b.y0),
  x1: Math.min(a.x1, b.x1),
  y1: Math.min(a.y1, b.y1),
})

export const isMostlyIn = (area: Area, other: Area) => areaOf(common(area, other)) > 0.9 * areaOf(area)

export function spanAround(spans: readonly Span[]): Span {
  return { x0: least(spans, ({ x0 }) => x0), x1: -least(spans, ({ x1 }) => -x1) }
}

export const around = (areas: readonly Area[]): Area => ({
  ...spanAround(areas),
  y0: least(areas, ({ y0 }) => y0),
  y1: -least(areas, ({ y1 }) => -y1),
})

/** A plot may have more dots than a call may have arguments. */
const least = <T>(things: readonly T[], side: (thing: T) => number) =>
  things.reduce((least, thing) => Math.min(least, side(thing)), Number.POSITIVE_INFINITY)

/** Maps by the second, then by the first. */
export function product(first: Matrix, then: Matrix): Matrix {
  const [[a = 1, b = 0, c = 0, d = 1, e = 0, f = 0], [g = 1, h = 0, i = 0, j = 1, k = 0, l = 0]] = [
    Array.from(first),
    Array.from(then),
  ]
  return [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, a * k + c * l + e, b * k + d * l + f]
}

export function boxOf(bounds: Bounds, matrix: Matrix): Area {
  const [[x0 = 0, y0 = 0, x1 = 0, y1 = 0], [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]] = [
    Array.from(bounds),
    Array.from(matrix),
  ]
  const xs = [a * x0 + c * y0, a * x1 + c * y0, a * x0 + c * y1, a * x1 + c * y1]
  const ys = [b * x0 + d * y0, b * x1 + d * y0, b * x0 + d * y1, b * x1 + d * y1]
  return { x0: Math.min(...xs) + e, x1: Math.max(...xs) + e, y0: Math.min(...ys) + f, y1: Math.max(...ys) + f }
}
