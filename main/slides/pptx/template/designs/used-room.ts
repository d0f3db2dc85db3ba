import { childOf, type XmlElement } from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import { together } from '../../../../../shared/slides/strokes'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import type { Leaf } from './leaves'
import type { OwnSlides } from './own-slides'
import { frameOf, inPoints, overlaps, sidesOf, withMargin } from './places'

/** Of the page, and of its width and height. */
const leastArea = 0.12
const leastSide = 0.2
/** Of the page's width. */
const gap = 0.015

/**
 * Some layouts have places for words alone, or a picture with them, beside which people draw, or put their photograph,
 * table or chart by hand. Left empty, such a page would look unfinished.
 */
export function usedRoom(
  { part, places }: NamedDesign,
  shapes: XmlElement[],
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): DesignPlace[] {
  const kinds = places.map(({ kind }) => kind)
  if (!kinds.every(kind => /^(title|text|figure|picture)$/.test(kind)) || kinds.every(kind => kind === 'title'))
    return []
  const own = shapes.flatMap(shape => frameOf(childOf(shape, 'p:spPr', 'a:xfrm')) ?? [])
  // With a picture, the page is only known to lack something where people have their figures there, too.
  const isWanted = ({ kind, isPlaced }: Leaf) =>
    isPlaced || kind === 'table' || kind === 'chart' || !kinds.includes('picture')
  const rooms = read.flatMap(({ slide, leaves }) =>
    slide.layout === part ? [roomOn(leaves.filter(isWanted), own, size)] : [],
  )
  const [first, ...others] = rooms
  const box = others.reduce((common, room) => common && room && shared(common, room), first)
  if (!box || !isLarge(box, size)) return []
  const texts = places.flatMap(({ kind, order }) =>
    kind === 'text' ? (frameOf(childOf(shapes[order], 'p:spPr', 'a:xfrm')) ?? []) : [],
  )
  const beside = [sidesOf(inPoints(box, size)), ...columnsAt(box, texts, size)].join(', ')
  return [{ kind: 'room', order: -1, letters: 0, box, beside }]
}

/** Where people put pictures or a box by hand below the words of a layout's columns, which reach down to there. */
export function usedBelow(
  { part, places }: NamedDesign,
  shapes: XmlElement[],
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): NamedDesign['below'] {
  const columns = places
    .filter(({ kind }) => kind === 'content' || kind === 'text')
    .flatMap(({ order }) => frameOf(childOf(shapes[order], 'p:spPr', 'a:xfrm')) ?? [])
    .filter(({ h }) => h > 0.3 * size.cy)
  const drawn = read.flatMap(({ slide, leaves }) => {
    if (slide.layout !== part) return []
    // What lies on a chart or a table belongs to it.
    const others = leaves.filter(({ kind, isPlaced }) => isPlaced && kind !== 'words')
    const isBelow = ({ isPlaced, isAtFoot, box }: Leaf) =>
      !isPlaced &&
      !isAtFoot &&
      box.y < 0.88 * size.cy &&
      columns.some(({ x, y, w, h }) => box.y > y + 0.4 * h && box.x < x + w && box.x + box.w > x) &&
      !others.some(other => overlaps(other.box, box))
    return [leaves.filter(isBelow)]
  })
  const boxes = drawn.map(all => spanOf(all.map(({ box }) => box)))
  const box = boxes.reduce((common, one) => common && one && shared(common, one), boxes[0])
  if (!box || box.w < 0.5 * size.cx || box.h < 0.07 * size.cy) return undefined
  return { at: sidesOf(inPoints(box, size)), arePictures: drawn.flat().every(({ kind }) => kind === 'picture') }
}

function spanOf(boxes: Box[]): Box | undefined {
  if (boxes.length === 0) return undefined
  const [x, y] = [Math.min(...boxes.map(box => box.x)), Math.min(...boxes.map(box => box.y))]
  const [right, end] = [Math.max(...boxes.map(box => box.x + box.w)), Math.max(...boxes.map(box => box.y + box.h))]
  return { x, y, w: right - x, h: end - y }
}

/** Texts in a row over it or under it are captions, with which a drawing there has to be in line. */
function columnsAt(room: Box, texts: Box[], size: TemplateParts['size']): string[] {
  const isAlong = ({ x, y, w }: Box) =>
    x + w > room.x && x < room.x + room.w && Math.abs(y - (texts[0]?.y ?? 0)) < 0.1 * room.h
  if (texts.length < 2 || !texts.every(isAlong)) return []
  const columns = texts.map(text => inPoints(text, size)).map(({ x, w }) => `${Math.round(x)}–${Math.round(x + w)}`)
  return [`its texts in columns at x ${columns.join(', ')}`]
}

/** The largest part of what is drawn on a slide that keeps clear of its layout's places, wherever they stand there. */
function roomOn(leaves: Leaf[], own: Box[], { cx, cy }: TemplateParts['size']): Box | undefined {
  const page = { x: 0, y: 0, w: cx, h: cy }
  const boxes = [...own, ...leaves.flatMap(({ isPlaced, box }) => (isPlaced ? box : []))]
  const [lefts, rights] = [boxes.map(({ x }) => x), boxes.map(({ x, w }) => x + w)]
  const places = boxes.map(box => withMargin(box, gap * cx))
  // A chart that reaches a little further out than the title was set by eye, and a table has its words inside its edge.
  const inLine = ({ box, kind }: Leaf) => {
    if (kind === 'table') return box
    const [x, end] = [nearest(lefts, box.x, 0.03 * cx), nearest(rights, box.x + box.w, 0.03 * cx)]
    return { ...box, x, w: end - x }
  }
  const all = leaves.flatMap(leaf => (leaf.isPlaced || leaf.isAtFoot ? [] : (shared(inLine(leaf), page) ?? [])))
  // An ornament at the other end of the page has nothing to do with it.
  const [drawn = []] = together(all, (one, other) => overlaps(one, withMargin(other, 0.1 * cx))).toSorted(
    (one, other) => areaOf(other) - areaOf(one),
  )
  const sides = (from: 'x' | 'y', length: 'w' | 'h') => [
    Math.min(...drawn.map(box => box[from])),
    Math.max(...drawn.map(box => box[from] + box[length])),
    ...places.flatMap(box => [box[from], box[from] + box[length]]),
  ]
  const spans = (edges: number[]) =>
    edges.flatMap(from => edges.flatMap(to => (to > from ? [[from, to] as const] : [])))
  const [first = 0, last = 0] = sides('x', 'w')
  const [top = 0, bottom = 0] = sides('y', 'h')
  const whole = { x: first, y: top, w: last - first, h: bottom - top }
  const free = spans(sides('x', 'w')).flatMap(([x, right]) =>
    spans(sides('y', 'h')).flatMap(([y, end]) => {
      const room = shared({ x, y, w: right - x, h: end - y }, whole)
      return room && !places.some(box => overlaps(box, room)) ? room : []
    }),
  )
  return free.toSorted((one, other) => other.w * other.h - one.w * one.h)[0]
}

const areaOf = (boxes: Box[]) => boxes.reduce((sum, { w, h }) => sum + w * h, 0)

/** As it is where none of these edges is near. */
function nearest(edges: number[], own: number, most: number): number {
  const [edge = own] = edges.toSorted((one, other) => Math.abs(one - own) - Math.abs(other - own))
  return Math.abs(edge - own) < most ? edge : own
}

function isLarge({ w, h }: Box, { cx, cy }: TemplateParts['size']): boolean {
  return w * h > leastArea * cx * cy && w > leastSide * cx && h > leastSide * cy
}

function shared(one: Box, other: Box): Box | undefined {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)]
  const w = Math.min(one.x + one.w, other.x + other.w) - x
  const h = Math.min(one.y + one.h, other.y + other.h) - y
  return w > 0 && h > 0 ? { x, y, w, h } : undefined
}
