import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { withGap } from './geometry'
import { forSentences, inkOn, panelAt } from './panels'
import { bar, type Layer } from './shapes'
import { mailAddress, spaced, textAt } from './text'

export interface Takeaway {
  size: number
  /** 0 without words. */
  h: number
  /** The gap above it included. */
  taken: number
  at(y: number): Layer
}

/** The line that sums a slide up, in a box as wide as the content. */
export function takeawayBox(
  words: string | undefined,
  usual: number,
  { x, w }: Pick<Box, 'x' | 'w'>,
  { m, theme: usualTheme }: LayoutContext,
): Takeaway {
  const theme = forSentences(usualTheme)
  const ink = inkOn(0, theme)
  const inset = theme.isOpen ? 0 : 24
  // Whom to ask is no message.
  const isContact = mailAddress.test(words ?? '')
  const size = isContact ? Math.min(usual, 18) : usual
  const block = m.words(words, w - 2 * inset, { ...spaced(size, 1.4), bold: !isContact, stress: ink.accent })
  const h = block.paras.length > 0 ? 26 + block.h : 0
  const at = (y: number) =>
    h > 0 && [
      panelAt({ x, y, w, h }, 0, theme, 10),
      !theme.panel && !theme.isOpen && bar({ x, y, w: 4, h }, theme.accent),
      textAt('Takeaway', { ...block, h: h - 8, valign: 'middle' }, x + inset, y + 4, ink.text),
    ]
  return { size, h, taken: withGap(18, { h }), at }
}
