import type { Box, RectElement } from '../../../shared/slides/elements'
import { bottomOf } from '../layouts/pieces/geometry'

/** Across the page, beneath all that stands in the boxes. */
export interface SoftBand {
  box: Box
  /** The share of it over which it begins and ends. */
  edge: number
}

/** `share`: how far it goes on above and below them, as a share of their height. */
export function bandAround(boxes: Box[], page: Box, share = 0.6): SoftBand {
  const [top, bottom] = [Math.min(...boxes.map(({ y }) => y)), Math.max(...boxes.map(bottomOf))]
  const soft = share * (bottom - top) + 50 * share
  const box = { ...page, y: top - soft, h: bottom - top + 2 * soft }
  return { box, edge: soft / box.h }
}

/** Nobody sees where it begins. */
export function shadeIn({ box, edge }: SoftBand, color: string, alpha: number): RectElement {
  const stops = [0, edge, 1 - edge, 1].map(pos => ({ pos, color, alpha: pos % 1 ? alpha : 0 }))
  return { t: 'rect', ...box, grad: { angle: 180, stops }, name: 'Shade' }
}
