import type { FrameBox } from '../../../shared/slides/template-frames'
import { bottomOf, rightOf } from '../layouts/pieces/geometry'
import type { Places } from './placeholders'

/** It is for one line between the title and what stands below. */
export function isUnder(box: FrameBox | undefined, { title, body }: Places): boolean {
  if (!box || !title || box.turn || title.turn) return false
  const isLine = box.h < 0.5 * (body?.h ?? Infinity) && box.h < 4 * (box.size ?? 18)
  return isLine && box.w > 0.4 * title.w && box.y > title.y + 0.4 * title.h && bottomOf(box) < (body?.y ?? 0) + 12
}

/** It is for the chapter or the topic, on a line right above the title. */
export function isOver(box: FrameBox | undefined, { title }: Places): boolean {
  if (!box || !title || box.turn || title.turn) return false
  const isLine = box.h < 3 * (box.size ?? 18) && box.w > 0.2 * title.w && Math.abs(box.x - title.x) < 12
  return isLine && bottomOf(box) < title.y + 0.2 * title.h && bottomOf(box) > title.y - 2 * box.h
}

/** It is for a few small words level with the title, outside the column of that and the content. */
export function isBeside(box: FrameBox | undefined, { title, body }: Places, ofMaster: FrameBox | undefined): boolean {
  const content = body ?? ofMaster
  if (!box || !title || !content || box.turn || title.turn) return false
  const isOutside = [title, content].every(({ x, w }) => rightOf(box) <= x || box.x >= x + w)
  const isSmall = box.w < 0.5 * title.w && (box.size ?? 18) < (title.size ?? 0)
  return isOutside && isSmall && Math.abs(box.y - title.y) < title.h && box.h < 0.3 * content.h
}

/** A few words under a title that stands beside the content are none of that: its own room is free. */
export function isInColumnOfTitle({ title, body }: Places, content: FrameBox | undefined): boolean {
  if (!title || !body || !content || content.w < 1.5 * body.w) return false
  return [title, body].every(({ x, w }) => x + w <= content.x || x >= rightOf(content))
}

/** It is for those few words. */
export function isAside(box: FrameBox | undefined, { title, body }: Places, ofMaster: FrameBox | undefined): boolean {
  const isBelow = !!box && !!title && !box.turn && !title.turn && box.y > title.y + 0.5 * title.h
  return isBelow && [body, ofMaster].some(content => isInColumnOfTitle({ title, body: box }, content))
}
