import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame, TitleTag } from '../../../../shared/slides/template-frames'
import { boxOf, liesInside, middleAcross, rightOf, rowIn } from '../../layouts/pieces/geometry'
import { type Ground, grain } from '../../look/ground'

/** Between the words and the end of their tag. */
const air = 12

/**
 * A tag is drawn for the titles, and a plain one may become longer for them. Though their place may be as wide as the page,
 * a title that begins on the tag has its room there.
 */
export function withTitleOnTag(frame: TemplateFrame, ground: Ground): TemplateFrame {
  const { title, body = title, under } = frame
  const drawn = title && under.findLast(one => isTagOf(title, one, ground))
  if (!title || !body || !drawn) return frame
  const tag = boxOf(drawn)
  const most = Math.max(rightOf(title), rightOf(body))
  const longer = title.align === 'c' ? undefined : longerTag(tag, most, ground)
  if (rightOf(title) <= rightOf(tag) + air) return { ...frame, title: { ...title, tag: longer } }
  const x = title.align === 'c' ? tag.x + air : title.x
  const onTag = { ...title, x, y: tag.y, w: rightOf(tag) - air - x, h: tag.h, anchor: 'middle' as const }
  return { ...frame, title: { ...onTag, isBetween: true, tag: longer } }
}

/** The title begins on it. */
function isTagOf(title: FrameBox, one: SlideElement, ground: Ground): boolean {
  const { size = 28, align = 'l', turn } = title
  if (turn || align === 'r' || (one.t !== 'rect' && one.t !== 'draw')) return false
  const isForLine = one.h >= size && one.h < 3 * size && one.w > 5 * size && one.w < 0.9 * ground.page.w
  const line = rowIn(title, 0.7 * size, title.anchor ?? 'middle')
  const start = { ...line, x: align === 'c' ? middleAcross(line) - size : line.x, w: 2 * size }
  return isForLine && liesInside(start, one, 2) && isSeen(one, ground)
}

function isSeen(tag: Box, ground: Ground): boolean {
  return colorDistance(ground.main(endOf(tag)), ground.main(besideEnd(tag, 2 * air))) > 20
}

/** One whose end is neither round nor pointed, as far as nothing is drawn beside it. */
function longerTag(tag: Box, most: number, ground: Ground): TitleTag | undefined {
  const fill = ground.main(tag)
  if (ground.evenness(endOf(tag)) < 0.98 || ground.main(endOf(tag)) !== fill) return undefined
  const lengths = Array.from({ length: Math.floor((most - rightOf(tag)) / grain) }, (_, i) => (i + 1) * grain)
  const length = lengths.findLast(length => ground.evenness(besideEnd(tag, length + 2 * air)) >= 0.999)
  return length ? { box: tag, fill, most: rightOf(tag) + length } : undefined
}

const endOf = (tag: Box): Box => ({
  x: rightOf(tag) - 2 * air,
  y: tag.y + grain,
  w: 2 * air - grain,
  h: tag.h - 2 * grain,
})

const besideEnd = (tag: Box, w: number): Box => ({ ...tag, x: rightOf(tag) + grain, w })
