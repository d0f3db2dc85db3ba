import type { Box } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import type { FrameBox } from '../../../shared/slides/template-frames'
import { middleDown } from '../layouts/pieces/geometry'
import { shapeElement } from './drawing/shapes'
import { anchorOf, insideInsets, sizeOf, usualColor } from './drawing/text'
import { child, children, descendants, firstOf, type Node, placeholderOf, whole } from './nodes'
import { inheritanceOf } from './own-pages/inherited'
import { asLevel } from './own-pages/levels'
import { lookOfWords } from './own-pages/words'
import type { Sheet } from './sheet'

/** Where a shape has its words, and how most of them look, with all that it inherits. `size`: of its largest letters. */
export function wordBox(shape: Element, sheet: Pick<Sheet, 'context' | 'above'>): FrameBox | undefined {
  const { context } = sheet
  const { box, ...from } = inheritanceOf(shape, sheet)
  if (!box) return undefined
  const isWritten = descendants(shape, 't').length > 0
  const far = (level: string) =>
    context.textStyles ? from.far(level) : isWritten ? [] : [sampleOf(from.shapes, level)]
  const { face, align = 'l', color = usualColor(context), ...look } = lookOfWords(shape, { ...from, far }, context)
  const sizes = descendants(shape, 'rPr').flatMap(run => sizeOf(run, context) ?? [])
  const isTitle = titleTypes.includes(placeholderOf(shape)?.type ?? '')
  const { mark } = look
  const plate = firstOf(from.shapes, one => one && shapeElement(one, box, context))
  return {
    ...insideInsets(box, from.bodies, context, { w: 20, h: 12 }),
    ...{ color, align, typeface: face.latin, bold: look.bold, italic: look.italic, caps: look.caps },
    size: sizes.length > 0 ? Math.max(...sizes) : look.size,
    anchor: firstOf(from.bodies, anchorOf) ?? (isTitle ? 'middle' : 'top'),
    // A small one is seen as the usual dot.
    ...(mark && mark.text !== '•' && mark.scale > 0.5 && { mark: { mark: mark.text, markColor: mark.color ?? color } }),
    ...(plate && { plate }),
  }
}

/** Small words there are no content. */
export const isAtFoot = (box: FrameBox, page: Box) => (box.size ?? 0) <= 14 && middleDown(box) > 0.9 * page.h

/** LibreOffice writes no styles: the look stands with the master's sample words, or in the layout's empty paragraph. */
function sampleOf(shapes: Element[], level: string): Node {
  const paragraphs = shapes.toReversed().flatMap(shape => children(child(shape, 'txBody'), 'p'))
  const sample = paragraphs.find(one => level === `lvl${1 + (whole(child(one, 'pPr'), 'lvl') ?? 0)}pPr`)
  return sample && asLevel(sample, child(sample, 'r', 'rPr') ?? child(sample, 'endParaRPr'))
}
