import { chroma } from '../../../shared/slides/colors'
import { boldOf, colorOf } from './drawing/text'
import type { PartContext } from './drawing/theme'
import { child } from './nodes'

/** Where a house's first level is for bold headings in a strong colour, usual words have that of the points below them. */
export function inkBelowHeads(color: string | undefined, context: PartContext): string | undefined {
  const [head, point] = ['lvl1pPr', 'lvl2pPr'].map(level => child(context.textStyles, 'bodyStyle', level, 'defRPr'))
  const ink = colorOf(point, context)
  const isHead = !!color && color === colorOf(head, context) && chroma(color) >= 60 && boldOf(head) && !boldOf(point)
  return isHead && ink && chroma(ink) < 40 ? ink : color
}
