import type { Stretch } from '../../../../shared/slides/redrawn-numbers'
import { attribute, child, children, whole } from '../nodes'
import { correct } from './correct-place'
import { keepEnds } from './keep-ends'
import { scaleIn } from './spread-parts'

/** What a finished slide draws as long, as many or as far round as its numbers say is drawn for new ones. */
export function drawNewNumbers(nodes: Element[], stretches: ReadonlyMap<number, Stretch>): void {
  // A shape that others look like may get another colour itself.
  const asDrawn = new Map(
    [...stretches.values()].map(({ like = -1 }) => [like, nodes[like]?.cloneNode(true) as Element]),
  )
  for (const [order, { like = -1, arc, ...stretch }] of stretches) {
    const node = nodes[order]
    const model = asDrawn.get(like)
    if (node && model) colorLike(model, node)
    if (node && arc) drawArc(arc, node)
    // They are in the measures of the file.
    if (!node) continue
    const before = widthOf(node)
    correct(node, stretch, scaleIn(node))
    // What also gets higher is no bar, but grows as a whole.
    if (before && !stretch.taller) keepEnds(node, widthOf(node) / before, 'x')
  }
}

const widthOf = (node: Element) => whole(child(node, 'spPr', 'xfrm', 'ext'), 'cx') ?? 0

function colorLike(model: Element, shape: Element): void {
  const frame = child(shape, 'spPr', 'xfrm')
  for (const name of ['spPr', 'style']) {
    const copy = child(model, name)?.cloneNode(true) as Element | undefined
    if (frame) child(copy, 'xfrm')?.replaceWith(frame.cloneNode(true))
    if (copy) child(shape, name)?.replaceWith(copy)
  }
}

function drawArc(angles: number[], shape: Element): void {
  const form = child(shape, 'spPr', 'prstGeom')
  const said = child(form, 'avLst')
  const made = (name: string) => shape.ownerDocument.createElementNS(form?.namespaceURI ?? null, name)
  const list = said ?? made('a:avLst')
  if (!said) form?.append(list)
  for (const [i, angle] of angles.entries()) {
    const name = `adj${i + 1}`
    const known = children(list).find(one => attribute(one, 'name') === name)
    const guide = known ?? made('a:gd')
    if (!known) list.append(guide)
    guide.setAttribute('name', name)
    guide.setAttribute('fmla', `val ${angle}`)
  }
}
