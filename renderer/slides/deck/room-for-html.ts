/*
 * Finds out which boxes of a template can take words once what is drawn beneath them has been
 * painted. templateFacts reports typeface names and the free body box for a job.
 * framesWithFreeRoom reads the frames twice, with and without the template's slides, and the
 * content frame decides which reading serves cover, section and end.
 */
import type { JobPayload, JobResult } from '../../../shared/slides/jobs'
import { pageLike, type TemplateParts } from '../../../shared/slides/template'
import type { FrameBox, TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { boxOf, rightOf } from '../layouts/pieces/geometry'
import { layers } from '../layouts/pieces/shapes'
import type { Ground } from '../look/ground'
import { GroundPainter } from '../look/ground-painter'
import { readTemplateFrames } from '../template'
import { templateTheme } from './template-theme'

export async function templateFacts({ template }: JobPayload<'template:facts'>): Promise<JobResult<'template:facts'>> {
  const painter = new GroundPainter(pageLike(template.size), template.media)
  const { content, fonts } = await framesWithFreeRoom(template, painter)
  const typefaces = [fonts.head, fonts.body].map(({ latin, ea }) => [ea, latin].filter(Boolean).join(' / '))
  return { typefaces: typefaces.filter(Boolean), free: content.body && boxOf(content.body) }
}

/**
 * The room for words ends where the company has drawn something. A page of the old talk on which none can be read gives way to
 * the layout for such pages.
 */
export async function framesWithFreeRoom(template: TemplateParts, painter: GroundPainter): Promise<TemplateFrames> {
  const onSlides = readTemplateFrames(template)
  const onLayouts = readTemplateFrames({ ...template, slides: [] })
  const theme = templateTheme({ theme: 'clarity', title: '', slides: [] }, onSlides)
  // Frames are painted one at a time, in the order given, until one takes words in both its title
  // and its body, as far as it has them. The subtitle is narrowed but never decides. With no such
  // frame the result is undefined.
  async function firstLegible(...frames: (TemplateFrame | undefined)[]): Promise<TemplateFrame | undefined> {
    for (const frame of frames) {
      if (!frame) continue
      const { title, body, sub, under, part } = frame
      const ground = await painter.beneathWords({ els: layers(under, title?.plate), part }, theme)
      if ([title, body].some(place => place && !ground.takesWords(place))) continue
      const [freeTitle, freeBody, freeSub] = [title, body, sub].map(place => place && freeIn(place, ground))
      return { ...frame, title: freeTitle, body: freeBody, sub: freeSub }
    }
  }
  const own = await firstLegible(onSlides.content)
  // If neither reading is legible, the layout's content frame is used with its boxes as they were,
  // not cut to the free room.
  const content = own ?? (await firstLegible(onLayouts.content)) ?? onLayouts.content
  const frames = own ? onSlides : onLayouts
  return {
    ...frames,
    content,
    cover: (await firstLegible(frames.cover, onLayouts.cover)) ?? coverLike(content),
    section: await firstLegible(frames.section),
    end: await firstLegible(frames.end),
  }
}

/** Where there is none, a cover is a page with large words in the room for content. */
function coverLike({ title, body, ...frame }: TemplateFrame): TemplateFrame | undefined {
  if (!title || !body) return undefined
  // The title's type settings move into the body's box, at 55% of its height: a body 300 high
  // gives a title box of 165. The body itself is left out of the new frame.
  const place = { ...title, ...boxOf(body), h: 0.55 * body.h, color: body.color, plate: undefined }
  return { ...frame, role: 'cover', title: { ...place, size: 40, anchor: 'bottom' } }
}

function freeIn(place: FrameBox, ground: Ground): FrameBox {
  const room = ground.freeRoom(place)
  // What stands in the middle stays there.
  const aside = place.align === 'c' ? Math.max(room.x - place.x, rightOf(place) - rightOf(room)) : 0
  // Both sides shrink by the larger loss. A centred box from 100 to 500 with free room from 150 to
  // 480 loses 50 and 20, so it becomes 150 to 450 and its middle stays at 300.
  return { ...place, ...room, ...(aside && { x: place.x + aside, w: place.w - 2 * aside }) }
}
