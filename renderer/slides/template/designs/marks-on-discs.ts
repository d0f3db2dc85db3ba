import type { TemplateParts } from '../../../../shared/slides/template'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { slideMapping } from '../drawing/placement'
import { nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { child, children, rootOf } from '../nodes'

/** Each of these marks as the first of the slides that has it shows it, often in a colour of its own. */
export function marksOn(
  slides: TemplateParts['slides'],
  marks: string[],
  context: PartContext,
): NonNullable<PlaceLook['marks']> {
  const shapes = slides.flatMap(({ xml, rels }) =>
    children(child(rootOf(xml), 'cSld', 'spTree'), 'sp').map(shape => ({ shape, rels })),
  )
  return marks.flatMap(text => {
    const found = shapes.find(({ shape }) => child(shape, 'txBody')?.textContent?.trim() === text)
    if (!found) return []
    const drawn = nodeElements(found.shape, slideMapping(context.k), { ...context, rels: found.rels })
    return { text, els: drawn.map(one => ({ ...one, tpl: undefined, name: 'Mark' })) }
  })
}
