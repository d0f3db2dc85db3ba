// Where the words stand that go with the title of a cover, a section or an end.
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  boxOf,
  isAlongSide,
  limited,
  middleDown,
  overlapOf,
  rightOf,
  seenBox,
} from '../../layouts/pieces/geometry'
import { forLargeWords } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import { footGap, inCard } from './body-room'
import { isAbove, isBeside, isFree, leastSub, plain, startOf } from './title-room'

/** With them comes the room of all, where they stand below each other. */
type Places = [title: FrameBox, sub?: FrameBox, room?: Box]

interface Cover {
  title: FrameBox
  /** Where the template has those words. */
  own?: FrameBox
  under: SlideElement[]
  ground: Ground
  card?: Box
}

/** Their own place, else one below the title, closer to it, above, or in its box if that is high. */
export function besideTitle(heading: FrameBox, { sub: own, under }: TemplateFrame, ground: Ground, card?: Box): Places {
  const cover = { title: inWholePage(heading, own, ground.page), own, under, ground, card }
  return asDrawn(cover) ?? belowTitle(cover)
}

const isAsWide = (box: Box, title: Box) => Math.abs(box.x - title.x) < 20 && Math.abs(box.w - title.w) < 40

/** A cover of nothing but a title may give it the whole page. */
function inWholePage(heading: FrameBox, own: FrameBox | undefined, page: Box): FrameBox {
  // In boxes alike, a title at the left over words in the middle is an oversight.
  const title = own?.align === 'c' && isAsWide(own, heading) ? { ...heading, align: own.align } : heading
  const most = 0.6 * page.h
  const isWhole = !own && !heading.turn && heading.y < 0.3 * most && bottomOf(heading) > page.h - leastSub
  return isWhole ? { ...title, h: most - heading.y, anchor: 'bottom' } : title
}

/** Where both stand well as the template has them, or nearly so. */
function asDrawn({ title, own, ground: { page } }: Cover): Places | undefined {
  if (title.turn) return [title, own && (own.turn ? alongSlant(own, page) : underSlant(own, seenBox(title), page))]
  if (title.hasSpeaker) {
    const { hasSpeaker, typeface, ...rest } = title
    const room = { ...boxOf(title), h: Math.min(bottomOf(title), page.h - 24) - title.y }
    return [title, { ...rest, y: title.y + leastSub, h: room.h - leastSub }, room]
  }
  if (!own) return undefined
  // On their highlight or their own field, words are clear of anything.
  if (own.highlight || own.plate) return [title, own]
  if (isBeside(own, title))
    return [
      { ...title, anchor: 'middle' },
      { ...own, anchor: 'middle' },
    ]
  return isAbove(own, title)
    ? [title, { ...own, h: Math.min(bottomOf(own), title.y - 4) - own.y, anchor: 'bottom' }]
    : undefined
}

/** A line that lies parallel to its title becomes a place for several, as far as the page has room below. */
function alongSlant(sub: FrameBox, page: Box): FrameBox {
  const { turn = 0 } = sub
  if (turn % 90 === 0) return sub
  const angle = (turn * Math.PI) / 180
  const more = limited(page.h - footMargin - bottomOf(seenBox({ ...startOf(sub), turn })), 0, 70)
  const down = more / 2 + inCard
  const [x, y] = [sub.x - Math.sin(angle) * down, sub.y - more / 2 + Math.cos(angle) * down]
  return { ...sub, x, y, h: sub.h + more, anchor: 'top' }
}

function underSlant(sub: FrameBox, title: Box, page: Box): FrameBox {
  if (isAlongSide(title)) return sub
  const y = Math.max(sub.y, bottomOf(title))
  const end = Math.min(bottomOf(sub), page.h - footMargin)
  return { ...sub, y, h: Math.max(leastSub, end - y), anchor: 'top' }
}

/** Between the last of the words and the page's edge. */
const footMargin = 28

const asSmallWords = (title: FrameBox): FrameBox => ({
  ...title,
  size: undefined,
  bold: false,
  caps: false,
  highlight: undefined,
})

function belowTitle(cover: Cover): Places {
  const { title, own, under, ground } = cover
  const closer: FrameBox = {
    ...asSmallWords(title),
    y: underRule(title, under) + 10,
    h: leastSub,
    anchor: 'top',
  }
  const isApart = !!own && areaOf(overlapOf(own, title)) < 0.15 * areaOf(own)
  const ownPlace = isApart ? { ...own, y: own.y > title.y ? Math.max(own.y, bottomOf(title) + 4) : own.y } : undefined
  const places = [...(ownPlace ? [downToNext(ownPlace, cover, true)] : []), downToNext(closer, cover)]
  const [first = closer] = places
  const whole = { ...boxOf(title), h: Math.min(bottomOf(first), nextRule(title, under) - inCard) - title.y }
  const room = ground.evenness(whole) >= plain ? whole : undefined
  const isClear = (place: FrameBox) => (!!ownPlace && place === first) || ground.evenness(place) >= plain
  const fit = places.find(place => place.h >= leastSub - 4 && isClear(place))
  if (fit && fit !== first) return [title, fit]
  if (fit) {
    // On a band or a ribbon of its own, a title stays on that.
    const between = { ...boxOf(title), y: middleDown(title), h: fit.y - middleDown(title) }
    const isOnOwnBand = title.isBetween || ground.hasLevelEdge(between)
    return [title, ownPlace ? asWideAs(title, fit, under, ground) : fit, isOnOwnBand ? undefined : room]
  }
  const least = 1.22 * (title.size ?? 40) + leastSub
  // A line right under the last of the words would look like their own.
  if (room && room.h >= least) return [title, first, { ...room, h: Math.max(least, room.h - footGap) }]
  const seen = isOnPhotograph(closer, cover) ? { ...closer, h: Math.max(leastSub, first.h) } : asSeen(ownPlace, cover)
  return seen ? [title, seen] : overOrInTitle(title, ground)
}

/** Under words on a photograph there is more of it. */
function isOnPhotograph(place: FrameBox, { title, ground }: Cover): boolean {
  const isRead = ground.readable(title.color ?? '', place, forLargeWords) >= 0.9
  return isRead && ground.readable(ground.main(place), place, 1.1) > 0.3
}

/** On a photograph all over, the designer has seen where both stand. */
function asSeen(own: FrameBox | undefined, { under, ground: { page } }: Cover): FrameBox | undefined {
  const isAllOver = under.some(one => one.t === 'image' && areaOf(overlapOf(one, page)) > 0.9 * areaOf(page))
  return own && isAllOver && bottomOf(own) <= page.h ? own : undefined
}

function overOrInTitle(title: FrameBox, ground: Ground): Places {
  const words = asSmallWords(title)
  const above: FrameBox = { ...words, y: title.y - 90, h: 80, anchor: 'bottom' }
  if (title.h < 80 && above.y > 10 && ground.evenness(above) >= plain) return [title, above]
  const h = 0.55 * title.h
  return [
    { ...title, h, anchor: 'bottom' },
    { ...words, y: title.y + h + 6, h: title.h - h, anchor: 'top' },
  ]
}

/** Where a title ends, or the line that is drawn close under it. */
function underRule(title: FrameBox, under: SlideElement[]): number {
  const close = rulesUnder(title, under).filter(({ y }) => y < bottomOf(title) + 24)
  return Math.max(bottomOf(title), ...close.map(bottomOf))
}

/** A title and what goes with it never run over such a line. */
function nextRule(title: FrameBox, under: SlideElement[]): number {
  return Math.min(...rulesUnder(title, under).map(({ y }) => y))
}

function rulesUnder(title: FrameBox, under: SlideElement[]): Box[] {
  const isRule = ({ w, h }: Box) => w > 60 && h <= 12
  const isUnder = ({ x, y, w }: Box) => y >= bottomOf(title) - 4 && x < rightOf(title) && x + w > title.x
  return under.map(boxOf).filter(box => isRule(box) && isUnder(box))
}

/** As high as nothing is in the way of its words. */
function downToNext(place: FrameBox, { title, own, under, ground, card }: Cover, isOwn = false): FrameBox {
  // Under a title at the left, words in the middle were left so by a program.
  const isStray = place.align === 'c' && title.align === 'l' && Math.abs(place.x - title.x) < 20
  const isCentred = title.align === 'c' && isAsWide(place, title)
  const align = isCentred || isStray ? title.align : (place.align ?? title.align)
  // Only the words have to be clear of things, and a line of them is rarely full.
  const start = startOf({ ...place, align })
  const most = Math.max(150, isOwn && own ? own.h + inCard : 0)
  const ends = [bottomOf(ground.clearBelow(start, most))]
  if (card && place.y < bottomOf(card) - 20) ends.push(bottomOf(card))
  // The tip of a logo and a thin line are too small to be seen in the ground.
  for (const one of under) {
    const isSmall = one.t === 'image' || (one.t !== 'line' && one.h <= 12)
    if (isSmall && one.y > place.y + 20 && one.x < rightOf(start) && rightOf(one) > start.x) ends.push(one.y - 6)
  }
  const end = Math.min(...ends) - inCard
  const heightTo = (last: number) => ({ ...place, align, h: last - place.y })
  if (!isOwn || !own) return heightTo(end)
  // Where the template writes close to the edge of the page, so may we.
  if (bottomOf(own) > end && end > ground.page.h - 32) return heightTo(Math.min(bottomOf(own), ground.page.h - 16))
  // Nor does a thin line of a drawing that reaches into its place take a line from it.
  const isNearlyFree = own.h < 80 && ground.evenness(startOf(own)) >= 0.93
  return heightTo(isNearlyFree ? Math.max(end, bottomOf(own)) : end)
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
