import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import type { FrameBox, TemplateFrames } from '../../../shared/slides/template-frames'
import { boxOf, rightOf } from '../layouts/pieces/geometry'
import { GroundPainter } from '../look/ground-painter'
import { readTemplateFrames } from '../template'
import { templateTheme } from './template-theme'

export async function templateFacts({ template }: JobPayload<'template:facts'>): Promise<JobResult<'template:facts'>> {
  const painter = new GroundPainter(pageLike(template.size), template.media)
  const { content, fonts } = await framesWithFreeRoom(template, painter)
  const typefaces = [fonts.head, fonts.body].map(({ latin, ea }) => [ea, latin].filter(Boolean).join(' / '))
  return { typefaces: typefaces.filter(Boolean), free: content.body && boxOf(content.body) }
}

/** The room for titles and content ends where the company has drawn something. */
export async function framesWithFreeRoom(template: TemplateParts, painter: GroundPainter): Promise<TemplateFrames> {
  const frames = readTemplateFrames(template)
  const { content } = frames
  const { title, body, under: els, part } = content
  const ground = await painter.beneathWords(
    { els, part },
    templateTheme({ theme: 'clarity', title: '', slides: [] }, frames),
  )
  const free = (place: FrameBox) => {
    const room = ground.freeRoom(place)
    // What stands in the middle stays there.
    const aside = place.align === 'c' ? Math.max(room.x - place.x, rightOf(place) - rightOf(room)) : 0
    return { ...place, ...room, ...(aside && { x: place.x + aside, w: place.w - 2 * aside }) }
  }
  return { ...frames, content: { ...content, title: title && free(title), body: body && free(body) } }
}
