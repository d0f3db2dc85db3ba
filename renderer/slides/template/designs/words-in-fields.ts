import type { Box } from '../../../../shared/slides/elements'
import type { FieldFit, PlaceLook, WordsField } from '../../../../shared/slides/template-designs'
import { areaOf, bottomOf, liesInside, middleDown, middleOf, overlapOf, rightOf } from '../../layouts/pieces/geometry'
import { attribute, child, children, descendants, type Node, whole } from '../nodes'
import { correct } from './correct-place'
import { keepEnds } from './keep-ends'
import { frameIn, type Leaf, setFrame } from './leaves'
import { keepOffSlants } from './on-slants'
import { spokenIn } from './slide-words'
import { scaleIn } from './spread-parts'

/**
 * Makes new words stand well in a frame or field of a finished slide that was drawn around its old ones. Gives the places
 * that now have theirs in the middle of a field.
 */
export function settleInFields(leaves: Leaf[], places: number[]): Set<number> {
  const texts = places.flatMap(order => (leaves[order] ? { order, leaf: leaves[order] } : []))
  const owners = texts.map(({ leaf }) => fieldBehind(leaf, leaves, places))
  const centred = new Set<number>()
  for (const [i, { leaf, order }] of texts.entries()) {
    const { node } = leaf
    const settings = child(node, 'txBody', 'bodyPr')
    if (isSeen(node) && attribute(settings, 'wrap') === 'none') settings?.setAttribute('wrap', 'square')
    const isAlone = !!owners[i] && owners.filter(owner => owner === owners[i]).length === 1
    const isInMiddle = isCentred(node)
    // A sign keeps its size on whatever it hangs.
    if (owners[i] && !isSeen(node)) {
      if (isAlone && isInMiddle && !standsAlone(owners[i], leaf, leaves)) keepWithin(leaf, owners[i])
      keepOffSlants(leaf, owners[i], isInMiddle)
    }
    // Their box is just as high as the old words were.
    if (!isAlone || !isInMiddle || !child(settings, 'spAutoFit')) continue
    settings?.setAttribute('anchor', 'ctr')
    centred.add(order)
  }
  return centred
}

/** Words that don't wrap may go on beyond their own box, but not beyond the card that this stands on. */
export function keptOnField(look: PlaceLook, leaf: Leaf, leaves: Leaf[], places: number[]): PlaceLook {
  const { box, outer } = look
  const field = fieldBehind(leaf, leaves, places)?.box
  if (!field || !liesInside(outer, field, 2) || rightOf(box) <= rightOf(field)) return look
  const side = Math.min(outer.x - field.x, 0.1 * field.w)
  return { ...look, box: { ...box, w: Math.max(outer.w, rightOf(field) - side - box.x) } }
}

/** The boxes around single places, by the order of these, with their own. */
export function fieldsOf(leaves: Leaf[], places: number[], page: Box): Map<number, WordsField & { order: number }> {
  const owners = places.map(order => {
    const leaf = leaves[order]
    return leaf && isSeen(leaf.node) ? leaf : leaf && fieldBehind(leaf, leaves, places)
  })
  return new Map(
    places.flatMap((place, i): [number, WordsField & { order: number }][] => {
      const [field, leaf] = [owners[i], leaves[place]]
      const isAlone = owners.filter(owner => owner === field).length === 1
      const strip = leaf && stripUnder(leaf, leaves, places, page)
      if (strip?.box) return [[place, { order: leaves.indexOf(strip), box: strip.box, isAlone, isStrip: true }]]
      if (field?.box && isKey(field, owners, leaves, page))
        return [[place, { order: leaves.indexOf(field), box: field.box, isAlone, isKey: true }]]
      if (!field?.box || !leaf || !isAlone || !isPlainBox(field, page)) return []
      const known = { order: leaves.indexOf(field), box: field.box, isAlone: standsAlone(field, leaf, leaves) }
      return [[place, { ...known, ...(field === leaf && { isOwn: true }) }]]
    }),
  )
}

/** Several words in a row, with a sign for each. The rows of a list are as wide as each other. */
function isKey(field: Leaf, owners: (Leaf | undefined)[], leaves: Leaf[], page: Box): boolean {
  const { node, box } = field
  const count = owners.filter(owner => owner === field).length
  if (!box || count < 2 || !isDrawnBox(node) || box.w > 0.6 * page.w || box.h > 0.12 * page.h) return false
  const others = leaves.flatMap(one => (one !== field && one.box ? [{ ...one, box: one.box }] : []))
  const signs = others.filter(one => isSeen(one.node) && liesInside(one.box, box, 1) && one.box.w < 0.2 * box.w)
  const areInRow = signs.every(one => Math.abs(middleDown(one.box) - middleDown(box)) < 0.25 * box.h)
  const isAligned = others.some(one => Math.abs(rightOf(one.box) - rightOf(box)) < 2 && isSeen(one.node))
  return signs.length === count && areInRow && !isAligned
}

/** As a strip of tape or a stroke of a marker, often a little aslant. */
function stripUnder({ node, box: words }: Leaf, leaves: Leaf[], places: number[], page: Box): Leaf | undefined {
  const align = attribute(child(spokenIn(node).paragraph, 'pPr'), 'algn') ?? 'l'
  if (!words || align !== 'l' || isSeen(node)) return undefined
  return leaves.find(({ node: drawn, box }, order) => {
    if (!box || places.includes(order) || !isDrawnBox(drawn) || !isSeen(drawn)) return false
    const isLevel = turnOf(drawn) < 3 && Math.abs(middleDown(box) - middleDown(words)) < 0.25 * box.h
    const isLine = box.h < 0.2 * page.h && box.h > 0.5 * words.h && box.h < 1.5 * words.h && box.w > 2 * box.h
    const isUnderStart = box.x <= words.x + 2 && rightOf(box) > words.x + box.h && rightOf(box) < rightOf(words) - box.h
    return isLevel && isLine && isUnderStart
  })
}

/** Small enough to be drawn for some words: the slide itself stands on larger ones. */
function isPlainBox({ node, box }: Leaf, page: Box): boolean {
  if (!box || areaOf(box) > 0.4 * areaOf(page)) return false
  return isTornPaper(node) || (box.h < 0.5 * page.h && isDrawnBox(node) && !turnOf(node))
}

/** As a till's: it is as long as what is printed on it. Between its ends, its sides are straight. */
function isTornPaper(node: Element): boolean {
  const [path, ...others] = children(child(node, 'spPr', 'custGeom', 'pathLst'), 'path')
  const ends = path ? descendants(path, 'pt').map(point => (whole(point, 'y') ?? 0) / (whole(path, 'h') ?? 1)) : []
  const isTorn = ends.length > 12 && ends.every(end => end < 0.1 || end > 0.9)
  return isTorn && others.length === 0 && turnOf(node) < 3
}

/** In degrees, to either side. */
function turnOf(node: Element): number {
  const turn = Math.abs(Number(attribute(child(node, 'spPr', 'xfrm'), 'rot') ?? 0)) / 60_000
  return Math.min(turn, 360 - turn)
}

/** And no picture, which would be out of shape at another size. */
function isDrawnBox(node: Element): boolean {
  const settings = child(node, 'spPr')
  const shape = attribute(child(settings, 'prstGeom'), 'prst') ?? ''
  return node.localName === 'sp' && /^(rect|roundRect)$/.test(shape) && !child(settings, 'blipFill')
}

/** Makes such a box as large as new words need. `k`: points of the page an EMU. */
export function fitField(words: Element | undefined, field: Element | undefined, fit: FieldFit, k: number): void {
  if (!words) return
  const { across, wider, taller, down, wordsAcross, up } = fit
  if (field) {
    const before = heightOf(field)
    correct(field, { across, wider, taller, down: down - up }, k * scaleIn(field))
    keepEnds(field, heightOf(field) / before, 'y')
  }
  const own = { across: wordsAcross, down: -up, ...(!field && { wider, taller }) }
  if (words !== field) correct(words, own, k * scaleIn(words))
}

const heightOf = (node: Element) => whole(child(node, 'spPr', 'xfrm', 'ext'), 'cy') || 1

/** Of several behind it, the smallest is its own, unless another one covers that there, as a sign does its pole. */
function fieldBehind(words: Leaf, leaves: Leaf[], places: number[]): Leaf | undefined {
  const { box } = words
  const middle = box && middleOf(box)
  const around = leaves.filter(
    (field, order) =>
      !!field.box && !!middle && isSeen(field.node) && !places.includes(order) && liesInside(middle, field.box, 0),
  )
  const behind = around.filter(field => leaves.indexOf(field) < leaves.indexOf(words))
  const cover = behind.findLast(({ node }) => isBoard(node))
  const inSight = cover ? around.slice(around.indexOf(cover)) : around
  return inSight.toSorted((one, other) => areaOf(one.box ?? noBox) - areaOf(other.box ?? noBox))[0]
}

/** Nothing behind its middle is seen. */
function isBoard(node: Element): boolean {
  const fill = child(node, 'spPr', 'solidFill')
  const shape = attribute(child(node, 'spPr', 'prstGeom'), 'prst') ?? ''
  const isFull = /rect|ellipse|bevel|plaque|hexagon|octagon|foldedCorner/i.test(shape)
  return isFull && !!fill && descendants(fill, 'alpha').length === 0
}

/** A box with one line in it, as a title has, and nothing beside it. */
function standsAlone({ node, box }: Leaf, words: Leaf, leaves: Leaf[]): boolean {
  const isBeside = (other: Leaf) =>
    !!other.box &&
    other !== words &&
    other.node !== node &&
    !!box &&
    bottomOf(other.box) > box.y &&
    other.box.y < bottomOf(box)
  return !!box && isDrawnBox(node) && box.w > 3 * box.h && !leaves.some(isBeside)
}

const isCentred = (node: Element) => attribute(child(spokenIn(node).paragraph, 'pPr'), 'algn') === 'ctr'

/** Short words never reached the sides of the field, but the box around them may be wider or higher. */
function keepWithin(leaf: Leaf, field: Leaf): void {
  const [own, around] = [leaf, field].map(frameIn)
  if (!own || !around || !leaf.box || !field.box || leaf.node.parentNode !== field.node.parentNode) return
  setFrame(leaf, overlapOf(own, around))
  leaf.box = { ...leaf.box, ...overlapOf(leaf.box, field.box) }
}

const noBox = { x: 0, y: 0, w: 0, h: 0 }

/** It is filled, or has an outline. */
export function isSeen(node: Node): boolean {
  const looks = children(child(node, 'spPr'))
  const line = looks.find(({ localName }) => localName === 'ln')
  return [...looks, ...children(line)].some(({ localName }) => /^(solid|grad|patt|blip)Fill$/.test(localName))
}
