import type { Box } from '../../../../shared/slides/elements'
import { isInOrder, isWinding, type NamedDesign } from '../../../../shared/slides/template-designs'
import {
  areaOf,
  bottomOf,
  medianOf,
  middleAcross,
  middleDown,
  overlapOf,
  rightOf,
  spanOf,
} from '../../layouts/pieces/geometry'
import { child, whole } from '../nodes'
import { correct } from './correct-place'
import type { Leaf } from './leaves'

/**
 * Moves the parts that are shown to where they fill the room of all, and makes them as wide as that needs. What belongs to
 * the other parts is no longer there: the orders of that. `k`: points of the page an EMU.
 */
export function spreadParts(leaves: Leaf[], design: NamedDesign, k: number): number[] {
  const { signs = [], things, shown = design.parts?.length } = design
  const parts = (design.parts ?? []).map((part, i) => [...part, ...signs.slice(i, i + 1)])
  const words = parts.map(part => spanOf(part.flatMap(order => leaves[order]?.box ?? [])))
  if (shown === undefined || shown === parts.length || !words.every(box => !!box)) return []
  const isIn = (box: Box | undefined, by: Box) => !!box && areaOf(overlapOf(box, by)) > 0.9 * areaOf(box)
  const orders = parts.flat()
  // A card is as wide as its part, while a band reaches behind several.
  const drawn = leaves.flatMap(({ box }, order) => (box && !orders.includes(order) ? { box, order } : []))
  const isBehind = (one: Box, part: number) =>
    !!parts[part]?.some(order => isIn(leaves[order]?.box, one)) &&
    words.every((other, i) => i === part || areaOf(overlapOf(other, one)) === 0)
  const plates = platesOver(
    words,
    drawn.map(({ box }) => box),
  )
  const boxes = words.map((own, part) => {
    const behind = drawn.flatMap(({ box }) => (isBehind(box, part) ? box : []))
    return spanOf([own, ...plates.slice(part, part + 1), ...behind]) ?? own
  })
  const isNear = (middle: number, [from, to]: number[], slack: number) =>
    middle >= (from ?? 0) - slack && middle <= (to ?? 0) + slack
  const belongsTo = (box: Box) =>
    boxes.findIndex(
      part =>
        isNear(middleAcross(box), [part.x, rightOf(part)], 2) &&
        isNear(middleDown(box), [part.y, bottomOf(part)], isWinding(design) ? 0 : 0.5 * box.h + 4) &&
        box.w < 1.2 * part.w &&
        box.h < 2 * part.h,
    )
  const all = [
    ...parts.map((part, i) => ({ i, orders: part })),
    ...drawn.map(({ box, order }) => ({ i: belongsTo(box), orders: [order] })),
  ]
  // The shadow under it is about as wide.
  const isOfThing = (box: Box) =>
    !!things &&
    leaves.some(
      ({ node, box: thing }) =>
        node.localName === 'pic' && !!thing && areaOf(overlapOf(thing, box)) > 0 && box.w < 1.2 * thing.w,
    )
  const slots = slotsFor(boxes, shown, design)
  const gone: number[] = []
  for (const { i, orders } of all) {
    const [from, to] = [boxes[i], slots[i]]
    if (i >= shown) gone.push(...orders)
    else if (from && to)
      for (const order of orders) {
        const { node, box } = leaves[order] ?? {}
        const isFixed = signs.includes(order) || (!!node && !!box && (isRound(node, box) || isOfThing(box)))
        if (node && box) correct(node, moved(box, from, to, isFixed), k * scaleIn(node))
      }
  }
  for (const { box, order } of drawn) {
    const { node } = leaves[order] ?? {}
    if (!node || belongsTo(box) >= 0) continue
    if (isWinding(design)) {
      if (isAfterLast(box, boxes, slots)) gone.push(order)
      continue
    }
    const link = betweenParts(box, boxes, slots)
    if (link?.isOver) gone.push(order)
    else correct(node, link ?? shortened(box, boxes, slots), k * scaleIn(node))
  }
  return gone
}

/** A disc or the like right over the words of each part, for a number or an icon, or a line as wide as they are. */
function platesOver(words: Box[], drawn: Box[]): Box[] {
  const plates = words.flatMap(part => {
    const isLine = ({ w, h }: Box) => h < 8 && w > 0.8 * part.w
    const isOver = (box: Box) =>
      Math.abs(middleAcross(box) - middleAcross(part)) < 0.1 * part.w &&
      box.w < 1.2 * part.w &&
      bottomOf(box) <= part.y + 4 &&
      part.y - bottomOf(box) < (isLine(box) ? 24 : 0.3 * box.h)
    return drawn.find(isOver) ?? []
  })
  const [first] = plates
  const areAlike = plates.every(({ w, h }) => !!first && Math.abs(w - first.w) + Math.abs(h - first.h) < 4)
  return plates.length === words.length && areAlike ? plates : []
}

/** In several rows, an arrow that led on from the last part which is shown. */
function isAfterLast(box: Box, boxes: Box[], slots: Box[]): boolean {
  const [whole, now, last] = [spanOf(boxes), spanOf(slots), slots.at(-1)]
  if (!whole || !now || !last || middleDown(box) > bottomOf(whole) || middleDown(box) < last.y) return false
  const isBeside = middleAcross(box) > rightOf(last) && middleAcross(box) < rightOf(whole)
  return middleDown(box) > bottomOf(now) || isBeside
}

/** An arrow from one part of a row to the next stays between these. `isOver`: there is no next one any more. */
function betweenParts(box: Box, boxes: Box[], slots: Box[]): { across: number; isOver: boolean } | undefined {
  const [gaps, whole] = [gapsBetween(boxes), spanOf(boxes)]
  const gap = gaps.findIndex(({ x, w }) => w > -2 && Math.abs(x + w / 2 - middleAcross(box)) < 8)
  const [from, to] = [gaps[gap], gapsBetween(slots)[gap]]
  if (!from || !whole || !isBeside(box, whole) || box.w > 0.2 * whole.w) return undefined
  return { across: to ? to.x + to.w / 2 - from.x - from.w / 2 : 0, isOver: !to }
}

/** From left to right. */
function gapsBetween(boxes: Box[]): Pick<Box, 'x' | 'w'>[] {
  const row = boxes.toSorted((one, other) => one.x - other.x)
  return row.slice(1).map((next, i) => {
    const x = rightOf(row[i] ?? next)
    return { x, w: next.x - x }
  })
}

/** A line behind all parts ends as far after the last one as it did. */
function shortened(box: Box, boxes: Box[], slots: Box[]) {
  const [whole, now] = [spanOf(boxes), spanOf(slots)]
  const last = slots.length - 1
  const [from, to] = [boxes[last], slots[last]]
  if (!whole || !now || !from || !to) return {}
  const isDown = box.w < 8 && box.h > 0.6 * whole.h && box.h < 1.2 * whole.h && isBeside(box, whole)
  const isAcross = box.h < 8 && box.w > 0.6 * whole.w && rightOf(box) < rightOf(whole) - 2 && isBeside(box, whole)
  return isDown ? { taller: bottomOf(now) - bottomOf(whole) } : isAcross ? { wider: to.x - from.x } : {}
}

/** It has a part of its length in common with them. */
const isBeside = (line: Box, parts: Box) =>
  line.x < rightOf(parts) && rightOf(line) > parts.x && line.y < bottomOf(parts) && bottomOf(line) > parts.y

/** A group's shapes lie in a space of its own. */
export function scaleIn(node: Element): number {
  const group = node.parentElement
  const frame = group?.localName === 'grpSp' ? child(group, 'grpSpPr', 'xfrm') : undefined
  if (!group || !frame) return 1
  const [outer = 1, inner = outer] = ['ext', 'chExt'].map(name => whole(child(frame, name), 'cx') || undefined)
  return (outer / inner) * scaleIn(group)
}

/** In a column they follow each other as before, and in a row they get wider. */
function slotsFor(boxes: Box[], shown: number, design: NamedDesign): Box[] {
  const [first, last] = [boxes[0], boxes[shown - 1]]
  if (!first || !last) return []
  const asDrawn = isInOrder(design) ? boxes : [...boxes.slice(0, shown - 1), ...boxes.slice(shown), last]
  if (design.isGrid) return asDrawn.slice(0, shown)
  // Arrows reach into each other.
  const isRow = boxes.every(box => box === first || Math.abs(middleAcross(box) - middleAcross(first)) > 0.5 * first.w)
  // Discs that grow stand over words in one line.
  const isLevel = isRow && boxes.every(box => Math.abs(bottomOf(box) - bottomOf(first)) < 8)
  const yAt = (i: number) => ((isLevel ? boxes : asDrawn)[i] ?? first).y
  if (!isRow) return boxes.slice(0, shown).map((box, i) => ({ ...box, y: yAt(i) }))
  const byPlace = boxes.toSorted((one, other) => one.x - other.x)
  const gap = medianOf(byPlace.slice(1).map((box, i) => box.x - rightOf(byPlace[i] ?? box)))
  const whole = spanOf(boxes) ?? first
  const w = (whole.w - gap * (shown - 1)) / shown
  const isLeftwards = first.x > last.x
  return boxes.slice(0, shown).map((box, i) => {
    const at = isLeftwards ? shown - 1 - i : i
    return { ...box, x: whole.x + at * (w + gap), y: yAt(i), w }
  })
}

/** A wheel, a star or a picture, which would be out of shape if it got wider. */
function isRound(node: Element, { w, h }: Box): boolean {
  const form = child(node, 'spPr', 'prstGeom')?.getAttribute('prst') ?? ''
  const isShape = !!child(node, 'spPr', 'custGeom') || !/^$|rect|homePlate|chevron|arrow/i.test(form)
  return (node.localName === 'pic' || isShape) && Math.abs(w - h) < 0.1 * h
}

/** What is as wide as its part grows with it. A disc or an icon stays as it is, in the middle or at its side. */
function moved(box: Box, from: Box, to: Box, isFixed: boolean) {
  const [more, down] = [to.w - from.w, to.y - from.y]
  const start = to.x - from.x
  if (box.w > 0.6 * from.w && !isFixed) return { across: start, wider: more, down }
  const isCentred = Math.abs(middleAcross(box) - middleAcross(from)) < 0.1 * from.w
  return { across: start + (isCentred ? more / 2 : middleAcross(box) > middleAcross(from) ? more : 0), down }
}
