import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import type { TemplateFrames } from '../../../shared/slides/template-frames'
import { GroundPainter } from '../look/ground-painter'
import { readTemplateFrames } from '../template'
import { templateTheme } from './template-theme'

/** What is free on the page that such a slide will get, and how the house writes its titles. */
export async function roomForHtml({ template }: JobPayload<'room'>): Promise<JobResult<'room'>> {
  const painter = new GroundPainter(pageLike(template.size), template.media)
  const { title, body } = (await framesWithFreeRoom(template, painter)).content
  return body ? { x: body.x, y: body.y, w: body.w, h: body.h, titles: title?.color } : null
}

/** The room for content ends where the company has drawn something. */
export async function framesWithFreeRoom(template: TemplateParts, painter: GroundPainter): Promise<TemplateFrames> {
  const frames = readTemplateFrames(template)
  const { content } = frames
  const { body, under: els, part } = content
  if (!body) return frames
  const ground = await painter.beneathWords(
    { els, part },
    templateTheme({ theme: 'clarity', title: '', slides: [] }, frames),
  )
  return { ...frames, content: { ...content, body: { ...body, ...ground.freeRoom(body) } } }
}
