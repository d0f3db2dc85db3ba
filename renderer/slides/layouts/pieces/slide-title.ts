import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { fitPlaceholder } from './fit'
import { bottomOf, shareAbove, withGap } from './geometry'
import { type Caption, captionBlock } from './media'
import { ownTitle } from './own-title'
import { layers } from './shapes'
import { paragraph, textAt } from './text'

export interface SlideTitle {
  els: SlideElement[]
  /** Content may start below this. */
  bottom: number
}

export const tooLongForTemplate = 'the title is too long for its place in the template — shorten it'

/** The title's elements, and the room from `gap` below it to the bottom of the content frame. */
export function underTitle(text: string, gap: number, context: LayoutContext): [title: SlideElement[], room: Box] {
  const { x, w, bottom } = context.contentFrame
  if (context.top !== undefined) return [[], { x, y: context.top, w, h: bottom - context.top }]
  const title = slideTitle(text, context)
  const y = context.frame?.body ? title.bottom : title.bottom + gap
  return [title.els, { x, y, w, h: bottom - y }]
}

/** As under a title, and with a caption that is to stand `gap` below all else. */
export function overCaption(
  slide: { title: string; caption?: string },
  below: number,
  gap: number,
  context: LayoutContext,
): [title: SlideElement[], room: Box, caption: Caption] {
  const [title, room] = underTitle(slide.title, below, context)
  const caption = captionBlock(slide.caption, room.w, context)
  return [title, { ...room, h: room.h - withGap(gap, caption) }, caption]
}

/** Where a statement or a quotation stands. Its mark is beside it. */
export function roomForSentence(title: SlideTitle | undefined, { frame, contentFrame }: LayoutContext): Box {
  const y = frame?.body?.y ?? title?.bottom ?? 100
  return { x: contentFrame.x + 60, y, w: contentFrame.w - 120, h: contentFrame.bottom - y }
}

export function slideTitle(text: string, context: LayoutContext): SlideTitle {
  const box = context.frame?.title
  return box ? titleInTemplate(text, box, context) : ownTitle(text, context)
}

function titleInTemplate(text: string, box: FrameBox, context: LayoutContext): SlideTitle {
  const { theme, frame } = context
  const words = paragraph(text, theme.accent, { align: box.align })
  const fitIn = (lines: number) => fitPlaceholder(context, [words], box, [44, 16], lines)
  // Rather a little smaller than in two lines.
  const [one, two] = [fitIn(1), fitIn(2)]
  const [block, fits] = one[1] && one[0].size > 0.85 * two[0].size ? one : two
  if (!fits) context.warn(tooLongForTemplate)
  const color = box.color ?? theme.titleColor ?? theme.text
  const { anchor = 'middle' } = box
  const y = box.y + (box.h - block.h) * shareAbove[anchor]
  return {
    els: layers(box.plate && { ...box.plate }, textAt('Title', { ...block, valign: anchor }, box.x, y, color)),
    bottom: frame?.body?.y ?? bottomOf(box) + 2,
  }
}
