import type { Box } from '../../../../shared/slides/elements'
import { middleAcross, middleDown, rightOf } from '../../layouts/pieces/geometry'
import { child, children } from '../nodes'
import type { Leaf } from './leaves'

interface Drawn {
  node: Element
  box: Box
  order: number
}

/**
 * Over the line of a plan, a shorter one showed how far that had come, and the stops on it were marked as done. Those of a
 * new plan look as what was still to come. Answers the orders of what is no longer there.
 */
export function forgetProgress(leaves: Leaf[]): number[] {
  const drawn = leaves.flatMap(({ node, box }, order): Drawn | [] =>
    box && !node.textContent?.trim() ? { node, box, order } : [],
  )
  return drawn.flatMap(done => {
    const line = drawn.find(other => isPartOf(done.box, other.box) && other.order < done.order)
    const stops = line ? drawn.filter(one => one.order > done.order && isStopOn(line.box, one.box)) : []
    const next = stops.find(({ box }) => middleAcross(box) > rightOf(done.box) + 0.5 * box.w)
    if (!next || stops.length < 3 || stops.some(({ box }) => Math.abs(box.w - next.box.w) > 1)) return []
    for (const stop of stops) if (middleAcross(stop.box) < rightOf(done.box)) paintLike(next.node, stop.node)
    return done.order
  })
}

/** Its beginning. */
const isPartOf = (part: Box, line: Box) =>
  line.w > 10 * line.h &&
  part.w < 0.95 * line.w &&
  [part.x - line.x, part.y - line.y, part.h - line.h].every(slip => Math.abs(slip) < 1)

const isStopOn = (line: Box, stop: Box) =>
  Math.abs(stop.w - stop.h) < 1 &&
  stop.w < 0.15 * line.w &&
  stop.h > line.h &&
  Math.abs(middleDown(stop) - middleDown(line)) < 2 &&
  stop.x > line.x - stop.w &&
  stop.x < rightOf(line)

/** With its fill and its outline. */
export function paintLike(model: Element, shape: Element): void {
  const [from, to] = [child(model, 'spPr'), child(shape, 'spPr')]
  const isPaint = ({ localName }: Element) => /^(ln|\w+Fill)$/.test(localName)
  for (const old of children(to).filter(isPaint)) old.remove()
  const form = children(to, 'xfrm', 'prstGeom', 'custGeom').at(-1)
  form?.after(
    ...children(from)
      .filter(isPaint)
      .map(one => one.cloneNode(true)),
  )
}
