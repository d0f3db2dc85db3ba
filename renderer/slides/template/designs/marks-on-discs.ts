/*
 * Finds the shapes on old slides that say the wanted marks, and draws them as elements for a
 * design. All shapes that are no placeholders are gathered in the order of the slides, so the
 * first match for a text wins. A mark that no slide shows is left out, so the result can be
 * shorter than the list asked for.
 */
import type { TemplateParts } from '../../../../shared/slides/template'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { slideMapping } from '../drawing/placement'
import { nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { child, descendants, placeholderMark, rootOfSlide } from '../nodes'
import { scaleIn } from './spread-parts'

/** Each of these marks as the first of the slides that has it shows it, often in a colour of its own. */
export function marksOn(
  slides: TemplateParts['slides'],
  marks: string[],
  context: PartContext,
): NonNullable<PlaceLook['marks']> {
  const shapes = slides.flatMap(slide => {
    const tree = child(rootOfSlide(slide), 'cSld', 'spTree')
    const drawn = tree ? descendants(tree, 'sp').filter(shape => !placeholderMark(shape)) : []
    return drawn.map(shape => ({ shape, rels: slide.rels }))
  })
  return marks.flatMap(text => {
    // The whole trimmed text has to agree: a shape with 12 is not found for 1.
    const found = shapes.find(({ shape }) => child(shape, 'txBody')?.textContent?.trim() === text)
    if (!found) return []
    // Relationship ids count only within their own slide, so its rels go along.
    const drawn = nodeElements(found.shape, slideMapping(context.k * scaleIn(found.shape)), {
      ...context,
      rels: found.rels,
    })
    return { text, els: drawn.map(one => ({ ...one, tpl: undefined, name: 'Mark' })) }
  })
}
