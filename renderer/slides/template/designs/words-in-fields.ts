import { areaOf, liesInside, middleAcross, middleDown } from '../../layouts/pieces/geometry'
import { attribute, child, children, type Node } from '../nodes'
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
  const texts = places.flatMap(order => (leaves[order] ? { order, ...leaves[order] } : []))
  const owners = texts.map(fieldOf)
  const centred = new Set<number>()
  for (const [i, { node, order }] of texts.entries()) {
    const settings = child(node, 'txBody', 'bodyPr')
    if (isSeen(node) && attribute(settings, 'wrap') === 'none') settings?.setAttribute('wrap', 'square')
    const isAlone = !!owners[i] && owners.filter(owner => owner === owners[i]).length === 1
    const isCentred = attribute(child(spokenIn(node).paragraph, 'pPr'), 'algn') === 'ctr'
    // Their box is just as high as the old words were.
    if (!isAlone || !isCentred || !child(settings, 'spAutoFit')) continue
    settings?.setAttribute('anchor', 'ctr')
    centred.add(order)
  }
  return centred
}

const noBox = { x: 0, y: 0, w: 0, h: 0 }

/** It is filled, or has an outline. */
function isSeen(node: Node): boolean {
  const looks = children(child(node, 'spPr'))
  const line = looks.find(({ localName }) => localName === 'ln')
  return [...looks, ...children(line)].some(({ localName }) => /^(solid|grad|patt|blip)Fill$/.test(localName))
}
