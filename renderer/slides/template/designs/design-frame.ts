import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { colorsOn } from '../../look/colors-on'
import type { DrawGround } from '../../look/ground-painter'
import type { TemplateLayout } from '../layouts'
import { paletteOf } from '../palette'

/** What lies beneath a design, with the colours that can be read where its content stands. */
export async function frameOf(
  layout: TemplateLayout,
  { under, copy }: Pick<TemplateFrame, 'under' | 'copy'>,
  places: PlaceLook[],
  draw: DrawGround,
): Promise<TemplateFrame> {
  const { part, name, type, hasCtr } = layout
  const ground = await draw(under)
  // Beside it, a text may stand on a panel of another colour.
  const content =
    places.find(({ kind }) => ['room', 'content', 'chart', 'table'].includes(kind)) ??
    places.find(({ kind }) => kind !== 'title') ??
    places[0]
  // A line under the title has a colour of its own, which is not for what is drawn or stands in the free room.
  const isDrawn = places.some(({ kind }) => ['room', 'chart', 'table'].includes(kind))
  const own = isDrawn ? { ...layout, body: layout.masterBody } : layout
  return {
    part,
    name,
    role: 'content',
    isForTitle: hasCtr || type === 'title' || type === 'secHead',
    under,
    copy,
    colors: colorsOn(ground, content?.outer ?? ground.page, paletteOf(own)),
  }
}
