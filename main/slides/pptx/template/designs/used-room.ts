import { childOf, type XmlElement } from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import type { Leaf } from './leaves'
import type { OwnSlides } from './own-slides'
import { extentOf, frameOf, overlaps } from './places'

/** Of the page, and of its width and height. */
const leastArea = 0.15
const leastSide = 0.2
/** Of the page's width. */
const gap = 0.015

/**
 * Some layouts have places for words alone, beside which people draw, or put their photograph or chart by hand. Left empty,
 * such a page would look unfinished.
 */
export function usedRoom(
  { part, places }: NamedDesign,
  shapes: XmlElement[],
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): DesignPlace[] {
  const kinds = places.map(({ kind }) => kind)
  if (!kinds.every(kind => /^(title|text|figure)$/.test(kind)) || kinds.every(kind => kind === 'title')) return []
  const own = shapes.flatMap(shape => frameOf(childOf(shape, 'p:spPr', 'a:xfrm')) ?? [])
  const rooms = read.flatMap(({ slide, leaves }) => (slide.layout === part ? [roomOn(leaves, own, size)] : []))
  const [first, ...others] = rooms
  const box = others.reduce((common, room) => common && room && shared(common, room), first)
  if (!box || !isLarge(box, size)) return []
  return [{ kind: 'room', order: -1, letters: 0, extent: extentOf(box, size), box, isBeside: true }]
}

/** The largest part of what is drawn on a slide that keeps clear of its layout's places, wherever they stand there. */
function roomOn(leaves: Leaf[], own: Box[], { cx, cy }: TemplateParts['size']): Box | undefined {
  const page = { x: 0, y: 0, w: cx, h: cy }
  const boxes = [...own, ...leaves.flatMap(({ isPlaced, box }) => (isPlaced ? box : []))]
  const [left, right] = [Math.min(...boxes.map(({ x }) => x)), Math.max(...boxes.map(({ x, w }) => x + w))]
  const places = boxes.map(({ x, y, w, h }) => ({
    x: x - gap * cx,
    y: y - gap * cx,
    w: w + 2 * gap * cx,
    h: h + 2 * gap * cx,
  }))
  // A chart that reaches a little further out than the title was set by eye.
  const inLine = (box: Box) => {
    const x = Math.abs(box.x - left) < 0.03 * cx ? left : box.x
    const end = Math.abs(box.x + box.w - right) < 0.03 * cx ? right : box.x + box.w
    return { ...box, x, w: end - x }
  }
  const drawn = leaves.flatMap(({ isPlaced, isAtFoot, box }) =>
    isPlaced || isAtFoot ? [] : (shared(inLine(box), page) ?? []),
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

function isLarge({ w, h }: Box, { cx, cy }: TemplateParts['size']): boolean {
  return w * h > leastArea * cx * cy && w > leastSide * cx && h > leastSide * cy
}

function shared(one: Box, other: Box): Box | undefined {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)]
  const w = Math.min(one.x + one.w, other.x + other.w) - x
  const h = Math.min(one.y + one.h, other.y + other.h) - y
  return w > 0 && h > 0 ? { x, y, w, h } : undefined
}
