import type { DrawElement } from '../../../../shared/slides/elements'
import { boxOf } from '../../layouts/pieces/geometry'
import { child, type Node } from '../nodes'
import { standingWords } from '../own-pages/words'
import { colorChild } from './colors'
import type { Placement } from './placement'
import { roomInShape } from './shape-paths'
import type { PartContext } from './theme'

/** The words in a decoration. */
export function wordsInShape(shape: Element, place: Placement, context: PartContext): DrawElement | undefined {
  const room = boxOf(roomInShape(place, child(shape, 'spPr')))
  const styleOf = (holder: Node) => (level: string) => [child(holder, level)]
  const from = {
    bodies: [child(shape, 'txBody', 'bodyPr')],
    near: styleOf(child(shape, 'txBody', 'lstStyle')),
    far: styleOf(child(context.textStyles, 'otherStyle')),
    color: colorChild(child(shape, 'style', 'fontRef'), context.pal)?.c,
  }
  const code = standingWords(shape, { ...room, x: 0, y: 0 }, place.rot, from, context, {})
  return code ? { t: 'draw', kind: 'html', ...room, code } : undefined
}
