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

export function ellipseIn(x: number, y: number, w: number, h: number): string {
  const halfTo = (end: number) => pathText('A', w / 2, h / 2, '0 1 1', end, y + h / 2)
  return pathText('M', x, y + h / 2, halfTo(x + w), halfTo(x), 'Z')
}

/**
 * PowerPoint measures the angles of an ellipse as they are seen from its middle. This is the one whose cosine and sine
 * lead to that place, in radians.
 */
export function alongEllipse(rx: number, ry: number, seen: number): number {
  return Math.atan2(rx * Math.sin(seen), ry * Math.cos(seen))
}
