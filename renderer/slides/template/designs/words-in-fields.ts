import { areaOf, liesInside, middleAcross, middleDown, overlapOf } from '../../layouts/pieces/geometry'
import { attribute, child, children, type Node, whole } from '../nodes'
import type { Leaf } from './leaves'
import { spokenIn } from './slide-words'

/**
 * Makes new words stand well in a frame or field of a finished slide that was drawn around its old ones. Gives the places
 * that now have theirs in the middle of a field.
 */
export function settleInFields(leaves: Leaf[], places: number[]): Set<number> {
  const fields = leaves.filter(({ node }, order) => isSeen(node) && !places.includes(order))
  // Of several behind it, the smallest is its own.
  const fieldOf = ({ box }: Leaf) => {
    const middle = box && { x: middleAcross(box), y: middleDown(box), w: 0, h: 0 }
    const around = fields.flatMap(field => (field.box && middle && liesInside(middle, field.box, 0) ? field : []))
    return around.toSorted((one, other) => areaOf(one.box ?? noBox) - areaOf(other.box ?? noBox))[0]
  }
  const texts = places.flatMap(order => (leaves[order] ? { order, leaf: leaves[order] } : []))
  const owners = texts.map(({ leaf }) => fieldOf(leaf))
  const centred = new Set<number>()
  for (const [i, { leaf, order }] of texts.entries()) {
    const { node } = leaf
    const settings = child(node, 'txBody', 'bodyPr')
    if (isSeen(node) && attribute(settings, 'wrap') === 'none') settings?.setAttribute('wrap', 'square')
    const isAlone = !!owners[i] && owners.filter(owner => owner === owners[i]).length === 1
    const isCentred = attribute(child(spokenIn(node).paragraph, 'pPr'), 'algn') === 'ctr'
    if (isAlone && isCentred && owners[i]) keepWithin(leaf, owners[i])
    // Their box is just as high as the old words were.
    if (!isAlone || !isCentred || !child(settings, 'spAutoFit')) continue
    settings?.setAttribute('anchor', 'ctr')
    centred.add(order)
  }
  return centred
}

/** Short words never reached the sides of the field, but the box around them may be wider or higher. */
function keepWithin(leaf: Leaf, field: Leaf): void {
  const frames = [leaf, field].map(({ node }) => child(node, 'spPr', 'xfrm'))
  const [own, around] = frames.map(frame => {
    const numbers = [
      ...['x', 'y'].map(side => whole(child(frame, 'off'), side)),
      ...['cx', 'cy'].map(side => whole(child(frame, 'ext'), side)),
    ]
    const [x = 0, y = 0, w = 0, h = 0] = numbers
    return { x, y, w, h }
  })
  const isTurned = frames.some(frame => !frame || attribute(frame, 'rot'))
  if (isTurned || !own || !around || !leaf.box || !field.box || leaf.node.parentNode !== field.node.parentNode) return
  const { x, y, w, h } = overlapOf(own, around)
  for (const [name, value] of Object.entries({ x, y })) child(frames[0], 'off')?.setAttribute(name, `${value}`)
  for (const [name, value] of Object.entries({ cx: w, cy: h })) child(frames[0], 'ext')?.setAttribute(name, `${value}`)
  leaf.box = { ...leaf.box, ...overlapOf(leaf.box, field.box) }
}

const noBox = { x: 0, y: 0, w: 0, h: 0 }

/** It is filled, or has an outline. */
function isSeen(node: Node): boolean {
  const looks = children(child(node, 'spPr'))
  const line = looks.find(({ localName }) => localName === 'ln')
  return [...looks, ...children(line)].some(({ localName }) => /^(solid|grad|patt|blip)Fill$/.test(localName))
}
