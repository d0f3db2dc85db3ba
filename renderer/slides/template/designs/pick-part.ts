/*
 * Moves the look of a picked-out part to the part that a slide stresses, row by row, where a row
 * has the order of one leaf for each part. It changes the nodes of the leaves in place.
 */
import type { NamedDesign } from '../../../../shared/slides/template-designs'
import { child, children } from '../nodes'
import type { Leaf } from './leaves'
import { paintLike } from './old-progress'

/** The part that stood out looks as the others do, and the stressed one as it did. */
export function pickPart(leaves: Leaf[], { picked, stressed }: NamedDesign): void {
  if (!picked || stressed === undefined || stressed === picked.part) return
  for (const row of picked.rows) {
    const nodes = row.map(order => leaves[order]?.node)
    const [old, own] = [nodes[picked.part], stressed === 'none' ? undefined : nodes[stressed]]
    // In a row of two, where one was picked and the other is stressed, nobody shows the usual
    // look, and the row stays as it is.
    const usual = nodes.find(node => node !== old && node !== own)
    if (!old || !usual) continue
    // Copied before `old` is repainted, or the stressed part would get the usual look too.
    const asPicked = old.cloneNode(true) as Element
    dressLike(usual, old)
    if (own) dressLike(asPicked, own)
  }
}

/** In its colours and letters. */
function dressLike(model: Element, shape: Element): void {
  paintLike(model, shape)
  const [style, own] = [model, shape].map(one => child(one, 'style'))
  if (style) own?.replaceWith(style.cloneNode(true))
  const [lines, old] = [model, shape].map(one => children(child(one, 'txBody'), 'p'))
  if (!lines?.length || !old?.length) return
  old[0]?.before(...lines.map(line => line.cloneNode(true)))
  for (const line of old) line.remove()
}
