import type { Box, ShapePaint } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { type Layer, rect } from './shapes'

/** The box for a card, a figure or a remark. None in a template, whose own boxes may look otherwise. */
export const panelAt = (
  box: Box,
  { isOpen, surface }: DeckTheme,
  radius: number,
  outline?: Pick<ShapePaint, 'stroke' | 'strokeW'> | false,
): Layer => !isOpen && rect(box, surface, { radius, ...outline })

/** Where words in it begin. */
export const insetOf = ({ isOpen }: DeckTheme, usual: number): number => (isOpen ? 0 : usual)
