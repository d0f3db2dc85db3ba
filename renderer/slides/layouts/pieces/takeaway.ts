/*
 * Measures the closing line of a slide first and draws it later, so that a layout knows the room
 * it takes before choosing its y.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { withGap } from './geometry'
import { bar, type Layer, rect } from './shapes'
import { spaced, textAt } from './text'

export interface Takeaway {
  /** 0 without words. */
  h: number
  /** The gap above it included. */
  taken: number
  at(y: number): Layer
}

/** The line that sums a slide up. */
export function takeawayBox(
  words: string | undefined,
  size: number,
  { x, w }: Pick<Box, 'x' | 'w'>,
  { m, theme }: LayoutContext,
): Takeaway {
  // The 48 are 24 on either side, as the text starts at x + 24.
  const block = m.words(words, w - 48, { ...spaced(size, 1.4), bold: true, stress: theme.accent })
  const h = block.paras.length > 0 ? 26 + block.h : 0
  const at = (y: number) =>
    h > 0 && [
      rect({ x, y, w, h }, theme.surface, { radius: 10 }),
      bar({ x, y, w: 4, h }, theme.accent),
      textAt('Takeaway', { ...block, h: h - 8, valign: 'middle' }, x + 24, y + 4, theme.text),
    ]
  // Without words h is 0, and `at` gives false instead of shapes.
  return { h, taken: withGap(18, { h }), at }
}
