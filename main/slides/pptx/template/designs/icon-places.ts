import type { Box } from '../../../../../shared/slides/elements'
import type { TemplatePart, TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace } from '../../../../../shared/slides/template-designs'
import { type Leaf, leavesOf, treeOf } from './leaves'
import type { OwnSlides } from './own-slides'
import { extentOf, overlaps } from './places'
import { inReadingOrder } from './reading-order'

/**
 * Some layouts only draw discs or little boxes, onto each of which people copy an icon by hand, or leave room for one before
 * each heading. Without it they look forgotten, so there is a place where the company's own slides have their icons.
 */
export function iconPlaces(
  { part, xml }: TemplatePart,
  read: OwnSlides['read'],
  size: TemplateParts['size'],
): DesignPlace[] {
  const plates = emptyPlates(leavesOf(treeOf(xml)), size)
  const [boxes = []] = read.flatMap(({ slide, leaves }) => {
    const found = slide.layout === part ? [iconBoxes(plates, leaves), beforeHeadings(leaves, size)] : []
    return found.filter(({ length }) => length > 1)
  })
  return boxes.map(box => ({
    kind: 'picture',
    order: -1,
    letters: 0,
    extent: extentOf(box, size),
    box,
    isIcon: true,
  }))
}

/** Little ones, on which the layout itself has nothing. */
export function emptyPlates(leaves: Leaf[], { cx, cy }: TemplateParts['size']): Box[] {
  const isLittle = ({ w, h }: Box) => w * h < 0.06 * cx * cy && Math.max(w, h) < 2 * Math.min(w, h)
  return leaves.flatMap(({ kind, fill, isPlaced, box }, i) => {
    const isPlate = kind === 'drawn' && !!fill && !isPlaced && isLittle(box)
    return isPlate && !leaves.slice(i + 1).some(above => overlaps(above.box, box)) ? box : []
  })
}

/** On a slide that has icons on several plates alike: as large as all its icons need, on each of these plates. */
function iconBoxes(plates: Box[], leaves: Leaf[]): Box[] {
  const drawings = leaves.filter(({ kind, isPlaced }) => !isPlaced && ['drawn', 'picture'].includes(kind))
  const filled = plates.flatMap(plate => {
    const strokes = drawings.flatMap(({ box }) => (isOn(box, plate) ? box : []))
    return strokes.length > 0 ? { plate, strokes } : []
  })
  const [first, ...others] = filled
  if (!first || others.length === 0) return []
  const strokes = filled.flatMap(one => one.strokes.map(box => moved(box, -one.plate.x, -one.plate.y)))
  const [left, top] = [Math.min(...strokes.map(({ x }) => x)), Math.min(...strokes.map(({ y }) => y))]
  const w = Math.max(...strokes.map(box => box.x + box.w)) - left
  const h = Math.max(...strokes.map(box => box.y + box.h)) - top
  const alike = plates.filter(plate => isAsLarge(plate, first.plate)).map(box => ({ box }))
  return inReadingOrder(alike).map(({ box }) => ({ x: box.x + left, y: box.y + top, w, h }))
}

/** Little pictures of one size, each right before a text in a place of its layout. */
function beforeHeadings(leaves: Leaf[], { cx }: TemplateParts['size']): Box[] {
  const texts = leaves.filter(({ isPlaced, isTitle, words }) => isPlaced && !isTitle && words)
  const pictures = leaves.filter(({ kind, isPlaced, box }) => kind === 'picture' && !isPlaced && box.w < 0.1 * cx)
  const before = pictures.flatMap(({ box }) => {
    const [middle, right] = [box.y + box.h / 2, box.x + box.w]
    const isNext = (text: Box) =>
      text.x >= right && text.x - right < 0.03 * cx && middle > text.y && middle < text.y + text.h
    return texts.some(text => isNext(text.box)) ? [box] : []
  })
  return before.length === pictures.length && before.every(box => isAsLarge(box, before[0] ?? box)) ? before : []
}

const moved = (box: Box, x: number, y: number): Box => ({ ...box, x: box.x + x, y: box.y + y })

export const isOn = ({ x, y, w, h }: Box, plate: Box) =>
  x >= plate.x && y >= plate.y && x + w <= plate.x + plate.w && y + h <= plate.y + plate.h

export const isAsLarge = (one: Box, other: Box) =>
  Math.abs(one.w - other.w) < 0.02 * other.w && Math.abs(one.h - other.h) < 0.02 * other.h
