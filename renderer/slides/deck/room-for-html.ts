import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { readTemplateFrames } from '../template'

/** What is free on the page that such a slide will get, and how the house writes its titles. */
export async function roomForHtml({ template }: JobPayload<'room'>): Promise<JobResult<'room'>> {
  const { title, body } = readTemplateFrames(template).content
  return body ? { x: body.x, y: body.y, w: body.w, h: body.h, titles: title?.color } : null
}
