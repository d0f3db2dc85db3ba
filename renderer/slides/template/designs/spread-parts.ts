import type { Box, Size } from '../../../../shared/slides/elements'
import { isWinding, type NamedDesign } from '../../../../shared/slides/template-designs'
import {
  areaOf,
  bottomOf,
  medianOf,
  middleAcross,
  middleDown,
  overlapOf,
  rightOf,
  spanOf,
  touches,
} from '../../layouts/pieces/geometry'
import { measuresOf, presetName } from '../drawing/preset-path'
import { child, children, whole } from '../nodes'
import { correct } from './correct-place'
import { isLeftOut, type Leaf } from './leaves'
import { branchesTo, isLineTo, moveBranch } from './links'
import { drawingsAmong, marksOfParts, type PartMark } from './marks-of-parts'

/**
 * Moves the parts that are shown to where they fill the room of all, and makes them as wide as that needs. What belongs to
 * the other parts is no longer there: the orders of that. `k`: points of the page an EMU.
 */
export function spreadParts(leaves: Leaf[], design: NamedDesign, k: number): number[] {
  const { signs = [], things, shown = design.parts?.length } = design
  const parts = (design.parts ?? []).map((part, i) => [...part, ...signs.slice(i, i + 1)])
  const words = parts.map(part => spanOf(part.flatMap(order => leaves[order]?.box ?? [])))
  if (shown === undefined || shown === parts.length || !words.every(box => !!box)) return []
  if (design.isFixed && haveOverlap(words)) return [...parts.slice(shown).flat(), ...drawnAtEach(leaves, parts, shown)]
  const isIn = (box: Box | undefined, by: Box) => !!box && areaOf(overlapOf(box, by)) > 0.9 * areaOf(box)
  const branches = design.isLinked && areInRow(words) && areLevel(words) ? branchesTo(words, leaves) : []
  const orders = [...parts.flat(), ...branches.map(({ order }) => order)]
  // A card is as wide as its part, while a band reaches behind several.
  const drawn = leaves.flatMap(({ node, box }, order) => (box && !orders.includes(order) ? { node, box, order } : []))
  const isBehind = (one: Box, part: number) =>
    !!parts[part]?.some(order => isIn(leaves[order]?.box, one)) &&
    words.every((other, i) => i === part || areaOf(overlapOf(other, one)) === 0)
  const plates = platesOver(
    words,
    drawn.map(({ box }) => box),
  )
  const pictures = things
    ? drawn.flatMap(({ node, box }) => (node.localName === 'pic' || isLeftOut(node) ? box : []))
    : []
  const boxes = words.map((own, part) => {
    const behind = drawn.flatMap(({ box }) => (isBehind(box, part) ? box : []))
    return spanOf([own, ...plates.slice(part, part + 1), ...behind, ...nearestTo(own, pictures)]) ?? own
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
  const isRow = areInRow(words)
  const isOther = ({ order }: { order: number }) => design.places.every(place => place.order !== order)
  const marks = design.isGrid ? new Map<number, PartMark>() : marksOfParts(drawn.filter(isOther), words, isRow)
  const middle = isRow ? middleAcross : middleDown
  const along = words.toSorted((one, other) => middle(one) - middle(other)).map(box => words.indexOf(box))
  const asDrawn = asWereDrawn([...words.keys()], design)
  /** The part that it belongs to, and where that goes. */
  const ownOf = ({ box, order }: { box: Box; order: number }) => {
    const mark = marks.get(order)
    const i = mark ? (along[mark.at] ?? -1) : belongsTo(box)
    if (!mark?.isOfPlace && !mark?.isBetween) return { i, slot: i }
    const [own, next] = [mark.at, mark.at + 1].map(at => asDrawn.indexOf(along[at] ?? -1))
    return { i, slot: mark.isBetween && (next ?? 0) >= shown ? shown : (own ?? i) }
  }
  const all = [
    ...parts.map((part, i) => ({ i, slot: i, orders: part })),
    ...drawn.map(one => ({ ...ownOf(one), orders: [one.order] })),
  ]
  // The shadow under it is about as wide.
  const isOfThing = (box: Box) =>
    !!things &&
    leaves.some(
      ({ node, box: thing }) =>
        node.localName === 'pic' && !!thing && areaOf(overlapOf(thing, box)) > 0 && box.w < 1.2 * thing.w,
    )
  const areFilled = leaves.some(
    ({ node, box }) => !!box && node.localName === 'pic' && boxes.some(part => isIn(box, part) && box.w > 0.9 * part.w),
  )
  const slots = slotsFor(boxes, { shown, areFilled }, branches.length > 0 ? { ...design, isLinked: false } : design)
  const small = drawn.filter(one => {
    const part = marks.has(one.order) || !isOther(one) ? undefined : boxes[belongsTo(one.box)]
    return !!part && one.box.w < 0.9 * part.w && one.box.h < 0.9 * part.h
  })
  const drawings = drawingsAmong(small.map(({ box }) => box))
  // What stands in a form that stays as it is goes with it.
  const holders = leaves
    .flatMap(({ node, box }) => (box && keepsForm(node, box) ? box : []))
    .toSorted((one, other) => areaOf(other) - areaOf(one))
  const gone: number[] = []
  for (const { i, slot, orders } of all) {
    const [from, to] = [boxes[i], slots[slot]]
    if (slot >= shown) gone.push(...orders)
    else if (from && to)
      for (const order of orders) {
        const { node, box } = leaves[order] ?? {}
        if (!node || !box) continue
        const drawing = drawings.get(box)
        const holder = holders.find(one => isIn(drawing ?? box, one))
        const isFixed = !!holder || !!drawing || signs.includes(order) || isOfThing(box)
        correct(node, moved(holder ?? drawing ?? box, from, to, isFixed), k * scaleIn(node))
      }
  }
  for (const branch of branches) {
    const { order, part } = branch
    const [leaf, from, to] = [leaves[order], boxes[part], slots[part]]
    if (!to) gone.push(order)
    else if (leaf && from)
      moveBranch(leaf, branch, middleAcross(to) - middleAcross(from), to.y - from.y, k * scaleIn(leaf.node))
  }
  const reach = spanOf([...boxes, ...drawn.flatMap(({ box, order }) => (marks.has(order) ? box : []))])
  for (const { node, box, order } of drawn) {
    if (ownOf({ box, order }).i >= 0) continue
    if (design.isLinked && isLineTo({ node, box }, words.slice(shown))) {
      gone.push(order)
      continue
    }
    if (isWinding(design)) {
      if (isAfterLast(box, boxes, slots)) gone.push(order)
      continue
    }
    const link = isRow ? betweenParts(box, boxes, slots) : undefined
    if (link?.isOver) gone.push(order)
    else correct(node, link ?? withParts(box, { boxes, slots, reach, isRow }), k * scaleIn(node))
  }
  return gone
}

function nearestTo(words: Box, pictures: Box[]): Box[] {
  const distance = (box: Box) =>
    Math.hypot(middleAcross(box) - middleAcross(words), middleDown(box) - middleDown(words))
  return pictures.toSorted((one, other) => distance(one) - distance(other)).slice(0, 1)
}

/** Parts that are gone take along what all have in the same place, as a bar before each line of the list beside a map. */
function drawnAtEach(leaves: Leaf[], parts: number[][], shown: number): number[] {
  const drawn = leaves.flatMap(({ box }, order) => (box && !parts.flat().includes(order) ? [{ box, order }] : []))
  const isAt = (box: Box, word: number | undefined, like: Box, own: number) => {
    const [from, to] = [leaves[word ?? -1]?.box, leaves[own]?.box]
    const slips = from && to && [box.x - from.x - like.x + to.x, box.y - from.y - like.y + to.y]
    return !!slips && [...slips, box.w - like.w, box.h - like.h].every(slip => Math.abs(slip) < 2)
  }
  const [left, gone] = [parts.slice(0, shown), parts.slice(shown)].map(some =>
    some.flatMap(part =>
      part.flatMap((own, at) => {
        const isAtAll = (like: Box) => parts.every(other => drawn.some(({ box }) => isAt(box, other[at], like, own)))
        return drawn.flatMap(({ box, order }) => (isAtAll(box) ? order : []))
      }),
    ),
  )
  // A line between two of them still ends the last one.
  return gone?.filter(order => !left?.includes(order)) ?? []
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
  if (!from || !whole || !touches(box, whole) || box.w > 0.2 * whole.w) return undefined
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

interface Moved {
  boxes: Box[]
  slots: Box[]
  /** Of all that belongs to the parts. */
  reach?: Box
  isRow: boolean
}

/** A line behind all parts, or up to one of them, begins and ends where it did beside these. */
function withParts(box: Box, { boxes, slots, reach, isRow }: Moved) {
  const [long, thick] = isRow ? [box.w, box.h] : [box.h, box.w]
  const whole = reach && (isRow ? reach.w : reach.h)
  if (!whole || thick > 14 || long < 0.4 * whole || long > 1.2 * whole || !touches(box, reach)) return {}
  const [start, size] = isRow ? (['x', 'w'] as const) : (['y', 'h'] as const)
  const moved = (end: number) => {
    const farFrom = (part: Box) => Math.max(part[start] - end, end - part[start] - part[size], 0)
    const middle = (part: Box) => part[start] + part[size] / 2
    const [from] = boxes.toSorted(
      (one, other) => farFrom(one) - farFrom(other) || Math.abs(middle(one) - end) - Math.abs(middle(other) - end),
    )
    const to = from && (slots[boxes.indexOf(from)] ?? slots.at(-1))
    if (!from || !to) return 0
    const [before, more] = [to[start] - from[start], to[size] - from[size]]
    const side = (end - middle(from)) / from[size]
    return before + (Math.abs(side) < 0.1 ? more / 2 : side > 0 ? more : 0)
  }
  const [first, last] = [moved(box[start]), moved(box[start] + long)]
  return isRow ? { across: first, wider: last - first } : { down: first, taller: last - first }
}

/** A group's shapes lie in a space of its own. */
export function scaleIn(node: Element): number {
  const group = node.parentElement
  const frame = group?.localName === 'grpSp' ? child(group, 'grpSpPr', 'xfrm') : undefined
  if (!group || !frame) return 1
  const [outer = 1, inner = outer] = ['ext', 'chExt'].map(name => whole(child(frame, name), 'cx') || undefined)
  return (outer / inner) * scaleIn(group)
}

/** Which of them stood in each place. */
const asWereDrawn = <Part>(parts: Part[], { order = [] }: NamedDesign): Part[] =>
  order.length > 0 ? order.flatMap((_, place) => parts[order.indexOf(place)] ?? []) : parts

/** Arrows reach into each other. */
const areInRow = ([first, ...others]: Box[]) =>
  !!first && others.every(box => Math.abs(middleAcross(box) - middleAcross(first)) > 0.5 * first.w)

const areLevel = (boxes: Box[]) => boxes.every(box => Math.abs(bottomOf(box) - bottomOf(boxes[0] ?? box)) < 8)

/** In a column they follow each other as before, and in a row they get wider, unless pictures fill them from side to side. */
function slotsFor(
  boxes: Box[],
  { shown, areFilled }: { shown: number; areFilled: boolean },
  design: NamedDesign,
): Box[] {
  const [first, last] = [boxes[0], boxes[shown - 1]]
  if (!first || !last) return []
  const asDrawn = asWereDrawn(boxes, design)
  if (design.isGrid || design.isLinked) return asDrawn.slice(0, shown)
  // Discs that grow stand over words in one line.
  const isRow = areInRow(boxes)
  const isLevel = isRow && areLevel(boxes)
  const yAt = (i: number) => ((isLevel ? boxes : asDrawn)[i] ?? first).y
  if (!isRow) return boxes.slice(0, shown).map((box, i) => ({ ...box, y: yAt(i) }))
  const byPlace = boxes.toSorted((one, other) => one.x - other.x)
  const gap = medianOf(byPlace.slice(1).map((box, i) => box.x - rightOf(byPlace[i] ?? box)))
  const whole = spanOf(boxes) ?? first
  const widest = (whole.w - gap * (shown - 1)) / shown
  const w = areFilled ? first.w : widest
  const start = whole.x + (shown * (widest - w)) / 2
  const isLeftwards = first.x > last.x
  const spread = boxes.slice(0, shown).map((box, i) => {
    const at = isLeftwards ? shown - 1 - i : i
    return { ...box, x: start + at * (w + gap), y: yAt(i), w }
  })
  // Those that stood above and below others need not do so any more.
  return haveOverlap(spread) && !haveOverlap(boxes) ? asDrawn.slice(0, shown) : spread
}

/** More than a little, as arrows do that reach into each other. */
const haveOverlap = (boxes: Box[]) =>
  boxes.some((one, i) =>
    boxes.slice(i + 1).some(other => {
      const { w, h } = overlapOf(one, other)
      return w > 0.2 * Math.min(one.w, other.w) && h > 0
    }),
  )

/** A wheel, a star, an arch or a portrait, which would be out of shape if it got wider. */
function keepsForm(node: Element, { w, h }: Box): boolean {
  if (w > 1.1 * h) return false
  const form = child(node, 'spPr', 'prstGeom')?.getAttribute('prst') ?? ''
  const isShape = !!child(node, 'spPr', 'custGeom') || !/^$|rect|homePlate|chevron|arrow/i.test(form)
  return node.localName === 'pic' || (isShape && w > 0.9 * h) || hasRoundEnd(node, { w, h })
}

/** One curve reaches from a side to the middle, and not only around a corner. */
function hasRoundEnd(node: Element, size: Size): boolean {
  const [ready, drawn] = ['prstGeom', 'custGeom'].map(name => child(node, 'spPr', name))
  const form = presetName(ready) ?? ''
  const { handle } = measuresOf(ready, size)
  if (form === 'ellipse') return true
  if (/^round/.test(form)) return ['adj', 'adj1', 'adj2'].some(name => handle(name, 0) > 0.4)
  return children(child(drawn, 'pathLst'), 'path').some(path =>
    children(path, 'arcTo', 'cubicBezTo').some(curve => {
      const across = children(curve, 'pt').map(point => whole(point, 'x') ?? 0)
      const reach = whole(curve, 'wR') ?? Math.max(...across) - Math.min(...across)
      return reach > 0.4 * (whole(path, 'w') ?? Infinity)
    }),
  )
}

/** What is as wide as its part grows with it. A disc or an icon stays as it is, in the middle or at its side. */
function moved(box: Box, from: Box, to: Box, isFixed: boolean) {
  const [more, down] = [to.w - from.w, to.y - from.y]
  const start = to.x - from.x
  if (box.w > 0.6 * from.w && !isFixed) return { across: start, wider: more, down }
  const aside = Math.abs(middleAcross(box) - middleAcross(from))
  // One that is nearly as wide begins where its words do.
  const isAtStart = Math.abs(box.x - from.x) < 1 && aside > 2
  const isCentred = aside < 0.1 * from.w && !isAtStart
  return { across: start + (isCentred ? more / 2 : middleAcross(box) > middleAcross(from) ? more : 0), down }
}
