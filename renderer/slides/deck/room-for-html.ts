import type { SlideSpec } from '../../../shared/slides/deck'
import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { pageLike } from '../../../shared/slides/template'
import { deckThemes } from '../../../shared/slides/themes'
import { chooseFrame, contentFrameOf } from '../layouts/choose-frame'
import { GroundPainter } from '../look/ground-painter'
import { readTemplateFrames } from '../template'

/** What is free on the page that such a slide will get, and how the house writes its titles. */
export async function roomForHtml({ template }: JobPayload<'room'>): Promise<JobResult<'room'>> {
  const page = pageLike(template.size)
  const painter = new GroundPainter(page, template.media)
  const frames = await readTemplateFrames(template, page, under => painter.on(deckThemes.clarity, under))
  const slide: SlideSpec = { layout: 'html', title: 'Title', html: '' }
  const frame = chooseFrame(slide, frames)
  const { x, w, bottom } = contentFrameOf(slide, frame, page)
  return frame.body ? { x, y: frame.body.y, w, h: bottom - frame.body.y, titles: frames.colors?.title } : null
}
