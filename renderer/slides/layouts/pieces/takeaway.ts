import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { withGap } from './geometry'
import { panelAt } from './panels'
import { bar, besideStroke, type Layer, strokeBefore } from './shapes'
import { mailAddress, spaced, textAt } from './text'

export interface Takeaway {
  size: number
  /** 0 without words. */
  h: number
  /** The gap above it included. */
  taken: number
  at(y: number): Layer
}

const gap = 18

/** The line that sums a slide up. In a template it stands on the page itself, behind a stroke, no louder than the content. */
export function takeawayBox(
  words: string | undefined,
  usual: number,
  { x, w }: Pick<Box, 'x' | 'w'>,
  context: LayoutContext,
): Takeaway {
  const { m, theme, frame } = context
  // Whom to ask is no message.
  const isContact = mailAddress.test(words ?? '')
  const size = isContact ? Math.min(usual, 18) : usual
  if (frame) {
    const inset = isContact ? 0 : besideStroke
    const block = m.words(words, w - inset, { ...spaced(size, 1.4), stress: theme.accent })
    const at = (y: number) =>
      block.paras.length > 0 && [
        inset > 0 && strokeBefore({ x, y, h: block.h }, theme.accent),
        textAt('Takeaway', block, x + inset, y, theme.text),
      ]
    return { size, h: block.h, taken: withGap(gap, block), at }
  }
  const inset = theme.isOpen ? 0 : 24
  const block = m.words(words, w - 2 * inset, { ...spaced(size, 1.4), bold: !isContact, stress: theme.accent })
  const h = block.paras.length > 0 ? 26 + block.h : 0
  const at = (y: number) =>
    h > 0 && [
      panelAt({ x, y, w, h }, theme, 10),
      !theme.isOpen && bar({ x, y, w: 4, h }, theme.accent),
      textAt('Takeaway', { ...block, h: h - 8, valign: 'middle' }, x + inset, y + 4, theme.text),
    ]
  return { size, h, taken: withGap(gap, { h }), at }
}
