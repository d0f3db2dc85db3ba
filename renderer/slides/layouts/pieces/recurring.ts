import type { TemplateCopy } from '../../../../shared/slides/elements'
import type { OwnShapes } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'

/** What the template's old slides draw for each slide anew. `beneath`: the old one that lies under this, if any does. */
export function recurringOn(
  beneath: string | undefined,
  number: number,
  count: number,
  { frame, moving, mark }: LayoutContext,
): OwnShapes[] {
  const isUsual = frame?.role === 'content' && !!moving?.layouts.has(frame.part)
  const isMoving = !!moving && (beneath ? moving.slides.has(beneath) : isUsual)
  return [mark?.shapes, isMoving ? moving.on(number, count, beneath) : undefined].filter(shapes => !!shapes)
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
