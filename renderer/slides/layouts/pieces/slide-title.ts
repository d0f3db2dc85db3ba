import type { DeckSpec } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { LayoutContext } from '../context'
import { fitPlaceholder, type Sizes } from './fit'
import { bottomOf, limited, withGap } from './geometry'
import { TextMeasurer } from './measurer'
import { type Caption, captionBlock } from './media'
import { ownTitle } from './own-title'
import { layers } from './shapes'
import { paragraph, textAt } from './text'

export const untitled = 'it has no title — write one'
export const tooLongForTemplate = 'the title is too long for its place in the template — shorten it'

/** The title's elements, and the room from `gap` below it to the bottom of the content frame. */
export function underTitle(text: string, gap: number, context: LayoutContext): [title: SlideElement[], room: Box] {
  const { x, w, bottom } = context.contentFrame
  if (context.top !== undefined) return [[], { x, y: context.top, w, h: bottom - context.top }]
  if (!text) context.warn(untitled)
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
export function roomForSentence(title: { bottom: number } | undefined, { frame, contentFrame }: LayoutContext): Box {
  const y = frame?.body?.y ?? title?.bottom ?? 100
  return { x: contentFrame.x + 60, y, w: contentFrame.w - 120, h: contentFrame.bottom - y }
}

/** Content may start below its `bottom`. Without words there is neither a place for them nor an ornament. */
export function slideTitle(text: string, context: LayoutContext): ReturnType<typeof ownTitle> {
  const { theme, frame } = context
  const box = frame?.title
  const bottom = frame?.body?.y ?? (box ? bottomOf(box) + 2 : 20)
  if (!text) return { els: [], bottom }
  if (!box) return ownTitle(text, context)
  const [block] = fitTitle(text, box, 2, context)
  if (block.size < (box.size ?? 0)) context.warn(tooLongForTemplate)
  const title = textAt('Title', block, block.x, block.y, box.color ?? theme.titleColor ?? theme.text)
  return { els: layers(box.plate && { ...box.plate, name: 'Title Block' }, title), bottom }
}

const fitTitle = (text: string, box: FrameBox, lines: number, { m, theme }: Pick<LayoutContext, 'm' | 'theme'>) =>
  fitPlaceholder({ m }, [paragraph(text, theme.accent, { align: box.align })], box, [44, 16], lines)

/** All titles of a deck are as large as the longest can be. One that is much longer than most has to be shortened. */
export function joinTitles({ slides }: DeckSpec, box: FrameBox, theme: LayoutContext['theme']): Sizes {
  const { size: from = 28 } = box
  const m = new TextMeasurer(theme)
  const sizes = slides.slice(slides.length > 1 ? 1 : 0).flatMap(({ layout, title }) => {
    if (!title || ['section', 'image', 'end'].includes(layout)) return []
    const [one = 0, two = 0] = [1, 2].map(lines => fitTitle(title, box, lines, { m, theme })[0].size)
    // Rather a little smaller than in two lines.
    return one > 0.85 * two ? one : two
  })
  m.done()
  const [usual = from] = sizes.sort((one, other) => one - other).slice(sizes.length >> 1)
  box.size = limited(sizes.find(size => size > 0.8 * usual) ?? from, Math.floor(0.7 * from), 44)
  return { from, to: box.size }
}
