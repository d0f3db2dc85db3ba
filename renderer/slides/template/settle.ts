import { chroma, contrast, luminance } from '../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../shared/slides/template'
import {
  areaOf,
  bottomOf,
  boxOf,
  isAlongSide,
  liesInside,
  overlapOf,
  rightOf,
  seenBox,
} from '../layouts/pieces/geometry'
import { clearest, colorsOn, forLargeWords, forWords, type Palette } from '../look/colors-on'
import type { DrawGround, Ground } from '../look/ground'
import { given } from './palette'

/** Looks at what lies beneath a frame: its boxes keep clear of pictures and shapes, and get colours that can be read. */
export async function settle(frame: TemplateFrame, palette: Palette, draw: DrawGround): Promise<TemplateFrame> {
  const ground = await draw([...frame.under, ...(frame.plate ? [frame.plate] : [])])
  const place = (box: FrameBox | undefined, ratio: number) => {
    if (!box) return undefined
    // A section's number stands in the middle of what is drawn for it.
    const isInPlace = box.h < 30 || !!box.turn || box === frame.mark || isOnVeil(box, frame, ground.page)
    const clear = isInPlace ? box : { ...box, ...ground.clearPart(box) }
    // A line at the left is rarely full.
    const seen =
      frame.role !== 'content' && box.align === 'l' && !box.turn ? { ...clear, w: 0.6 * clear.w } : seenBox(clear)
    return { ...clear, color: clearest([...given(box.color), ...palette.texts], ground, seen, ratio) }
  }
  // What lies beneath the template's own words and numbers, its designer has seen.
  const atFoot = (box: FrameBox | undefined, isOwn: boolean, ratio: number) => {
    if (!box || box.isFilled) return box
    // Where no slide shows it, the template may have put a logo or a border.
    if (ground.evenness(box) < (box.isUnused ? 0.995 : isOwn ? 0 : plain)) return undefined
    const onPage = { ...box, y: Math.min(box.y, ground.page.h - Math.max(box.h, 14)) }
    const isFine = !!box.color && ground.readable(box.color, onPage, ratio) > 0.5
    return isFine
      ? onPage
      : { ...onPage, color: clearest([...given(box.color), ...palette.texts], ground, onPage, forWords) }
  }
  const card = cardOf(frame)
  const sheet = frame.role === 'content' && frame.body ? within(frame.body, cardOf(frame, frame.body)) : frame.body
  const heading = fromStart(place(frame.title, forLargeWords), frame.title)
  const title = heading?.turn ? heading : roomier(heading, frame, ground, card)
  const foot = atFoot(frame.foot, !!frame.foot?.words, atEase)
  const num = atFoot(spotOf(frame.num), true, asOrnament)
  const [ownTitle, sub, room] =
    title && frame.role !== 'content' ? besideTitle(title, frame, ground, card) : [title, frame.sub]
  const body = place(frame.role === 'content' ? aboveFoot(sheet, frame, ground) : sheet, forWords)
  return {
    ...frame,
    title:
      frame.role === 'content' && ownTitle && body && !frame.plate ? downTo(body, ownTitle, frame, ground) : ownTitle,
    body: body && frame.role === 'content' ? roomFor(body, title && seenBox(title), [foot, num], frame.under) : body,
    sub: isOnPhotograph(sub, frame, ground)
      ? sub
      : inTone(fromStart(place(sub, forWords), sub), ownTitle, palette, ground),
    room,
    mark: place(frame.mark, forLargeWords),
    foot,
    num,
    colors: colorsOn(ground, body ?? title ?? ground.page, {
      texts: [...given(body?.color ?? ownTitle?.color), ...palette.texts],
      accents: withTitle(title?.color, palette.accents, ground.main(body ?? ground.page)),
    }),
  }
}

/** Contrast of a footer, which is often pale on purpose. */
const atEase = 2.4

/** Contrast of a page number, which may be a pale ornament. */
const asOrnament = 1.5

/** The part of its place where a page number stands: what else lies under the place doesn't touch it. */
function spotOf(box: FrameBox | undefined): FrameBox | undefined {
  if (!box || box.isFilled) return box
  const w = Math.min(box.w, 3 * (box.size ?? 12))
  return { ...box, x: box.x + { l: 0, c: 0.5, r: 1 }[box.align ?? 'r'] * (box.w - w), w }
}

/** Words begin, or have their middle, where the template has it: of a title's box only the far end can be taken away. */
function fromStart(clear: FrameBox | undefined, own: FrameBox | undefined): FrameBox | undefined {
  if (!clear || !own) return clear
  const [left, right] = [clear.x - own.x, rightOf(own) - rightOf(clear)]
  const most = Math.min(Math.max(left, right), 0.3 * own.w)
  const [x, end] = { l: [0, right], r: [left, 0], c: [most, most] }[own.align ?? 'l'] as [number, number]
  return { ...clear, x: own.x + x, w: own.w - x - end }
}

/** What stands right below the body, such as the company's name, would be touched by its last line. */
function aboveFoot(body: FrameBox | undefined, { under }: TemplateFrame, ground: Ground): FrameBox | undefined {
  if (!body) return undefined
  const clear = ground.clearPart({ ...body, h: body.h + 10 })
  // A hairline is too thin to be seen in the ground.
  const drawn = under.flatMap(one => {
    const { x, y, w } = one.t === 'line' ? { x: one.x1, y: Math.min(one.y1, one.y2), w: one.x2 - one.x1 } : one
    const [from, gap] = one.t === 'text' ? [body.y + 0.75 * body.h, overWords] : [bottomOf(body) - 6, footGap]
    const isBelow = y > from && y < bottomOf(body) + gap
    return isBelow && x < rightOf(body) && x + w > body.x ? y - gap : []
  })
  return { ...body, h: Math.min(bottomOf(body), bottomOf(clear), ...drawn) - body.y }
}

/** Between the content and what the template draws below it. */
const footGap = 14
/** Between the content and a footer, which might be read on from it. */
const overWords = 20

/** Where the main colour hardly shows, a strong colour that the template gives its titles does. */
function withTitle(title: string | undefined, accents: string[], page: string): string[] {
  const isFaint = contrast(accents[0] ?? page, page) < 3.5
  return title && isFaint && chroma(title) >= 60 && contrast(title, page) >= 4.5 ? [title, ...accents] : accents
}

/**
 * On a photograph, which has details and tones everywhere, the designer has seen the subtitle: it keeps its place and
 * its colour. If that is pale there, the look after the layout darkens the photograph beneath it.
 */
function isOnPhotograph(sub: FrameBox | undefined, { under }: TemplateFrame, ground: Ground): boolean {
  if (!sub?.color) return false
  const photograph = under.find(one => one.t === 'image' && liesInside(sub, one, 1))
  const isVaried = ground.readable(ground.main(ground.page), ground.page, 1.1) > 0.6
  return !!photograph && isVaried && luminance(sub.color) > 0.6 && ground.readable(sub.color, startOf(sub), 2) >= 0.8
}

/** A photograph with something translucent over all of it is there to be written on. */
function isOnVeil(box: Box, { role, under }: TemplateFrame, page: Box): boolean {
  const covers = (one: SlideElement) =>
    one.t !== 'line' && liesInside(box, one, 1) && areaOf(overlapOf(one, page)) > 0.8 * areaOf(page)
  const photograph = role === 'content' ? -1 : under.findIndex(one => one.t === 'image' && covers(one))
  return photograph >= 0 && under.slice(photograph + 1).some(one => one.t !== 'image' && covers(one))
}

/** A subtitle goes with its title, and only the start of its box matters: a line in it is rarely full. */
function inTone(sub: FrameBox | undefined, title: FrameBox | undefined, { texts }: Palette, ground: Ground) {
  if (!sub) return undefined
  const start = startOf(sub)
  // Black that nobody chose doesn't stand under a title that had to be light.
  const isLeftOver = luminance(sub.color ?? '#000000') < 0.02 && luminance(title?.color ?? '#000000') > 0.6
  const isClear = isLeftOver && contrast(title?.color ?? '', ground.main(start)) >= forLargeWords
  const colors = [...given(sub.color, title?.color), ...texts]
  return { ...sub, color: isClear ? title?.color : clearest(colors, ground, start, forWords) }
}

function startOf(box: FrameBox): Box {
  return { ...box, x: box.x + { l: 0, c: 0.25, r: 0.5 }[box.align ?? 'l'] * box.w, w: box.w / 2 }
}

/** The smallest shape on which the title stands. A pale one hardly shows as an edge, but words may not run over it. */
function cardOf({ title, under }: TemplateFrame, body?: Box): Box | undefined {
  const holds = (box: Box, one: Box, share: number) => areaOf(overlapOf(box, one)) >= share * areaOf(one)
  const isAround = (box: Box) => !!title && holds(box, title, 0.9) && (!body || holds(box, body, 0.6))
  const shapes = under.flatMap(one => (one.t === 'rect' || one.t === 'ellipse' || one.t === 'draw' ? [one] : []))
  return shapes.filter(isAround).toSorted((a, b) => areaOf(a) - areaOf(b))[0]
}

/** What is left of a box on a card, which may have round corners. */
function within(box: FrameBox, card: Box | undefined): FrameBox {
  if (!card) return box
  const round = 'radius' in card && typeof card.radius === 'number' ? 0.3 * card.radius : 0
  const x = Math.max(box.x, card.x + inCard + round)
  const w = Math.min(rightOf(box), rightOf(card) - inCard - round) - x
  return { ...box, x, w, h: Math.min(bottomOf(box), bottomOf(card) - inCard - round) - box.y }
}

/** Over free room, as where a layout has a place for a line under it, a title whose box holds one line may take a second. */
function downTo(body: Box, title: FrameBox, { under }: TemplateFrame, ground: Ground): FrameBox {
  const pitch = 1.22 * (title.size ?? 28)
  const line = Math.min(title.h, pitch)
  const room = { ...boxOf(title), y: bottomOf(title), h: body.y - 10 - bottomOf(title) }
  if (title.turn || title.h > 1.7 * pitch || title.h + room.h < 1.6 * pitch || room.h < 0.5 * pitch) return title
  const isDrawnIn = under.some(one => {
    const box = one.t === 'line' ? { x: one.x1, y: one.y1 - 1, w: one.x2 - one.x1, h: 2 } : one
    const isGround = one.t !== 'image' && areaOf(box) >= 0.5 * areaOf(ground.page)
    return !isGround && areaOf(overlapOf(box, room)) > 0
  })
  if (isDrawnIn || ground.evenness(room) < 0.99) return title
  // A single line stays where it was.
  const above = (title.h - line) * { top: 0, middle: 0.5, bottom: 1 }[title.anchor ?? 'middle']
  return { ...title, y: title.y + above, h: title.h - above + room.h, anchor: 'top' }
}

/** On a page of its own, a title whose box holds one line grows upwards. */
function roomier(
  title: FrameBox | undefined,
  { role, title: own, sub }: TemplateFrame,
  ground: Ground,
  card?: Box,
): FrameBox | undefined {
  const pitch = 1.22 * (title?.size ?? 40)
  const most = title?.anchor === 'middle' ? 1.8 * pitch : 2 * pitch
  if (!title || role === 'content' || (own?.h ?? 0) > Math.max(80, most) || isAbove(sub, title)) return title
  const line = Math.min(title.h, pitch)
  const below = (title.h - line) * { top: 1, middle: 0.5, bottom: 0 }[title.anchor ?? 'bottom']
  const free = ground.withRoomAbove(title, 110)
  // What ended the free room there is drawn, but for the page's edge.
  const above = free.y > 32 ? free.y + inCard : free.y
  const y = Math.min(title.y, Math.max(above, (card?.y ?? 0) + inCard))
  return { ...title, y, h: bottomOf(free) - y - below, anchor: 'bottom' }
}

function underSlant(sub: FrameBox, title: Box): FrameBox {
  if (isAlongSide(title)) return sub
  const y = Math.max(sub.y, bottomOf(title))
  return { ...sub, y, h: Math.max(leastSub, bottomOf(sub) - y), anchor: 'top' }
}

/** PowerPoint's own sections have the text over the title. */
function isAbove(sub: FrameBox | undefined, title: FrameBox): boolean {
  return !!sub && sub.y < title.y && bottomOf(sub) < title.y + 0.3 * title.h
}

export const leastSub = 48
/** From the edge of a card or a band. */
const inCard = 10
/** From this evenness on, words have the ground for themselves. */
const plain = 0.85

/**
 * A place for the words that go with a title: their own, else below it, closer to it, above, or in its box if that is
 * high. With it comes the room of them all, where they stand below each other.
 */
function besideTitle(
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
  if (title.turn) return [title, own && underSlant(own, seenBox(title))]
  if (own && isAbove(own, title))
    return [title, { ...own, h: Math.min(bottomOf(own), title.y - 4) - own.y, anchor: 'bottom' }]
  const small = { ...title, size: undefined, bold: false }
  const below: FrameBox = { ...small, y: bottomOf(title) + 10, h: leastSub, anchor: 'top' }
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
    // The tip of a logo is too small to be seen in the ground.
    const logos = under.filter(one => one.t === 'image').filter(({ y }) => y > place.y + 20)
    for (const logo of logos) if (logo.x < rightOf(start) && rightOf(logo) > start.x) ends.push(logo.y - 6)
    const end = Math.min(...ends) - inCard
    // Where the template writes close to the edge of the page, so may we.
    const isAtEdge = place === ownPlace && !!own && bottomOf(own) > end && end > ground.page.h - 32
    return { ...place, align, h: (isAtEdge ? Math.min(bottomOf(own), ground.page.h - 16) : end) - place.y }
  })
  const [first = below] = places
  const whole = { ...boxOf(title), h: bottomOf(first) - title.y }
  const room = ground.evenness(whole) >= plain ? whole : undefined
  const fit = places.find(
    (place, i) => place.h >= leastSub - 4 && ((i === 0 && !!ownPlace) || ground.evenness(place) >= plain),
  )
  if (fit) return [title, fit, fit === first ? room : undefined]
  // A line right under the last of the words would look like their own.
  const clear = room && { ...room, h: room.h - footGap }
  if (clear && clear.h >= 1.22 * (title.size ?? 40) + leastSub) return [title, first, clear]
  // Under words on a photograph there is more of it.
  const isClear = ground.readable(title.color ?? '', below, forLargeWords) >= 0.9
  if (isClear && ground.readable(ground.main(below), below, 1.1) > 0.3)
    return [title, { ...below, h: Math.max(leastSub, first.h) }]
  const above: FrameBox = { ...small, y: title.y - 90, h: 80, anchor: 'bottom' }
  if (title.h < 80 && above.y > 10 && ground.evenness(above) >= plain) return [title, above]
  const h = 0.55 * title.h
  return [
    { ...title, h, anchor: 'bottom' },
    { ...small, y: title.y + h + 6, h: title.h - h, anchor: 'top' },
  ]
}

/** What is left of the body beside a title that stands upright along one side of the page, and the line between them. */
function beside(body: FrameBox, title: Box, under: SlideElement[]): FrameBox {
  const isLeft = title.x + title.w / 2 < body.x + body.w / 2
  const lines = under.flatMap(one => (one.t === 'line' && Math.abs(one.x1 - one.x2) < 1 ? one.x1 : []))
  const near = lines.filter(at => Math.abs(at - (isLeft ? body.x : rightOf(body))) < footGap)
  const x = isLeft ? Math.max(body.x, rightOf(title) + 20, ...near.map(at => at + footGap)) : body.x
  const right = isLeft ? rightOf(body) : Math.min(rightOf(body), title.x - 20, ...near.map(at => at - footGap))
  return { ...body, x, w: right - x }
}

/** What is left for the content, under the title or beside it. */
function roomFor(
  body: FrameBox,
  title: Box | undefined,
  feet: (FrameBox | undefined)[],
  under: SlideElement[],
): FrameBox {
  const isBeside = !!title && isAlongSide(title)
  return isBeside ? between(beside(body, title, under), undefined, feet) : between(body, title, feet)
}

/** A title that is higher than the body may not reach into it, nor may the foot. */
function between(body: FrameBox, title: Box | undefined, feet: (FrameBox | undefined)[]): FrameBox {
  const meets = (box: Box) => rightOf(box) > body.x && box.x < rightOf(body)
  const top = title && title.y < body.y && meets(title) ? Math.min(bottomOf(title), body.y + 0.3 * body.h) : body.y
  const below = feet.flatMap(foot =>
    foot && foot.y > body.y + 0.7 * body.h && meets(foot) ? Math.min(foot.y - 8, topOfWords(foot) - overWords) : [],
  )
  const y = Math.max(body.y, top)
  return { ...body, y, h: Math.min(bottomOf(body), ...below) - y }
}

function topOfWords({ y, h, size = 12, anchor = 'middle' }: FrameBox): number {
  return y + Math.max(0, h - 1.2 * size) * { top: 0, middle: 0.5, bottom: 1 }[anchor]
}

const schemas = 'http://schemas.openxmlformats.org'
const prefixes = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:p="${schemas}/presentationml/2006/main"`

export function filledWith(fill: string, page: Box, frame: TemplateFrame): TemplateFrame {
  const name = 'Template Background'
  const color = `<a:solidFill><a:srgbClr val="${fill.slice(1)}"/></a:solidFill><a:effectLst/>`
  const filled = ({ under, copy }: Pick<TemplateFrame, 'under' | 'copy'>) => ({
    under: [{ t: 'rect' as const, ...page, fill, name, tpl: true }, ...under.filter(one => one.name !== name)],
    ...(copy && { copy: { ...copy, bg: `<p:bg ${prefixes}><p:bgPr>${color}</p:bgPr></p:bg>` } }),
  })
  return { ...frame, ...filled(frame), ...(frame.untitled && { untitled: filled(frame.untitled) }) }
}
