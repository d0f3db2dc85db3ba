import type { Box } from '../../../../shared/slides/elements'
import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { liesInside, middleAcross, middleDown, middleOf } from '../../layouts/pieces/geometry'
import { attribute, child } from '../nodes'
import { correct, slip } from './correct-place'
import type { Leaf } from './leaves'
import { scaleIn } from './spread-parts'

/**
 * Words that shared a ring or a disc with an icon have it for themselves where that is gone, and stand in its middle.
 * `k`: points of the page an EMU.
 */
export function centreInRings(leaves: Leaf[], { places, gone = [] }: NamedDesign, k: number): void {
  const texts = places.flatMap(({ order }) => leaves[order] ?? [])
  const icons = gone.flatMap(order => leaves[order] ?? [])
  const rings = leaves.flatMap(leaf =>
    leaf.box && isRound(leaf) && !texts.includes(leaf) && !icons.includes(leaf) ? leaf.box : [],
  )
  const countIn = (ring: Box, among: Leaf[]) =>
    among.filter(({ box }) => box && liesInside(middleOf(box), ring, 0)).length
  for (const { node, box } of texts) {
    const isAround = (ring: Box) =>
      !!box && liesInside(middleOf(box), ring, 0) && Math.abs(middleAcross(box) - middleAcross(ring)) < slip
    const ring = rings.find(isAround)
    if (box && ring && countIn(ring, texts) === 1 && countIn(ring, icons) > 0)
      correct(node, { down: middleDown(ring) - middleDown(box) }, k * scaleIn(node))
  }
}

const isRound = ({ node }: Leaf) =>
  /^(donut|blockArc|ellipse)$/.test(attribute(child(node, 'spPr', 'prstGeom'), 'prst') ?? '')
