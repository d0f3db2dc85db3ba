import { el, schemas, wrap } from '../../../../shared/office/write-xml'
import { contrast, mixColor } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { DesignPlace, LevelLook, NamedDesign } from '../../../../shared/slides/template-designs'
import {
  areaOf,
  boxOf,
  liesInside,
  limited,
  medianOf,
  middleAcross,
  middleDown,
  middleOf,
  overlapOf,
  spanOf,
} from '../../layouts/pieces/geometry'
import { mailAddress } from '../../layouts/pieces/text'
import { readLine, shapeFill } from '../drawing/paint'
import { pageColors } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { child, rootOf } from '../nodes'
import { type BareIcon, iconsOverWords } from './bare-icons'
import { isLeftOut, type Leaf } from './leaves'
import { isLineTo } from './links'
import { leadsOn } from './new-contents'
import { isSeen } from './words-in-fields'

/** What an icon of old words stood on, which stays. */
interface Plate {
  order: number
  box: Box
  icon: Box
  /** Of the icon, and of the plate behind it. */
  color: string
  ground?: string
}

interface PartNumber {
  /** Which of the texts it is about. */
  part: number
  /** Its middle, or where it begins. */
  x: number
  y: number
  size: number
  color?: string
  align: BareIcon['align']
}

/** The shapes of a slide that has fewer parts than were drawn there. */
interface MovedLeaves {
  leaves: Leaf[]
  /** As they were before some moved into the room of parts that the slide doesn't have. */
  before: Leaf[]
  /** Those of such parts. */
  unused: number[]
}

/**
 * Where icons stood on plates that are the house's, or in a row over words, there would be gaps: each has the number of its
 * part there, in the icon's colour and the letters of the `title`. Answers the badges that have none, and go with their icons.
 */
export function numberPlates(
  tree: Element,
  { leaves, before, unused }: MovedLeaves,
  { places, parts, hasFigures, gone = [], oldIcons = [] }: NamedDesign,
  { title, inkOfWords }: { title?: LevelLook; inkOfWords(text: Leaf): string | undefined },
  context: PartContext,
): number[] {
  const orders = places.map(({ order }) => order)
  // The line under the title may be closer to one of them than its words are.
  const isInPart = ({ order, kind }: DesignPlace) => (parts ? parts.flat().includes(order) : kind !== 'title')
  const texts = places.filter(isInPart).flatMap(({ order }) => leaves[order] ?? [])
  const said = texts.map(({ node }) => wordsOf(node))
  // What else is gone may be any picture.
  const isDrawing = ({ node }: Leaf) => node.localName !== 'pic' && !isLeftOut(node) && !wordsOf(node)
  const old = gone.filter(order => oldIcons.includes(order) || (!!leaves[order] && isDrawing(leaves[order])))
  const icons = iconsIn(
    leaves,
    old.filter(order => !unused.includes(order)),
  )
  const plates = platesIn(before, iconsIn(before, old), gone, orders, context).flatMap(plate => {
    const box = unused.includes(plate.order) ? undefined : leaves[plate.order]?.box
    return box ? { ...plate, box, icon: movedWith(plate, box) } : []
  })
  const numbers =
    plates.length > 0 ? onPlates(plates, texts, context) : overWords(icons, texts, { context, inkOfWords })
  const areSides = parts?.length === 2
  if (numbers.length === 0 && !areSides) return []
  const beside = numbers.map(({ part }) => said[part] ?? '')
  // What leads each part in large letters may be a word.
  const areFigures = (hasFigures && said.some(isNumber)) || beside.filter(isNumber).length > 1
  // Without the discs of a timeline, its lines and arrows would lead nowhere.
  const discs = plates.map(({ box }) => box)
  const isLink = (leaf: Leaf) => isLineTo(leaf, discs) || leadsOn(leaf, discs)
  const isJoined = leaves.some((leaf, order) => !gone.includes(order) && isLink(leaf))
  if (areCounted(said, numbers.length) || (!isJoined && (areSides || areFigures || said.some(isAddress))))
    return isJoined ? [] : plates.flatMap(plate => badgeOf(plate, leaves, orders))
  for (const [i, number] of numbers.entries()) {
    const written = rootOf(writtenNumber(`${i + 1}`, number, title, context.k))
    if (written) tree.append(written)
  }
  return []
}

/** Next to a figure, a year or a number of its own, another number would say nothing. */
const isNumber = (words: string) => /^\D?\d|^\p{L}+ \d+$/u.test(words)

/** From 1 on: how long each step takes is no such number. */
function areCounted(said: string[], count: number): boolean {
  const numbers = said.map(words => Number(/^0?(\d+)\b/.exec(words)?.[1]))
  return Array.from({ length: count }, (_, i) => i + 1).every(number => numbers.includes(number))
}

/** With its rim or its shadow. What is much larger than its icon was is the head of a card, and looks well without one. */
function badgeOf({ box, icon }: Plate, leaves: Leaf[], places: number[]): number[] {
  const sideOf = ({ w, h }: Box) => Math.max(w, h)
  if (sideOf(box) > 3 * sideOf(icon)) return []
  const isLayer = (one: Box) =>
    sideOf(one) < 1.3 * sideOf(box) && liesInside(middleOf(one), middleOf(box), 0.1 * sideOf(box))
  return leaves.flatMap((leaf, order) => (leaf.box && !places.includes(order) && isLayer(leaf.box) ? order : []))
}

function movedWith({ icon, box }: Plate, { x, y }: Box): Box {
  return { ...icon, x: icon.x + x - box.x, y: icon.y + y - box.y }
}

const isAddress = (words: string) => mailAddress.test(words)

function onPlates(found: Plate[], texts: Leaf[], context: PartContext): PartNumber[] {
  const plates = found
    .map(plate => ({ ...plate, part: nearestTo(plate.box, texts) }))
    .toSorted((one, other) => one.part - other.part)
  const [first] = plates
  const sideOf = ({ box }: Plate) => Math.sqrt(areaOf(box))
  // Pebbles drawn by hand are never quite as large as each other.
  const isAlike = (plate: Plate) => !!first && Math.abs(sideOf(plate) - sideOf(first)) < 0.1 * sideOf(first)
  const haveParts = new Set(plates.map(({ part }) => part)).size === plates.length
  if (!first || plates.length < 2 || !plates.every(isAlike) || !haveParts) return []
  const least = 0.3 * Math.min(first.box.w, first.box.h)
  const size = limited(0.8 * medianOf(plates.map(({ icon }) => Math.max(icon.w, icon.h))), least, 2 * least)
  // On a slanted plate, icons stood beside its middle, and each a little elsewhere.
  const offset = (middle: (box: Box) => number) => medianOf(plates.map(({ box, icon }) => middle(icon) - middle(box)))
  const [across, down] = [offset(middleAcross), offset(middleDown)]
  const inks = inksOn(plates, pageColors(context).text ?? '#000000')
  return plates.map(({ box, part }, i) => ({
    part,
    x: middleAcross(box) + across,
    y: middleDown(box) + down,
    size,
    color: inks[i],
    align: 'ctr',
  }))
}

function overWords(
  icons: Leaf[],
  texts: Leaf[],
  { context, inkOfWords }: { context: PartContext; inkOfWords(text: Leaf): string | undefined },
): PartNumber[] {
  const found = iconsOverWords(icons, texts)
  const size = 0.8 * medianOf(found.map(({ h }) => h))
  return found.map(({ part, x, y, align, largest }) => {
    const words = largest.localName === 'pic' ? texts[part] : undefined
    return { part, x, y, align, size, color: words ? inkOfWords(words) : inkOf(largest, context) }
  })
}

/**
 * An icon may be paler than a number can be: then each of these is in its colour or in that of `text`, as it shows more. One
 * alone in another colour on the same ground would stand out.
 */
function inksOn(plates: Plate[], text: string): string[] {
  const shows = (color: string, { ground }: Plate) => (ground ? contrast(color, ground) : Infinity)
  const arePale = plates.some(plate => shows(plate.color, plate) < 2)
  const inks = plates.map(plate => (arePale && shows(text, plate) > shows(plate.color, plate) ? text : plate.color))
  const usual = inks.find(ink => inks.length > 2 && inks.filter(other => other === ink).length === inks.length - 1)
  return usual && plates.every(({ ground }) => ground === plates[0]?.ground) ? inks.map(() => usual) : inks
}

const iconsIn = (leaves: Leaf[], gone: number[]) =>
  gone.flatMap(order => {
    const leaf = leaves[order]
    return leaf?.box && ['sp', 'cxnSp', 'pic'].includes(leaf.node.localName) ? { node: leaf.node, box: leaf.box } : []
  })

function platesIn(
  leaves: Leaf[],
  icons: ReturnType<typeof iconsIn>,
  gone: number[],
  places: number[],
  context: PartContext,
): Plate[] {
  const holdsWords = (box: Box) =>
    places.some(order => {
      const words = leaves[order]?.box
      return !!words && liesInside(middleOf(words), box, 0)
    })
  const plates = new Map<Leaf, typeof icons>()
  for (const icon of icons) {
    const plate = leaves.findLast(
      ({ node, box }, order) =>
        !!box &&
        !gone.includes(order) &&
        !places.includes(order) &&
        Math.max(box.w, box.h) < largestPlate &&
        areaOf(box) > 0.9 * areaOf(icon.box) &&
        isSeen(node) &&
        liesInside(middleOf(icon.box), box, 0) &&
        !holdsWords(box),
    )
    if (plate) plates.set(plate, [...(plates.get(plate) ?? []), icon])
  }
  return [...plates].flatMap(([{ node, box }, strokes]) => {
    const largest = strokes.toSorted((one, other) => areaOf(other.box) - areaOf(one.box))[0]
    if (!box || !largest) return []
    return {
      order: leaves.findIndex(leaf => leaf.node === node),
      box,
      icon: spanOf(strokes.map(stroke => stroke.box)) ?? box,
      color: inkOf(largest.node, context),
      ground: fillOf(node, context),
    }
  })
}

/** Where icons stood that no new slide has, and nothing else does. */
export function gapsIn(leaves: Leaf[], places: number[], gone: number[]): Box[] {
  const boxes = gone
    .flatMap(order => leaves[order] ?? [])
    .flatMap(({ node, box }) => (box && !wordsOf(node) ? box : []))
  // On a plate that stays, nobody misses it.
  const plates = leaves.flatMap(({ box }, order) =>
    box && !gone.includes(order) && !places.includes(order) && Math.max(box.w, box.h) < largestPlate ? box : [],
  )
  return boxes.filter(box => !plates.some(plate => areaOf(overlapOf(plate, box)) > 0)).map(boxOf)
}

/** Where words stood that no new slide has, such as those at the foot of the page. */
export const oldWordsIn = (leaves: Leaf[], gone: number[]): Box[] =>
  gone.flatMap(order => leaves[order] ?? []).flatMap(({ node, box }) => (box && wordsOf(node) ? boxOf(box) : []))

/** In points of our page: what is larger is a card or a ground. */
export const largestPlate = 200

const wordsOf = (node: Element) => child(node, 'txBody')?.textContent?.trim() ?? ''

export function fillOf(shape: Element, context: PartContext): string | undefined {
  const fill = shapeFill(child(shape, 'spPr'), child(shape, 'style'), context)
  if (fill?.kind === 'solid') return fill.col.c
  const [first, last] = fill?.kind === 'grad' ? [fill.stops[0], fill.stops.at(-1)] : []
  return first && last && mixColor(first.col.c, last.col.c, 0.5)
}

const inkOf = (icon: Element, context: PartContext) => fillOf(icon, context) ?? lineOf(icon, context) ?? '#FFFFFF'

export const lineOf = (shape: Element, context: PartContext) =>
  readLine(child(shape, 'spPr'), child(shape, 'style'), context)?.col.c

const farAway = 1000

/** The place of the words that are closest to it. */
export function nearestTo(plate: Box, texts: Leaf[]): number {
  const distances = texts.map(({ box }) => {
    if (!box) return Infinity
    // In the midst between two columns, it belongs to the words that follow it.
    const [across, down] = [
      Math.max(0, box.x - middleAcross(plate), 1.1 * (middleAcross(plate) - box.x - box.w)),
      Math.max(0, box.y - middleDown(plate), middleDown(plate) - box.y - box.h),
    ]
    // In a zigzag, the next part's may be closer than those right below.
    return Math.hypot(across, down) + (across > 0 && down > 0 ? farAway : 0)
  })
  return distances.indexOf(Math.min(...distances))
}

function writtenNumber(
  text: string,
  { x, y, size, color = '#FFFFFF', align }: PartNumber,
  { face, bold }: Partial<LevelLook> = {},
  k: number,
): string {
  const emu = (points: number) => Math.round(points / k)
  const side = 1.5 * size
  const frame = [
    el('a:off', { x: emu(align === 'l' ? x : x - side / 2), y: emu(y - side / 2) }),
    el('a:ext', { cx: emu(side), cy: emu(side) }),
  ]
  const look = el(
    'a:rPr',
    { sz: Math.round(emu(size) / 127), b: bold ? 1 : 0 },
    wrap('a:solidFill', el('a:srgbClr', { val: color.slice(1) })),
    ...(['latin', 'ea', 'cs'] as const).map(
      script => !!face?.[script] && el(`a:${script}`, { typeface: face[script] }),
    ),
  )
  return el(
    'p:sp',
    { 'xmlns:p': `${schemas}/presentationml/2006/main`, 'xmlns:a': `${schemas}/drawingml/2006/main` },
    '<p:nvSpPr><p:cNvPr id="1" name="Number"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>',
    wrap('p:spPr', wrap('a:xfrm', ...frame), '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/>'),
    wrap(
      'p:txBody',
      el('a:bodyPr', { wrap: 'none', lIns: 0, tIns: 0, rIns: 0, bIns: 0, anchor: 'ctr' }),
      wrap('a:p', el('a:pPr', { algn: align }), wrap('a:r', look, wrap('a:t', text))),
    ),
  )
}
