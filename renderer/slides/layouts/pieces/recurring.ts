import type { TemplateCopy } from '../../../../shared/slides/elements'
import type { OwnShapes, TemplateFrame } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'

/** Other pages are full, or have their own look. */
const mayMove = new Set<TemplateFrame['role']>(['content', 'section', 'quote'])

/** What the template's old slides draw for each slide anew. `beneath`: the old one that lies under this, if any does. */
export function recurringOn(
  beneath: string | undefined,
  number: number,
  count: number,
  { frame, moving, mark }: LayoutContext,
): OwnShapes[] {
  const isUsual = !!frame && mayMove.has(frame.role) && (moving?.layouts.get(frame.part) ?? frame.role === 'content')
  const isMoving = !!moving && (beneath ? moving.slides.has(beneath) : isUsual)
  return [mark?.shapes, isMoving ? moving.on(number, count, beneath, frame?.part) : undefined].filter(
    shapes => !!shapes,
  )
}

/** What the slide of this number copies from the template, with these shapes over it. */
export function withShapes(
  copy: TemplateCopy | undefined,
  shapes: OwnShapes[],
  number: number,
): TemplateCopy | undefined {
  const [first] = shapes
  if (!first) return copy
  const { id, xml, ...rest } = copy ?? { id: '', xml: '', slide: first.slide }
  return { ...rest, id: `${id} on ${number}`, xml: [xml, ...shapes.map(one => one.xml)].join('') }
}
