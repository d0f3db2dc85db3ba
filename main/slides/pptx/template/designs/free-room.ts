import type { Box } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import type { ReadSlide } from './house-pictures'
import type { Leaf } from './leaves'
import type { OwnSlides } from './own-slides'
import type { ReadPlace } from './places'

/**
 * The room beside the title, between that and the foot, or over a title that stands at the foot, of a design that has no
 * place for content, but perhaps a line under the title or for a source. `usual`: where its sisters have theirs. `feet`: the
 * places for date, footer and number.
 */
export function freeRoom(
  places: ReadPlace[],
  feet: Box[],
  usual: Partial<Record<'title' | 'body', Box>>,
  { cx, cy }: TemplateParts['size'],
): Box | undefined {
  const title = places.find(({ kind }) => kind === 'title')?.box
  if (!title || places.some(({ kind }) => kind !== 'title' && kind !== 'text')) return undefined
  const isBeside = ({ x, w }: Box) => !!usual.body && (x >= usual.body.x + usual.body.w || x + w <= usual.body.x)
  // The title may have a few words under it in a column of its own.
  if (usual.body && usual.body.h > 0.4 * cy && places.every(({ box }) => isBeside(box))) return usual.body
  // Under a title over the whole page, nothing has to leave a column free for one.
  const body = usual.title && isBeside(usual.title) ? undefined : usual.body
  const boxes = places.map(({ box }) => box)
  const isHigh = ({ y, h }: Box) => y + h < 0.35 * cy
  const isLow = ({ y }: Box) => y > 0.7 * cy
  if (boxes.every(({ y }) => y > 0.6 * cy)) return overTitle(boxes, body, { cx, cy })
  if (title.w < 0.4 * cx) return undefined
  if (!boxes.every(box => isHigh(box) || isLow(box))) return undefined
  const above = Math.max(0, ...boxes.filter(isHigh).map(({ y, h }) => y + h))
  const below = Math.min(0.94 * cy, ...[...boxes, ...feet].filter(isLow).map(({ y }) => y))
  const gap = 0.025 * cy
  // Content begins where it does on other slides, if that is free.
  const y = body && body.y > above && body.y < above + 0.15 * cy ? body.y : above + gap
  const end = body && isBetween(body.y + body.h, below - 0.1 * cy, below) ? body.y + body.h : below - gap
  const { x, w } = body && body.w > 0.6 * title.w ? body : title
  return end - y > 0.4 * cy ? { x, y, w, h: end - y } : undefined
}

/** Where the master has its content there, else between even margins. */
function overTitle(boxes: Box[], body: Box | undefined, { cx, cy }: TemplateParts['size']): Box {
  const end = Math.min(...boxes.map(({ y }) => y))
  if (body && body.y + body.h <= end) return body
  const x = Math.min(...boxes.map(box => Math.min(box.x, cx - box.x - box.w)))
  const y = Math.min(x, 0.1 * cy)
  return { x, y, w: cx - 2 * x, h: end - 0.05 * cy - y }
}

const isBetween = (value: number, from: number, to: number) => value >= from && value <= to

/** For those who draw a slide's content themselves: what a usual title and foot leave. */
export function freeOnPages(own: OwnSlides, designs: NamedDesign[]): Box | undefined {
  const roomIn = ({ places }: NamedDesign) => places.find(({ kind }) => kind === 'room')?.box
  const design = designs.find(({ content }) => content) ?? designs.find(roomIn)
  const free = design && (design.content ?? roomIn(design))
  return free ? asOnSlides(free, own) : largestOnSlides(own)
}

/**
 * Where most slides of a finished deck have their largest thing under the title, with what stands beside that, down to where
 * many have their last words.
 */
function largestOnSlides({ read, size: { cx, cy } }: OwnSlides): Box | undefined {
  const isContent = ({ isTitle, box }: Leaf) => !isTitle && box.h < 0.85 * cy
  // A photograph along the top of the page, with the title under it.
  const isStrip = ({ y, h }: Box, title: Leaf | undefined) =>
    y < 0.02 * cy && !!title && y + h < title.box.y + title.box.h / 2
  const photographs = read.slice(1).map(slide => hasPhotographAtSide(slide, read, { cx, cy }))
  const pages = read.slice(1).map(({ leaves }) => {
    const title = leaves.find(({ isTitle }) => isTitle)
    return leaves.flatMap(leaf => (isContent(leaf) && !isStrip(leaf.box, title) ? leaf.box : []))
  })
  const largest = pages.flatMap((boxes, i): Box[] => {
    const [first] = boxes.toSorted((one, other) => areaOf(other) - areaOf(one))
    if (!first || areaOf(first) < 0.2 * cx * cy) return []
    const isBeside = ({ y, h }: Box) => y + h / 2 > first.y && y + h / 2 < first.y + first.h
    // What reaches the page's edge is an ornament.
    const ends = boxes.filter(box => isBeside(box) && rightOf(box) < 0.98 * cx).map(rightOf)
    const room = { ...first, w: Math.max(rightOf(first), ...ends) - first.x }
    return [photographs[i] ? evenAround(room, cx) : room]
  })
  if (largest.length < 3) return undefined
  const at = (share: number, sides: number[]) =>
    sides.toSorted((one, other) => one - other)[Math.floor(share * sides.length)] ?? 0
  const middle = (side: (box: Box) => number) => at(0.5, largest.map(side))
  const [x, y] = [middle(box => box.x), middle(box => box.y)]
  const lowest = pages.map(boxes => Math.max(0, ...boxes.map(box => box.y + box.h).filter(end => end < 0.9 * cy)))
  const end = Math.max(
    middle(box => box.y + box.h),
    at(0.75, lowest),
  )
  return { x, y, w: middle(rightOf) - x, h: end - y }
}

/** One of its own along a side of the page, which new pages don't have. */
function hasPhotographAtSide(
  { slide, leaves }: ReadSlide,
  all: ReadSlide[],
  { cx, cy }: TemplateParts['size'],
): boolean {
  const shows = (path: string | undefined) => (other: ReadSlide) =>
    other.leaves.some(({ picture = '' }) => !!path && other.slide.rels[picture] === path)
  return leaves.some(({ picture, box }) => {
    const isAtSide = box.h >= 0.85 * cy && box.w < 0.6 * cx && (box.x < 0.02 * cx || rightOf(box) > 0.98 * cx)
    return !!picture && isAtSide && all.filter(shows(slide.rels[picture])).length < all.length / 2
  })
}

/** The margin at its free side holds for both. */
function evenAround(room: Box, width: number): Box {
  const margin = Math.min(room.x, width - rightOf(room))
  return { ...room, x: margin, w: width - 2 * margin }
}

const rightOf = ({ x, w }: Box) => x + w

const areaOf = ({ w, h }: Box) => w * h

/** The same from where most slides have what people placed there by hand, who go by each other and not by the layout. */
function asOnSlides(room: Box, { read, size: { cx, cy } }: OwnSlides): Box {
  const placed = read.flatMap(({ leaves }) => {
    const boxes = leaves.flatMap(leaf => (leaf.isPlaced || leaf.box.y > 0.85 * cy ? [] : leaf.box))
    return boxes.length > 0 ? [boxes] : []
  })
  const usual = (own: number, length: number, sides: number[]) => {
    const near = (side: number) => sides.filter(other => Math.abs(other - side) < 0.002 * length).length
    // What reaches the page's edge is an ornament.
    const inside = sides.filter(side => side > 0.02 * length && side < 0.98 * length)
    const [most = own] = inside.toSorted((one, other) => near(other) - near(one))
    const isUsual = near(most) >= Math.max(3, sides.length / 2) && Math.abs(most - own) < 0.06 * length
    return isUsual ? most : own
  }
  const x = usual(
    room.x,
    cx,
    placed.map(boxes => Math.min(...boxes.map(box => box.x))),
  )
  const y = usual(
    room.y,
    cy,
    placed.map(boxes => Math.min(...boxes.map(box => box.y))),
  )
  const right = usual(
    room.x + room.w,
    cx,
    placed.map(boxes => Math.max(...boxes.map(box => box.x + box.w))),
  )
  // Pictures that reach the edge may end right at the title, which nothing else should touch.
  const offEdges = placed.map(boxes => boxes.filter(box => box.x > 0.02 * cx && box.x + box.w < 0.98 * cx))
  return { x, y, w: right - x, h: endOnSlides(room.y + room.h, offEdges, cy) - y }
}

/** Under their content, several slides may have a bar with what follows from it, where the layouts end. */
function endOnSlides(own: number, placed: Box[][], height: number): number {
  const ends = placed.map(boxes => Math.max(...boxes.map(box => box.y + box.h)))
  const near = (end: number) => ends.filter(other => Math.abs(other - end) < 0.002 * height).length
  const lower = ends.filter(end => end > own && end < own + 0.12 * height && near(end) >= Math.max(3, ends.length / 4))
  return Math.max(own, ...lower)
}
