import type { Size } from '../../../../shared/slides/elements'
import { twoDecimals } from '../../../../shared/slides/paths'

export interface Measures extends Size {
  /** Where one of the shape's handles stands, as a share. `usual` is in hundred-thousandths, like the file's values. */
  handle(name: string, usual: number): number
  /** A handle's place as a length: that share of the shorter side. */
  cut(usual: number, name?: string): number
}

/** A ready-made shape as SVG writes it. */
export type Outline = (measures: Measures) => string

/** Numbers are rounded. */
export function pathText(...pieces: (string | number)[]): string {
  return pieces.map(piece => (typeof piece === 'number' ? twoDecimals(piece) : piece)).join(' ')
}

/** Through x, y, x, y … */
export const polygon = (...numbers: number[]) => pathText('M', ...numbers, 'Z')

/** Through points that are given in a box of that size. */
export const drawnIn =
  (size: number, ...numbers: number[]): Outline =>
  ({ w, h }) =>
    polygon(...numbers.map((value, i) => (value * (i % 2 ? h : w)) / size))

/** The radii go clockwise from the top left corner. `turn`: corners may also go inwards. */
export function rounded({ w, h }: Size, radii: [number, number, number, number], turn = '0 0 1'): string {
  const [a = 0, b = 0, c = 0, d = 0] = radii.map(radius => Math.min(radius, w / 2, h / 2))
  const corner = (r: number, x: number, y: number) => pathText('A', r, r, turn, x, y)
  const upper = pathText('M', a, 0, 'H', w - b, corner(b, w, b), 'V', h - c)
  return pathText(upper, corner(c, w - c, h), 'H', d, corner(d, 0, h - d), 'V', a, corner(a, a, 0), 'Z')
}

export const ellipse: Outline = ({ w, h }) => ellipseIn(0, 0, w, h)

/** By quarters: a half turn bulges by far more than what its radius is rounded. */
export function ellipseIn(x: number, y: number, w: number, h: number): string {
  const [left, middle, right] = [x, x + w / 2, x + w]
  const [top, centre, bottom] = [y, y + h / 2, y + h]
  const quarterTo = (...end: [number, number]) => pathText('A', w / 2, h / 2, '0 0 1', ...end)
  const quarters = [
    quarterTo(middle, top),
    quarterTo(right, centre),
    quarterTo(middle, bottom),
    quarterTo(left, centre),
  ]
  return pathText('M', left, centre, ...quarters, 'Z')
}

/**
 * PowerPoint measures the angles of an ellipse as they are seen from its middle. This is the one whose cosine and sine
 * lead to that place, in radians.
 */
export function alongEllipse(rx: number, ry: number, seen: number): number {
  return Math.atan2(rx * Math.sin(seen), ry * Math.cos(seen))
}
