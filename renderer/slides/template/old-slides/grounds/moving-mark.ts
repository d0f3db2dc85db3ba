import type { Box } from '../../../../../shared/slides/elements'
import type { TemplatePart, TemplateParts } from '../../../../../shared/slides/template'
import type { MovingMark, OwnShapes, TemplateFrame } from '../../../../../shared/slides/template-frames'
import { bottomOf, limited, middleAcross, middleDown } from '../../../layouts/pieces/geometry'
import type { PartContext } from '../../drawing/theme'
import { child, rootOf } from '../../nodes'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import { lookOf, type SlideLook } from '../slide-look'
import { asOwnShapes } from './own-shapes'
import { isNear, keyOf } from './same-looks'

/** What the mark looks like on one slide. `slide`: counted from 0. */
interface Stop {
  slide: number
  look: SlideLook
}

/** All that one slide has of a band that each draws anew. */
interface Strip {
  slide: number
  looks: SlideLook[]
  /** In other colours than most have it, as on the page for a chapter. */
  isOther?: boolean
}

interface MeasuredStop {
  slide: number
  look: Pick<SlideLook, 'box'>
}

/** What is measured from slide to slide: where it stands, or how wide it is. */
type Side = 'x' | 'y' | 'w'

/** What that comes to on the slide of this number, from 1, among so many. */
type Way = (number: number, count: number) => number

/**
 * What most slides of a finished deck have in their margin, a little further on each time: a pawn on its track, a bar that
 * fills, an arrow down the side. One of them copied onto every new slide would stand still.
 */
export function movingMark(slides: ExampleSlide[], { slides: parts }: TemplateParts): MovingMark | undefined {
  const looks = slides.map(({ pieces }) =>
    pieces.flatMap(({ look, words }) => (look && words.length === 0 ? look : [])),
  )
  const strip = stripDrawnAnew(looks)
  if (strip) return markFrom(strip, slides, parts)
  const tried = new Set<string>()
  for (const first of looks.flat()) {
    const { page } = slides[0]?.layout.context ?? { page: first.box }
    if (first.share > 0.03 || tried.has(keyOf(first))) continue
    tried.add(keyOf(first))
    for (const side of sidesOf(first.box, page)) {
      const stops = stopsLike(first, side, looks)
      const way = stops && wayOf(stops, side, slides.length)
      if (stops && way) return markAt(stops, side, way, slides, parts)
    }
  }
  return undefined
}

/** Along the upper or the lower margin, or down one at the side, which may hold the titles. */
function sidesOf({ x, y, w, h }: Box, page: Box): Side[] {
  if (y + h < 0.15 * page.h || y > 0.7 * page.h) return ['x', 'w']
  return x + w < 0.3 * page.w || x > 0.7 * page.w ? ['y'] : []
}

/** Where the middle of the slide's number stands, if that goes along a line like a station of the talk. */
export function movingNumber(slides: ExampleSlide[]): Way | undefined {
  const stops = slides.flatMap(({ pieces }, slide) => {
    const number = pieces.flatMap(({ words }) => words).find(({ ph }) => ph === 'sldNum')
    return number ? { slide, look: { box: { ...number.box, x: middleAcross(number.box) } } } : []
  })
  const isLevel = stops.every(({ look }) => Math.abs(look.box.y - (stops[0]?.look.box.y ?? 0)) < 2)
  return isLevel && stops.length >= 4 ? wayOf(stops, 'x', slides.length) : undefined
}

/** Without the mark, as if nobody had drawn it. */
export function withoutMark(slides: ExampleSlide[], mark: MovingMark | undefined): ExampleSlide[] {
  if (!mark) return slides
  return slides.map(slide => {
    const at = mark.slides.get(slide.part)
    const isMark = ({ look, words }: SlidePiece) => words.length === 0 && !!look && !!at?.includes(look.box)
    return at ? { ...slide, pieces: slide.pieces.filter(piece => !isMark(piece)) } : slide
  })
}

/** With its content ending over the mark, which may stand higher than all else at the foot. */
export function overMark(frame: TemplateFrame, mark: MovingMark | undefined): TemplateFrame {
  const { body } = frame
  const end = Math.min(...[...(mark?.slides.values() ?? [])].flat().map(({ y }) => y)) - 8
  const isInWay = !!body && end > middleDown(body) && end < bottomOf(body)
  return isInWay ? { ...frame, body: { ...body, h: end - body.y } } : frame
}

/** Each slide has one at most, and most have one. */
function stopsLike(first: SlideLook, side: Side, looks: SlideLook[][]): Stop[] | undefined {
  const level = side === 'y' ? 'x' : 'y'
  const isAlike = (other: SlideLook) =>
    Math.abs(other.box[level] - first.box[level]) < 2 &&
    Math.abs(other.box.h - first.box.h) < 2 &&
    (side === 'w' ? isSameBar(first, other) : keyOf(other) === keyOf(first))
  const found = looks.map(onSlide => onSlide.filter(isAlike))
  const stops = found.flatMap(([look], slide) => (look ? { slide, look } : []))
  return isOnMost(stops, looks) && found.every(({ length }) => length < 2) ? stops : undefined
}

function isSameBar(one: SlideLook, other: SlideLook): boolean {
  const paintOf = ({ xml }: SlideLook) => /<(?:\w+:)?(?:solid|grad)Fill\b.*/s.exec(xml)?.[0]
  return (
    one.els.length === 1 && Math.abs(one.box.x - other.box.x) < 2 && !!paintOf(one) && paintOf(one) === paintOf(other)
  )
}

/** A band that stands in one place on most slides, with another outline on each, and what goes along it. */
function stripDrawnAnew(looks: SlideLook[][]): Strip[] | undefined {
  const isLevel = (one: SlideLook, other: SlideLook) => Math.abs(middleDown(one.box) - middleDown(other.box)) < 2
  // A sign in the corner says something else on each slide.
  const isBand = ({ edge, hasPicture, box }: SlideLook) => edge && !hasPicture && box.w > 8 * box.h
  const bands = looks.map(onSlide => onSlide.filter(isBand))
  const tried = new Set<SlideLook>()
  for (const first of bands.flat()) {
    if (tried.has(first)) continue
    const isAlike = (other: SlideLook) =>
      isLevel(first, other) && Math.abs(first.box.w - other.box.w) < 2 && isSameBar(first, other)
    const found = bands.map(onSlide => onSlide.filter(isAlike))
    for (const look of found.flat()) tried.add(look)
    const stops = found.flatMap(([look], slide) => (look ? { slide, look } : []))
    const outlines = new Set(stops.map(({ look }) => keyOf(look)))
    if (!isOnMost(stops, looks) || outlines.size <= stops.length / 2 || found.some(({ length }) => length > 1)) continue
    const along = stops.map(({ slide, look }) =>
      (looks[slide] ?? []).filter(one => one !== look && isLevel(one, look) && one.box.w < look.box.w / 4),
    )
    const isUsual = (one: SlideLook) =>
      along.filter(onSlide => onSlide.some(other => keyOf(other) === keyOf(one))).length > stops.length / 2
    const usual = stops.map(({ slide, look }, i) => ({ slide, looks: [look, ...(along[i] ?? []).filter(isUsual)] }))
    const isThere = (one: SlideLook) => isLevel(one, first) && one.box.w > first.box.w - 2 && isSameKind(one, first)
    const others = bands.flatMap((onSlide, slide) => {
      const look = found[slide]?.length === 0 ? onSlide.find(isThere) : undefined
      return look ? { slide, looks: [look], isOther: true } : []
    })
    return [...usual, ...others]
  }
  return undefined
}

const isSameKind = (one: SlideLook, other: SlideLook) => one.els.length === 1 && one.els[0]?.t === other.els[0]?.t

const isOnMost = (stops: Stop[], { length }: SlideLook[][]) => stops.length >= 4 && stops.length >= (length - 1) / 2

/** `slides`: how many the old deck has. None where it moves unevenly. */
function wayOf(stops: MeasuredStop[], side: Side, slides: number): Way | undefined {
  const [first, last] = [stops[0], stops.at(-1)]
  const steps = stepsIn(stops, side)
  if (!first || !last || !steps) return undefined
  const [from, to] = [first.look.box[side], last.look.box[side]]
  const start = first.slide + 1
  return (number, count) => {
    const share = ((number - start) / (count - start || 1)) * ((slides - start) / (last.slide + 1 - start))
    // A bar is full at the end, while a pawn takes a whole step, and as few slides as need it share one.
    const isSpread = side === 'w' || count > slides
    const done = isSpread ? share * steps : number - start
    return from + (to - from) * limited((side === 'w' ? done : Math.round(done)) / steps, 0, 1)
  }
}

/** How many steps it takes: one with each slide, or with each that has the mark. */
function stepsIn(stops: MeasuredStop[], side: Side): number | undefined {
  const [first, last] = [stops[0], stops.at(-1)]
  if (!first || !last) return undefined
  const way = last.look.box[side] - first.look.box[side]
  const countings = [({ slide }: MeasuredStop) => slide - first.slide, (stop: MeasuredStop) => stops.indexOf(stop)]
  const even = countings.find(stepsTo => {
    const by = way / stepsTo(last)
    const isThere = (stop: MeasuredStop) =>
      Math.abs(stop.look.box[side] - first.look.box[side] - by * stepsTo(stop)) < Math.abs(by) / 4
    return Math.abs(by) > 3 && stops.every(isThere)
  })
  return even?.(last)
}

function markAt(
  stops: Stop[],
  side: Side,
  way: Way,
  slides: ExampleSlide[],
  parts: TemplateParts['slides'],
): MovingMark | undefined {
  const [first] = stops
  const [slide, part] = [slides[first?.slide ?? 0], parts[first?.slide ?? 0]]
  if (!first || !slide || !part) return undefined
  const boxes = new Map(stops.map(stop => [slides[stop.slide]?.part ?? '', [stop.look.box]]))
  const start = first.slide + 1
  const pale = paleTwin(stops, slides)
  const at = (look: SlideLook, to: { [One in Side]?: number }) => movedTo(look, to, slide.layout.context, part)
  return {
    slides: boxes,
    layouts: layoutsWith(boxes, slides),
    on(number, count, beneath = '') {
      if (number < start) return undefined
      const now = way(number, count)
      const mark = at(first.look, { [side]: now })
      const idle = (boxes.get(beneath) ?? [...boxes.values()].flat()).filter(box => Math.abs(box[side] - now) > 2)
      const all = [...(pale ? idle.map(box => at(pale, { [side]: box[side] })) : []), mark]
      return { ...mark, els: all.flatMap(({ els }) => els), xml: all.map(({ xml }) => xml).join('') }
    },
  }
}

/** Each new slide has what the old one had that was as far into its talk. */
function markFrom(strips: Strip[], slides: ExampleSlide[], parts: TemplateParts['slides']): MovingMark {
  const boxes = new Map(strips.map(({ slide, looks }) => [slides[slide]?.part ?? '', looks.map(({ box }) => box)]))
  const start = (strips[0]?.slide ?? 0) + 1
  return {
    slides: boxes,
    layouts: layoutsWith(boxes, slides),
    on(number, count, _beneath, layout) {
      if (number < start) return undefined
      const asFar = start - 1 + ((number - start) / (count - start || 1)) * (slides.length - start)
      const own = strips.filter(({ slide, isOther }) => isOther && slides[slide]?.layout.part === layout)
      const among = own.length > 0 ? own : strips.filter(({ isOther }) => !isOther)
      const [nearest] = among.toSorted((one, other) => Math.abs(one.slide - asFar) - Math.abs(other.slide - asFar))
      const part = nearest && parts[nearest.slide]
      if (!part) return undefined
      const { looks } = nearest
      return asOwnShapes({ els: looks.flatMap(({ els }) => els), xml: looks.map(({ xml }) => xml).join('') }, part)
    },
  }
}

function layoutsWith(boxes: MovingMark['slides'], [, ...inner]: ExampleSlide[]): MovingMark['layouts'] {
  const isUsualOn = (layout: string) => {
    const own = inner.filter(one => one.layout.part === layout)
    return own.filter(one => boxes.has(one.part)).length > own.length / 2
  }
  return new Map(inner.map(({ layout: { part } }) => [part, isUsualOn(part)]))
}

/** In a row of dots of which each slide has another in colour: what the others look like. */
function paleTwin(stops: Stop[], slides: ExampleSlide[]): SlideLook | undefined {
  const looks = slides.flatMap(({ pieces }) => pieces.flatMap(({ look, words }) => (look && !words.length ? look : [])))
  const isAt = (box: Box) => (other: SlideLook) =>
    isNear(other.box, box) && Math.abs(other.box.w - box.w) < 3 && Math.abs(other.box.h - box.h) < 3
  const [first, ...others] = stops.map(({ look }) =>
    looks.filter(other => isAt(look.box)(other) && keyOf(other) !== keyOf(look)),
  )
  return first?.find(look => others.every(twins => twins.some(twin => keyOf(twin) === keyOf(look))))
}

/** The same elsewhere or as wide, and fit to be copied onto any slide. */
function movedTo(
  { xml }: SlideLook,
  to: { [One in Side]?: number },
  context: PartContext,
  part: TemplatePart,
): OwnShapes {
  const node = rootOf(xml)
  const frame = child(child(node, 'grpSpPr') ?? child(node, 'spPr'), 'xfrm')
  const emu = (points: number) => String(Math.round(points / context.k))
  for (const side of ['x', 'y'] as const)
    if (to[side] !== undefined) child(frame, 'off')?.setAttribute(side, emu(to[side]))
  if (to.w !== undefined) child(frame, 'ext')?.setAttribute('cx', emu(to.w))
  const moved = node && lookOf(node, { ...context, rels: part.rels })
  return asOwnShapes(moved ?? { els: [], xml: '' }, part)
}
