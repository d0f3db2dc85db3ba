import { titleTypes } from '../../../shared/slides/own-layouts'
import type { FrameBox } from '../../../shared/slides/template-frames'
import { mappingAround, nodeBox } from './drawing/placement'
import { shapeElement } from './drawing/shapes'
import { anchorOf, insideInsets, pageColors } from './drawing/text'
import { firstOf } from './nodes'
import { inheritanceOf } from './own-pages/draw-page'
import { lookOfWords } from './own-pages/words'
import { placeholderOf } from './placeholders'
import type { Sheet } from './sheet'

/** Where a shape has its words, and how most of them look, with all that it inherits. */
export function wordBox(shape: Element, { context, above }: Pick<Sheet, 'context' | 'above'>): FrameBox | undefined {
  const from = inheritanceOf(shape, context, above)
  const box = firstOf(from.shapes, one => nodeBox(one, mappingAround(one, context.k)))
  if (!box) return undefined
  const {
    size,
    color = pageColors(context).text,
    face,
    bold,
    italic,
    caps,
    align = 'l',
  } = lookOfWords(shape, from, context)
  const isTitle = titleTypes.includes(placeholderOf(shape)?.type ?? '')
  const plate = isTitle ? firstOf(from.shapes, one => one && shapeElement(one, box, context)) : undefined
  return {
    ...insideInsets(box, from.bodies, context, { w: 20, h: 12 }),
    ...{ size, color, typeface: face.latin, bold, italic, caps, align },
    anchor: firstOf(from.bodies, anchorOf) ?? (isTitle ? 'middle' : 'top'),
    ...(plate && { plate }),
  }
}
