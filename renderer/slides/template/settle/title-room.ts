// Where a title stands.
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  boxOf,
  grown,
  isAlongSide,
  middleDown,
  overlapOf,
  rightOf,
  rowIn,
} from '../../layouts/pieces/geometry'
import { type Ground, grain } from '../../look/ground'
import { footGap, inCard } from './body-room'

export const leastSub = 48

/** From this evenness on, words have the ground for themselves. */
export const plain = 0.85

/** Words begin, or have their middle, where the template has it: of a title's box only the far end can be taken away. */
export function fromStart(clear: FrameBox | undefined, own: FrameBox | undefined): FrameBox | undefined {
  if (!clear || !own) return clear
  const [left, right] = [clear.x - own.x, rightOf(own) - rightOf(clear)]
  const most = Math.min(Math.max(left, right), 0.3 * own.w)
  const [x, end] = { l: [0, right], r: [left, 0], c: [most, most] }[own.align ?? 'l'] as [number, number]
  return { ...clear, x: own.x + x, w: own.w - x - end }
}

/**
 * What has its middle in its place keeps it: something in the way at one end takes as much from the other. A cover loses no
 * line for that, as its title may be long, and a quote needs all its room.
 */
export function aroundMiddle(
  clear: FrameBox | undefined,
  { role, title: own }: Pick<TemplateFrame, 'role' | 'title'>,
): FrameBox | undefined {
  if (!clear || !own || own.turn || own.anchor !== 'middle' || role === 'quote') return clear
  // A single line needs no room over and under its letters.
  const [line, middle] = [(role === 'content' ? 1 : 1.2) * (own.size ?? 28), middleDown(own)]
  const half = Math.min(middle - clear.y, bottomOf(clear) - middle)
  const lines = role === 'content' ? 1 : Math.max(1, Math.floor(clear.h / line))
  return 2 * half >= lines * line ? { ...clear, y: middle - half, h: 2 * half } : clear
}

/** What lies at one side of centred words takes as much from the other: they rather have a line less. */
export function asWide(box: FrameBox, ground: Ground): FrameBox {
  const clear = fromStart({ ...box, ...ground.clearPart(box) }, box)
  if (box.align !== 'c' || box.turn || !clear || clear.w > 0.8 * box.w) return box
  const heights = [0.9, 0.8, 0.7, 0.6, 0.5].map(share => share * box.h).filter(h => h >= leastSub)
  const h = heights.find(h => ground.evenness({ ...box, h }) >= 0.998)
  return h ? { ...box, h } : box
}

/**
 * The last line of a title that stands at the end of its box keeps its place, close to what follows it: what reaches into
 * that takes from the length of the lines.
 */
export function onLastLine(
  clear: FrameBox | undefined,
  { role, title: own }: Pick<TemplateFrame, 'role' | 'title'>,
  ground: Ground,
): FrameBox | undefined {
  if (role === 'content' || role === 'quote' || !clear || !own || own.turn || own.anchor !== 'bottom') return clear
  const [end, line] = [bottomOf(own), 1.22 * (own.size ?? 40)]
  if (bottomOf(clear) > end - 8) return clear
  const { x, w, h } = ground.clearPart({ ...boxOf(own), y: end - line, h: line })
  if (w >= 0.6 * own.w && h >= 0.8 * line) return { ...clear, x, w, h: end - clear.y }
  return clear.h < 0.8 * line ? { ...clear, ...boxOf(own) } : clear
}

/** Where a rule runs through the place of a title, and no line of it fits where the template has it, that stands just above the rule. */
export function overRule(
  clear: FrameBox | undefined,
  { role, title: own }: Pick<TemplateFrame, 'role' | 'title'>,
): FrameBox | undefined {
  if (role !== 'content' || !clear || !own || own.turn || own.anchor === 'top') return clear
  const end = bottomOf(clear)
  if (clear.y > own.y + 1 || end > bottomOf(own) - 4) return clear
  const line = 1.2 * (own.size ?? 28)
  const y = Math.min(clear.y, Math.max(leastMargin, end - line))
  return { ...clear, y, h: end - y, anchor: 'bottom' }
}

/** Where the body begins a little beside the title, what has visible edges takes those of the rule under it, or its own. */
export function inLineWithTitle(
  body: Box,
  { title, under }: TemplateFrame,
  ground: Ground,
): Pick<Box, 'x' | 'w'> | undefined {
  if (!title || title.turn || isAlongSide(title) || (title.align ?? 'l') !== 'l') return undefined
  // Some titles stand at the very edge of the page, where a table would look cut off.
  if (title.x < 0.02 * ground.page.w && body.x > title.x) return undefined
  const isNear = (x: number) => Math.abs(x - title.x) < 12
  const rules = under.flatMap(one => {
    const { x, y, w, h } = boxOf(one)
    const isBetween = h < 8 && y > title.y + 0.5 * title.h && y <= body.y + 4
    return isBetween && w > 0.7 * body.w ? { x, w } : []
  })
  // A mark may stand before the title, and the body under both.
  const marks = under
    .map(boxOf)
    .filter(one => rightOf(one) <= title.x && overlapOf({ ...one, x: title.x }, title).h > 0)
  if ([...rules, ...marks].some(({ x }) => Math.abs(x - body.x) < 5)) return undefined
  // A title may end before a logo, while the content goes as near to the right edge as to the left one.
  const even = Math.min(rightOf(body) + body.x, ground.page.w) - title.x
  const whole = { x: title.x, w: Math.max(rightOf(title), even) - title.x }
  const { x, w } = rules.find(rule => isNear(rule.x)) ?? whole
  const shift = Math.abs(body.x - x)
  const more = { ...boxOf(body), x: rightOf(body), w: rightOf(title) - rightOf(body) }
  const margin = Math.min(0.6 * title.x, 0.04 * ground.page.w)
  const isForLines = shift < 5 && more.w > 0.08 * ground.page.w && ground.page.w - rightOf(title) > margin
  // A column no wider than lines should be is too narrow for boxes and tables.
  if (isForLines && isFree(more, under, ground)) return { x: body.x, w: rightOf(title) - body.x }
  if (shift < 5 || shift > 60 || w < 0.7 * body.w) return undefined
  return ground.evenness({ ...body, x, w }) >= plain ? { x, w } : undefined
}

/** What was written by hand on an old slide, or lost its size in another program, is made a title. */
export function asHeading({ role, title, body, under }: TemplateFrame, { page }: Ground): FrameBox | undefined {
  if (!title || title.turn) return title
  const h = Math.min(title.h, page.h - 24 - title.y)
  const { size = 0 } = title
  if (role !== 'content') return { ...title, h, size: size < 20 ? undefined : size }
  const least = 1.35 * (body?.size ?? 0)
  const isSmall = size < (size < 18 ? 1.1 : 0.8) * (body?.size ?? 0)
  const own = size > 0 && isSmall ? { ...title, size: least, h: Math.max(h, 1.3 * least) } : title
  return underLogos(own, under, page)
}

/** Slides that never had a title may have logos where their layout has the place for it. */
function underLogos(title: FrameBox, under: SlideElement[], page: Box): FrameBox {
  const middle = { ...title, x: title.x + 0.2 * title.w, w: 0.6 * title.w }
  const logos = under.flatMap(one => (one.t === 'image' && one.h > 12 && areaOf(one) < 0.1 * areaOf(page) ? [one] : []))
  // At either end, they leave room for words beside them.
  const inWay = logos.filter(logo => areaOf(overlapOf(middle, logo)) > 0.3 * areaOf(logo))
  const y = Math.max(0, ...inWay.map(bottomOf)) + inCard
  if (inWay.length === 0 || y > 0.25 * page.h) return title
  return { ...title, y, h: Math.max(1.3 * (title.size ?? 28), bottomOf(title) - y), anchor: 'top' }
}

export function startOf(box: FrameBox): Box {
  return { ...box, x: box.x + { l: 0, c: 0.25, r: 0.5 }[box.align ?? 'l'] * box.w, w: box.w / 2 }
}

/** Over free room, as where a layout has a place for a line under it, a title whose box holds one line may take a second. */
export function downTo(body: Box, title: FrameBox, { under }: TemplateFrame, ground: Ground): FrameBox {
  const pitch = 1.22 * (title.size ?? 28)
  const room = { ...boxOf(title), y: bottomOf(title), h: body.y - 10 - bottomOf(title) }
  if (title.turn || title.h > 1.7 * pitch || title.h + room.h < 1.6 * pitch || room.h < 0.5 * pitch) return title
  if (!isFree(room, under, ground)) return title
  // A single line stays where it was.
  const { y } = rowIn(title, pitch, title.anchor ?? 'middle')
  return { ...title, y, h: bottomOf(room) - y, anchor: 'top' }
}

const drawnBox = (one: SlideElement): Box => (one.t === 'line' ? grown(boxOf(one), 1) : one)

/** Nothing is drawn there, not even a line that is too thin to be seen in the ground. */
export function isFree(room: Box, under: SlideElement[], ground: Ground): boolean {
  const isDrawnIn = under.some(one => {
    const box = drawnBox(one)
    const isGround = one.t !== 'image' && areaOf(box) >= 0.5 * areaOf(ground.page)
    return !isGround && areaOf(overlapOf(box, room)) > 0
  })
  return !isDrawnIn && ground.evenness(room) >= 0.99
}

/**
 * A long title may take a line more than its box holds, from the ground over it or from the body's room: as far as nothing
 * begins there that doesn't lie under the title already.
 */
export function withSpare(title: FrameBox, body: Box, { under }: TemplateFrame, ground: Ground): FrameBox {
  const pitch = 1.22 * (title.size ?? 28)
  const isUnderBody = bottomOf(body) <= title.y + 1
  if (title.turn || isAlongSide(title) || (!isUnderBody && body.y < title.y + 0.5 * title.h)) return title
  const own = reachOf(title)
  const others = under.filter(one => areaOf(overlapOf(drawnBox(one), own)) === 0)
  const evenness = ground.evenness(own)
  const least = evenness > 0.9 ? Math.min(0.99, evenness - 0.01) : 0.99
  const isOnSameGround = (more: Box) => {
    const y = Math.min(own.y, more.y)
    return (
      ground.evenness({ ...own, y, h: own.h + more.h }) >= least &&
      !others.some(one => areaOf(overlapOf(drawnBox(one), more)) > 0)
    )
  }
  const farthest = (most: number, roomOf: (h: number) => Box) => {
    for (let h = most; h > 0; h -= grain) if (isOnSameGround(roomOf(h))) return h < most ? Math.max(0, h - footGap) : h
    return 0
  }
  const over = title.y - (isUnderBody ? bottomOf(body) + 6 : 0.045 * ground.page.h)
  const above = farthest(over, h => ({ ...own, y: own.y - h, h }))
  const most = isUnderBody ? 0 : Math.max(0, body.y - bottomOf(title)) + pitch - 10
  return { ...title, spare: { above, below: farthest(most, h => ({ ...own, y: bottomOf(own), h })) } }
}

/** Lines that are broken to be alike don't go to the ends of their place. */
function reachOf(title: FrameBox): Box {
  const { x, y, w, h, align = 'l' } = title
  return { x: x + { l: 0, c: 0.05, r: 0.1 }[align] * w, y, w: 0.9 * w, h }
}

/** The same with its body up to what stands over it, where the template leaves more air than a full slide can have. */
export function withHigherBody(frame: TemplateFrame, ground: Ground): TemplateFrame | undefined {
  const { title, body, under } = frame
  if (!title || !body || frame.isOnPanel || title.turn || isAlongSide(title)) return undefined
  const y = Math.max(ground.withRoomAbove(body, 80, 0, 0.999).y + footGap, bottomOf(title) + inCard)
  const gained = { ...boxOf(body), y, h: body.y - y }
  if (gained.h < 12 || !isFree(gained, under, ground)) return undefined
  return { ...frame, body: { ...body, y, h: bottomOf(body) - y } }
}

/**
 * The same with its body down to the foot: some templates leave room for a source or a message of the page there, which
 * would be a gap without them.
 */
export function withLowerBody(frame: TemplateFrame, ground: Ground): TemplateFrame {
  const { title, body, foot, num, under } = frame
  if (!title || !body || title.y > body.y) return frame
  const below = [foot, num].flatMap(one => (one && one.y >= bottomOf(body) ? one.y : []))
  const end = Math.min(ground.page.h - 28, ...below) - 18
  const gained = { ...boxOf(body), y: bottomOf(body), h: end - bottomOf(body) }
  return gained.h >= 36 && isFree(gained, under, ground) ? { ...frame, body: { ...body, h: end - body.y } } : frame
}

/** Between the page's edge and a title. */
const leastMargin = 18

/** On a page of its own, a title whose box holds one line grows upwards. */
export function roomier(
  title: FrameBox | undefined,
  { role, title: own, sub, mark }: TemplateFrame,
  ground: Ground,
  card?: Box,
): FrameBox | undefined {
  const pitch = 1.22 * (title?.size ?? 40)
  const most = title?.anchor === 'middle' ? 1.8 * pitch : 2 * pitch
  if (!title || role === 'content' || (own?.h ?? 0) > Math.max(80, most) || isAbove(sub, title)) return title
  if (sub && isBeside(sub, title)) return title
  const line = Math.min(title.h, pitch)
  // Over the words that follow it right below, a short one would leave a gap, but beside a number it begins with that.
  const gap = role === 'quote' || mark || !sub || !own ? pitch : sub.y - bottomOf(own)
  const isFollowed = gap >= -4 && gap < pitch
  const below = (title.h - line) * { top: isFollowed ? 0 : 1, middle: 0.5, bottom: 0 }[title.anchor ?? 'bottom']
  const free = ground.withRoomAbove(title, 110)
  // What ended the free room there is drawn, but for the page's edge.
  const above = free.y > 32 ? free.y + inCard : free.y
  const y = Math.min(title.y, Math.max(above, (card?.y ?? 0) + inCard))
  // On a ribbon, which has no room for another line over it, two smaller ones stand in its middle.
  if (title.anchor === 'middle' && title.y - y < 0.5 * pitch) return title
  return { ...title, y, h: bottomOf(free) - y - below, anchor: 'bottom' }
}

/** PowerPoint's own sections have the text over the title. */
export function isAbove(sub: FrameBox | undefined, title: FrameBox): boolean {
  return !!sub && sub.y < title.y && bottomOf(sub) < title.y + 0.3 * title.h
}

/** Some covers have a line between the title and the words at its side. */
export function isBeside(sub: Box, title: Box): boolean {
  const isApart = sub.x > rightOf(title) - 20 || rightOf(sub) < title.x + 20
  return isApart && sub.y < bottomOf(title) && bottomOf(sub) > title.y
}
