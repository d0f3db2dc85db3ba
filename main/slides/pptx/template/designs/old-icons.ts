import type { Box } from '../../../../../shared/slides/elements'
import { areStrokesOfOne, isDetail, isWithin, together } from '../../../../../shared/slides/strokes'
import type { TemplateParts } from '../../../../../shared/slides/template'
import { countingMarks } from './counting-marks'
import { isAsLarge } from './icon-places'
import type { Leaf } from './leaves'
import { isVerdict } from './verdicts'

/** Of the page's width. What is larger is a picture. */
const largestIcon = 0.12

/**
 * Small drawings beside the words of a finished slide, each about what was said there: a snowflake over "Winter". Those
 * that are the same at each place, or stand on other slides as well, say nothing of their own. Answers their places
 * among `leaves`.
 */
export function iconsOfOldWords(leaves: Leaf[], slides: Leaf[][], { cx }: TemplateParts['size']): number[] {
  const small = smallDrawings(leaves, largestIcon * cx)
  const drawings = without(small, countsAmong(small, leaves))
  const plates = platesAmong(drawings, leaves)
  const icons = drawings.flatMap(drawing => iconOn(plates, drawing, leaves, cx))
  const isElsewhere = (icon: Icon) => slides.some(slide => isDrawnOn(slide, icon, leaves, 0.003 * cx))
  const known = new Set([...plates, ...icons.flatMap(({ orders }) => orders)])
  const others = drawings.flat().flatMap(order => (known.has(order) ? [] : (leaves[order] ?? [])))
  const pictures = picturesOfMore(leaves, icons, others, 0.1 * cx)
  const gone = icons.filter(
    icon =>
      icons.filter(other => other.presets === icon.presets && isSameDrawing(other.numbers, icon.numbers)).length ===
        1 &&
      !icon.orders.every(order => isVerdict(leaves[order] ?? {})) &&
      !isElsewhere(icon) &&
      !pictures.some(({ box }) => isMiddleIn(icon.box, box)),
  )
  // One alone may be a logo, unless it stands in a box with what it is about.
  if (gone.length < 2 && !gone.some(({ box }) => isInBoxOfWords(box, leaves, cx))) return []
  // Beside bare leaves, one with its icon would look forgotten.
  const beside = gone.some(({ isOnPlate }) => isOnPlate) ? icons.filter(({ isOnPlate }) => isOnPlate) : []
  const bare = drawings.map(drawing => drawing.filter(order => !plates.has(order)))
  // A sign for 30 km/h is one of them.
  const signs = leaves.flatMap(({ kind, words }, order) => (kind === 'words' && words.length < 4 ? [[order]] : []))
  const alike = [...bare, ...signs].filter(standsLike(gone, leaves, 0.01 * cx))
  return [...new Set([...[...gone, ...beside].flatMap(({ orders }) => orders), ...alike.flat()])]
}

/** Marks that count its parts are drawn on this slide. */
export const showsCounts = (leaves: Leaf[], { cx }: TemplateParts['size']) =>
  countsAmong(smallDrawings(leaves, largestIcon * cx), leaves).length > 0

const countsAmong = (drawings: number[][], leaves: Leaf[]) =>
  countingMarks(drawings, drawing => drawing.flatMap(order => leaves[order] ?? []))

function isDrawnOn(slide: Leaf[], { outline, box: own, orders }: Icon, leaves: Leaf[], slack: number): boolean {
  const parts = orders.flatMap(order => leaves[order] ?? [])
  const isHere = (part: Leaf) =>
    slide.some(
      ({ preset, box }) => preset === part.preset && isWithin(box, part.box, slack) && isWithin(part.box, box, slack),
    )
  // A logo of usual shapes is known by where these are.
  return parts.some(part => part.outline)
    ? slide.some(one => one.outline && isWithin(one.box, own, slack) && outline.includes(one.outline))
    : parts.every(isHere)
}

/** A plain star or an arrow that has the place beside its words which the others have beside theirs is an icon, too. */
function standsLike(icons: Icon[], leaves: Leaf[], slack: number): (drawing: number[]) => boolean {
  const texts = leaves.filter(({ kind }) => kind === 'words')
  const from = (icon: Box, own: number[] = []) =>
    texts
      .filter(text => own.every(order => leaves[order] !== text))
      .map(({ box }) => box)
      .map(({ x, y }) => [icon.x + icon.w / 2 - x, icon.y + icon.h / 2 - y] as const)
      .toSorted((one, other) => Math.hypot(...one) - Math.hypot(...other))
  const places = icons.flatMap(({ box }) => from(box).slice(0, 1))
  const sides = icons.map(({ box }) => Math.max(box.w, box.h))
  return drawing => {
    const box = around(drawing.flatMap(order => leaves[order]?.box ?? []))
    const isSized = sides.some(side => Math.abs(Math.max(box.w, box.h) - side) < 0.5 * side)
    const isThere = from(box, drawing).some(([x, y]) =>
      places.some(place => Math.abs(place[0] - x) < slack && Math.abs(place[1] - y) < slack),
    )
    return drawing.length > 0 && isSized && isThere
  }
}

function isInBoxOfWords(icon: Box, leaves: Leaf[], cx: number): boolean {
  return leaves.some(
    ({ kind, outline, box }) =>
      kind === 'drawn' &&
      !outline &&
      box.w < 0.95 * cx &&
      box.h < 0.15 * cx &&
      isWithin(icon, box, 0) &&
      leaves.some(one => one.kind === 'words' && isWithin(one.box, box, 0.003 * cx)),
  )
}

interface Icon {
  orders: number[]
  outline: string
  /** All in its outline. */
  numbers: number[]
  presets: string
  box: Box
  isOnPlate: boolean
}

/** In EMU: many a line ends on the rim of its drawing. */
const hair = 1000

/** `most`: how wide or high one is. */
function smallDrawings(leaves: Leaf[], most: number): number[][] {
  const isSmall = ({ w, h }: Box) => Math.max(w, h) < most
  const isShape = ({ kind, box }: Leaf) => kind === 'drawn' && isSmall(box) && box.w > 0 && box.h > 0
  const shapes = leaves.filter(leaf => isShape(leaf) && !isOffLarger(leaf, leaves, most))
  // A line is one of its strokes, or leads from one to the next.
  const isStroke = (line: Leaf) =>
    line.kind === 'drawn' &&
    shapes.some(
      shape => isWithin(line.box, shape.box, hair) || areGrouped(line, shape, most) || isDetail(line.box, shape.box),
    )
  const drawn = leaves.flatMap((leaf, order) => (shapes.includes(leaf) || isStroke(leaf) ? order : []))
  // Arrows that lead from one to the next belong to none.
  const isRepeated = (order: number) => {
    const [leaf] = shapes.filter(shape => shape === leaves[order])
    const alike = shapes.filter(
      shape =>
        !!leaf?.outline &&
        isAsLarge(shape.box, leaf.box) &&
        isSameDrawing(numbersIn(shape.outline), numbersIn(leaf.outline)),
    )
    return alike.length > 1
  }
  // Two figures on one segment of a ring are no drawing with it.
  return touching(drawn, leaves, most).flatMap(drawing => {
    if (isSmall(around(drawing.flatMap(order => leaves[order]?.box ?? [])))) return [drawing]
    const own = without(drawing, baseOf(drawing, leaves))
    const repeated = own.filter(isRepeated)
    // The walls of a house lie on each other, and are no icons.
    const isWall = (order: number) =>
      repeated.some(other => {
        const [one, wall] = [leaves[order]?.box, leaves[other]?.box]
        return !!one && !!wall && (isMiddleIn(one, wall) || isMiddleIn(wall, one))
      })
    return touching(without(own, repeated), leaves, most).filter(piece => !piece.some(isWall))
  })
}

/** On a map, islands are grouped with the land, and have its colour. */
const isOffLarger = (small: Leaf, leaves: Leaf[], most: number) =>
  !!small.outline &&
  leaves.some(
    ({ outline, fill, box, groups }) =>
      !!outline &&
      !!fill &&
      fill === small.fill &&
      Math.max(box.w, box.h) > most &&
      groups.some(group => small.groups.includes(group)) &&
      !isMiddleIn(small.box, box),
  )

/** Whoever drew them keeps them together. */
const isOneGroup = ([first, ...others]: Leaf[], most: number) =>
  !!first && others.every(other => areGrouped(first, other, most))

/** `most`: how wide or high the group is. */
const areGrouped = (one: Leaf, other: Leaf, most: number) =>
  one.groups.some(group => Math.max(group.w, group.h) < most && other.groups.includes(group))

function iconOn(plates: Set<number>, drawing: number[], leaves: Leaf[], cx: number): Icon[] {
  const orders = drawing.filter(order => !plates.has(order))
  const parts = orders.flatMap(order => leaves[order] ?? [])
  const box = around(parts.map(part => part.box))
  const isOnPlate = orders.length < drawing.length
  const isWhole = isOnPlate || isOneGroup(parts, largestIcon * cx)
  const outline = parts.flatMap(part => part.outline ?? []).join() || (isWhole ? usualShapes(parts, box) : '')
  const presets = parts.map(({ preset }) => preset).join()
  const holdsWords = leaves.some(({ kind, box: words }) => kind === 'words' && isMiddleIn(words, box))
  const isSized = Math.max(box.w, box.h) < largestIcon * cx && Math.min(box.w, box.h) > 0.012 * cx
  return outline && !holdsWords && isSized
    ? [{ orders, outline, numbers: numbersIn(outline), presets, box, isOnPlate }]
    : []
}

/** Ready-made shapes that people take for icons. */
const showsThing = /^(heart|sun|moon|cloud|lightningBolt|smileyFace|teardrop|gear\d|star\d+|math\w+|plus|can|cube)$/

/** A clock of a circle and two hands is known by how these lie. Alone, a heart is a drawing, and a circle is none. */
function usualShapes(parts: Leaf[], { x, y, w, h }: Box): string {
  const share = (length: number) => Math.round((100 * length) / Math.max(w, h))
  return parts.length > 1 || parts.some(({ preset = '' }) => showsThing.test(preset))
    ? parts.flatMap(({ box }) => [box.x - x, box.y - y, box.w, box.h].map(share)).join()
    : ''
}

/** A house has a door, and much else that is no icon. `least`: how wide or high it is. */
function picturesOfMore(leaves: Leaf[], icons: Icon[], others: Leaf[], least: number): Leaf[] {
  const said = leaves.filter(({ kind }) => kind !== 'drawn')
  return leaves.filter(({ outline, box }) => {
    const countIn = (all: { box: Box }[]) => all.filter(one => isMiddleIn(one.box, box)).length
    return !!outline && Math.max(box.w, box.h) > least && countIn(said) === 0 && countIn(others) > countIn(icons)
  })
}

/**
 * The leaf, drop or disc that several icons have behind them, each in its own colour or turned another way, is the
 * house's, with the rim or the shadow that is as large.
 */
function platesAmong(drawings: number[][], leaves: Leaf[]): Set<number> {
  const holders = drawings.flatMap(drawing => {
    const base = baseOf(drawing, leaves)
    const [largest] = base.flatMap(order => leaves[order] ?? [])
    const inside = without(drawing, base).flatMap(order => leaves[order] ?? [])
    const isPlate = !!largest && inside.length > 0 && inside.every(({ box }) => isMiddleIn(box, largest.box))
    return isPlate ? base.flatMap(order => (leaves[order] ? { order, leaf: leaves[order] } : [])) : []
  })
  const isAlike = (one: Leaf, other: Leaf) =>
    Math.abs(one.box.w - other.box.w) < 0.1 * one.box.w &&
    one.preset === other.preset &&
    stepsOf(one) === stepsOf(other)
  return new Set(
    holders.flatMap(({ order, leaf }) => (holders.filter(one => isAlike(leaf, one.leaf)).length > 1 ? order : [])),
  )
}

/** The largest of its shapes, with a rim or a shadow of the same form. */
function baseOf(drawing: number[], leaves: Leaf[]): number[] {
  const leafOf = (order: number) => leaves[order] ?? []
  const [largest] = drawing.flatMap(leafOf).toSorted((one, other) => areaOf(other) - areaOf(one))
  const numbers = numbersIn(largest?.outline)
  const isLayer = (leaf: Leaf) =>
    !!largest && areaOf(leaf) > 0.6 * areaOf(largest) && isSameDrawing(numbersIn(leaf.outline), numbers)
  return drawing.filter(order => [leafOf(order)].flat().some(isLayer))
}

const without = <One>(all: One[], some: One[]) => all.filter(one => !some.includes(one))

const areaOf = ({ box: { w, h } }: Leaf) => w * h

const stepsOf = ({ outline }: Leaf) => numbersIn(outline).length

const numbersIn = (outline = '') => outline.match(/\d+/g)?.map(Number) ?? []

/** Pebbles drawn by hand, and circles that a program turned into outlines, are never quite the same. */
function isSameDrawing(numbers: number[], others: number[]): boolean {
  if (numbers.length !== others.length) return false
  const slack = 0.3 * numbers.reduce((most, number) => Math.max(most, number), 0)
  return numbers.every((number, i) => Math.abs(number - (others[i] ?? Infinity)) <= slack)
}

/** Groups of shapes that lie on each other, as the strokes of one drawing do, or are one small group in the file. */
const touching = (orders: number[], leaves: Leaf[], most: number) =>
  together(orders, (order, other) => {
    const [one, two] = [leaves[order], leaves[other]]
    return !!one && !!two && (areStrokesOfOne(one.box, two.box) || areGrouped(one, two, most))
  })

export function isMiddleIn(inner: Box, { x, y, w, h }: Box): boolean {
  const [across, down] = [inner.x + inner.w / 2, inner.y + inner.h / 2]
  return across > x && across < x + w && down > y && down < y + h
}

function around(boxes: Box[]): Box {
  const [x, y] = [Math.min(...boxes.map(box => box.x)), Math.min(...boxes.map(box => box.y))]
  const [right, bottom] = [Math.max(...boxes.map(box => box.x + box.w)), Math.max(...boxes.map(box => box.y + box.h))]
  return { x, y, w: right - x, h: bottom - y }
}
