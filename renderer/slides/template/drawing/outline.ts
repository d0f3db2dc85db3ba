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
