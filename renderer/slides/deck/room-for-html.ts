import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import type { FrameBox, TemplateFrames } from '../../../shared/slides/template-frames'
import { rightOf } from '../layouts/pieces/geometry'
import { GroundPainter } from '../look/ground-painter'
import { readTemplateFrames } from '../template'
import { templateTheme } from './template-theme'

/** What is free on the page that such a slide will get, and how the house writes its titles. */
export async function roomForHtml({ template }: JobPayload<'room'>): Promise<JobResult<'room'>> {
  const painter = new GroundPainter(pageLike(template.size), template.media)
  const { title, body } = (await framesWithFreeRoom(template, painter)).content
  return body ? { x: body.x, y: body.y, w: body.w, h: body.h, titles: title?.color } : null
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
