// Where a title stands, and the words that go with it.
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template'
import {
  areaOf,
  bottomOf,
  boxOf,
  isAlongSide,
  middleDown,
  overlapOf,
  rightOf,
  seenBox,
} from '../../layouts/pieces/geometry'
import { forLargeWords } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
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

/** Where a rule runs through the place of a title, a line of it stands where the template has it, or else just above the rule. */
export function overRule(
  clear: FrameBox | undefined,
  { role, title: own }: Pick<TemplateFrame, 'role' | 'title'>,
): FrameBox | undefined {
  if (role !== 'content' || !clear || !own || own.turn || own.anchor === 'top') return clear
  const end = bottomOf(clear)
  if (clear.y > own.y + 1 || end > bottomOf(own) - 4) return clear
  const line = 1.2 * (own.size ?? 28)
  const middle = middleDown(own)
  if (own.anchor !== 'bottom' && middle + line / 2 <= end)
    return { ...clear, y: 2 * middle - end, h: 2 * (end - middle) }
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
  const isNear = (x: number) => Math.abs(x - title.x) < 12
  const rules = under.flatMap(one => {
    const { x, y, w, h } = one.t === 'line' ? { x: one.x1, y: one.y1, w: one.x2 - one.x1, h: one.y2 - one.y1 } : one
    const isBetween = Math.abs(h) < 8 && y > title.y + 0.5 * title.h && y <= body.y + 4
    return isBetween && w > 0.7 * body.w ? { x, w } : []
  })
  // A mark may stand before the title, and the body under both.
  if (rules.some(rule => Math.abs(rule.x - body.x) < 5)) return undefined
  // A title may end before a logo, while the content goes as near to the right edge as to the left one.
  const whole = { x: title.x, w: Math.max(rightOf(title), rightOf(body) + body.x - title.x) - title.x }
  const { x, w } = rules.find(rule => isNear(rule.x)) ?? whole
  const shift = Math.abs(body.x - x)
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
  const line = Math.min(title.h, pitch)
  const room = { ...boxOf(title), y: bottomOf(title), h: body.y - 10 - bottomOf(title) }
  if (title.turn || title.h > 1.7 * pitch || title.h + room.h < 1.6 * pitch || room.h < 0.5 * pitch) return title
  if (!isFree(room, under, ground)) return title
  // A single line stays where it was.
  const above = (title.h - line) * { top: 0, middle: 0.5, bottom: 1 }[title.anchor ?? 'middle']
  return { ...title, y: title.y + above, h: title.h - above + room.h, anchor: 'top' }
}

/** Nothing is drawn there, not even a line that is too thin to be seen in the ground. */
function isFree(room: Box, under: SlideElement[], ground: Ground): boolean {
  const isDrawnIn = under.some(one => {
    const box = one.t === 'line' ? { x: one.x1, y: one.y1 - 1, w: one.x2 - one.x1, h: 2 } : one
    const isGround = one.t !== 'image' && areaOf(box) >= 0.5 * areaOf(ground.page)
    return !isGround && areaOf(overlapOf(box, room)) > 0
  })
  return !isDrawnIn && ground.evenness(room) >= 0.99
}

/** A long title may take a line more than its box holds, from the free ground over it or from the body's room. */
export function withSpare(title: FrameBox, body: Box, { under }: TemplateFrame, ground: Ground): FrameBox {
  const pitch = 1.22 * (title.size ?? 28)
  if (title.turn || isAlongSide(title) || body.y < title.y + 0.5 * title.h) return title
  const free = ground.withRoomAbove(title, pitch + footGap, 0)
  const y = Math.min(title.y, Math.max(0.045 * ground.page.h, free.y + footGap))
  const above = { ...boxOf(title), y, h: title.y - y }
  const below = { ...boxOf(title), y: bottomOf(title), h: Math.max(0, body.y - bottomOf(title)) + pitch }
  const heightOf = (room: Box) => (isFree(room, under, ground) ? room.h : 0)
  return { ...title, spare: { above: heightOf(above), below: Math.max(0, heightOf(below) - 10) } }
}

/** The same with its body up to what stands over it, where the template leaves more air than a full slide can have. */
export function withHigherBody(frame: TemplateFrame, ground: Ground): TemplateFrame | undefined {
  const { title, body, under } = frame
  if (!title || !body || title.turn || isAlongSide(title)) return undefined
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
  { role, title: own, sub }: TemplateFrame,
  ground: Ground,
  card?: Box,
): FrameBox | undefined {
  const pitch = 1.22 * (title?.size ?? 40)
  const most = title?.anchor === 'middle' ? 1.8 * pitch : 2 * pitch
  if (!title || role === 'content' || (own?.h ?? 0) > Math.max(80, most) || isAbove(sub, title)) return title
  if (sub && isBeside(sub, title)) return title
  const line = Math.min(title.h, pitch)
  const below = (title.h - line) * { top: 1, middle: 0.5, bottom: 0 }[title.anchor ?? 'bottom']
  const free = ground.withRoomAbove(title, 110)
  // What ended the free room there is drawn, but for the page's edge.
  const above = free.y > 32 ? free.y + inCard : free.y
  const y = Math.min(title.y, Math.max(above, (card?.y ?? 0) + inCard))
  return { ...title, y, h: bottomOf(free) - y - below, anchor: 'bottom' }
}

/** PowerPoint's own sections have the text over the title. */
function isAbove(sub: FrameBox | undefined, title: FrameBox): boolean {
  return !!sub && sub.y < title.y && bottomOf(sub) < title.y + 0.3 * title.h
}

/** Some covers have a line between the title and the words at its side. */
function isBeside(sub: Box, title: Box): boolean {
  const isApart = sub.x > rightOf(title) - 20 || rightOf(sub) < title.x + 20
  return isApart && sub.y < bottomOf(title) && bottomOf(sub) > title.y
}

function underSlant(sub: FrameBox, title: Box): FrameBox {
  if (isAlongSide(title)) return sub
  const y = Math.max(sub.y, bottomOf(title))
  return { ...sub, y, h: Math.max(leastSub, bottomOf(sub) - y), anchor: 'top' }
}

/** Where a title ends, or the line that is drawn close under it. */
function underRule(title: FrameBox, under: SlideElement[]): number {
  const ends = under.flatMap(one => {
    const { x, y, w, h } = one.t === 'line' ? { x: one.x1, y: one.y1, w: one.x2 - one.x1, h: one.y2 - one.y1 } : one
    const isClose = y >= bottomOf(title) - 4 && y < bottomOf(title) + 24
    return isClose && w > 60 && Math.abs(h) <= 12 && x < rightOf(title) && x + w > title.x ? y + h : []
  })
  return Math.max(bottomOf(title), ...ends)
}

/**
 * A place for the words that go with a title: their own, else below it, closer to it, above, or in its box if that is
 * high. With it comes the room of them all, where they stand below each other.
 */
export function besideTitle(
  heading: FrameBox,
  { sub: own, under }: TemplateFrame,
  ground: Ground,
  card?: Box,
): [title: FrameBox, sub?: FrameBox, room?: Box] {
  const isAsWide = (box: Box) => Math.abs(box.x - heading.x) < 20 && Math.abs(box.w - heading.w) < 40
  // In boxes alike, a title at the left over words in the middle is an oversight.
  const aligned = own?.align === 'c' && isAsWide(own) ? { ...heading, align: own.align } : heading
  // A cover of nothing but a title may give it the whole page.
  const most = 0.6 * ground.page.h
  const isWhole = !own && !heading.turn && heading.y < 0.3 * most && bottomOf(heading) > ground.page.h - leastSub
  const title = isWhole ? { ...aligned, h: most - heading.y, anchor: 'bottom' as const } : aligned
  if (title.turn) return [title, own && (own.turn ? own : underSlant(own, seenBox(title)))]
  if (title.hasSpeaker) {
    const { hasSpeaker, typeface, ...rest } = title
    const room = { ...boxOf(title), h: Math.min(bottomOf(title), ground.page.h - 24) - title.y }
    return [title, { ...rest, y: title.y + leastSub, h: room.h - leastSub }, room]
  }
  // On their highlight, words are clear of anything.
  if (own?.highlight) return [title, own]
  if (own && isBeside(own, title))
    return [
      { ...title, anchor: 'middle' },
      { ...own, anchor: 'middle' },
    ]
  if (own && isAbove(own, title))
    return [title, { ...own, h: Math.min(bottomOf(own), title.y - 4) - own.y, anchor: 'bottom' }]
  const small = { ...title, size: undefined, bold: false, caps: false, highlight: undefined }
  const below: FrameBox = { ...small, y: underRule(title, under) + 10, h: leastSub, anchor: 'top' }
  const isFree = own && areaOf(overlapOf(own, title)) < 0.15 * areaOf(own)
  const ownPlace = isFree && { ...own, y: own.y > title.y ? Math.max(own.y, bottomOf(title) + 4) : own.y }
  const places = (ownPlace ? [ownPlace, below] : [below]).map((place): FrameBox => {
    // Under a title at the left, words in the middle were left so by a program.
    const isStray = place.align === 'c' && title.align === 'l' && Math.abs(place.x - title.x) < 20
    const align = (title.align === 'c' && isAsWide(place)) || isStray ? title.align : (place.align ?? title.align)
    // Only the words have to be clear of things, and a line of them is rarely full.
    const start = startOf({ ...place, align })
    const free = ground.clearBelow(start, 150)
    const ends = [bottomOf(free), ...(card && place.y < bottomOf(card) - 20 ? [bottomOf(card)] : [])]
    // The tip of a logo and a thin line are too small to be seen in the ground.
    const small = under.filter(one => one.t === 'image' || (one.t !== 'line' && one.h <= 12))
    for (const one of small.flatMap(one => ('y' in one ? one : [])))
      if (one.y > place.y + 20 && one.x < rightOf(start) && rightOf(one) > start.x) ends.push(one.y - 6)
    const end = Math.min(...ends) - inCard
    // Where the template writes close to the edge of the page, so may we.
    const isAtEdge = place === ownPlace && !!own && bottomOf(own) > end && end > ground.page.h - 32
    // Nor does a thin line of a drawing that reaches into its place take a line from it.
    const isNearlyFree = place === ownPlace && !!own && own.h < 80 && ground.evenness(startOf(own)) >= 0.93
    const last = isAtEdge
      ? Math.min(bottomOf(own), ground.page.h - 16)
      : isNearlyFree
        ? Math.max(end, bottomOf(own))
        : end
    return { ...place, align, h: last - place.y }
  })
  const [first = below] = places
  const whole = { ...boxOf(title), h: bottomOf(first) - title.y }
  const room = ground.evenness(whole) >= plain ? whole : undefined
  const fit = places.find(
    (place, i) => place.h >= leastSub - 4 && ((i === 0 && !!ownPlace) || ground.evenness(place) >= plain),
  )
  if (fit)
    return [
      title,
      ownPlace && fit === first ? asWideAs(title, fit, under, ground) : fit,
      fit === first ? room : undefined,
    ]
  const least = 1.22 * (title.size ?? 40) + leastSub
  // A line right under the last of the words would look like their own.
  if (room && room.h >= least) return [title, first, { ...room, h: Math.max(least, room.h - footGap) }]
  // Under words on a photograph there is more of it.
  const isClear = ground.readable(title.color ?? '', below, forLargeWords) >= 0.9
  if (isClear && ground.readable(ground.main(below), below, 1.1) > 0.3)
    return [title, { ...below, h: Math.max(leastSub, first.h) }]
  // On a photograph all over, the designer has seen where both stand.
  const isOnPhotograph = under.some(
    one => one.t === 'image' && areaOf(overlapOf(one, ground.page)) > 0.9 * areaOf(ground.page),
  )
  if (ownPlace && isOnPhotograph && bottomOf(ownPlace) <= ground.page.h) return [title, ownPlace]
  const above: FrameBox = { ...small, y: title.y - 90, h: 80, anchor: 'bottom' }
  if (title.h < 80 && above.y > 10 && ground.evenness(above) >= plain) return [title, above]
  const h = 0.55 * title.h
  return [
    { ...title, h, anchor: 'bottom' },
    { ...small, y: title.y + h + 6, h: title.h - h, anchor: 'top' },
  ]
}

/** Under the title, a box that was just wide enough for the old names reaches as far as that does, where nothing is drawn. */
function asWideAs(title: FrameBox, box: FrameBox, under: SlideElement[], ground: Ground): FrameBox {
  if (box.turn || box.y < title.y || box.w > 0.6 * title.w) return box
  const { align = 'l' } = box
  const left = Math.max(0, box.x - title.x)
  const right = Math.max(0, rightOf(title) - rightOf(box))
  const even = Math.min(left, right)
  const [before, after] = align === 'c' ? [even, even] : align === 'r' ? [left, 0] : [0, right]
  const wide = { ...box, x: box.x - before, w: box.w + before + after }
  return isFree(wide, under, ground) ? wide : box
}
