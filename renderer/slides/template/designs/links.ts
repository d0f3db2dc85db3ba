import type { Box } from '../../../../shared/slides/elements'
import { liesInside, middleAcross, middleDown } from '../../layouts/pieces/geometry'
import { turnOf } from '../drawing/placement'
import { attribute, child } from '../nodes'
import { correct, slip } from './correct-place'
import type { Leaf } from './leaves'

interface Point {
  x: number
  y: number
}

/** As between the boxes of a chart of people. */
export const isLineTo = (leaf: Leaf, places: Box[]): boolean =>
  endsOf(leaf).some(end => places.some(place => isAt(end, place)))

const isAt = (end: Point, place: Box) => liesInside({ ...end, w: 0, h: 0 }, place, 5)

/** Where a line begins and where it ends: many a program turns those with bends. */
function endsOf({ node, box }: Leaf): Point[] {
  const shape = attribute(child(node, 'spPr', 'prstGeom'), 'prst') ?? ''
  if (!box || !(node.localName === 'cxnSp' || /^line$|Connector/.test(shape))) return []
  const [cos, sin] = turnOf(box.rot ?? 0)
  const [across, down] = [(box.flipH ? -box.w : box.w) / 2, (box.flipV ? -box.h : box.h) / 2]
  const [x, y] = [across * cos - down * sin, across * sin + down * cos]
  return [-1, 1].map(side => ({ x: middleAcross(box) + side * x, y: middleDown(box) + side * y }))
}

/** A line from the box over all parts to one of them. */
export interface Branch {
  order: number
  part: number
  ends: Point[]
  /** Which of its ends is at the part. */
  at: number
}

/** Those of a chart of people, in the order of its parts: one to each, all from the same point. */
export function branchesTo(parts: Box[], leaves: Leaf[]): Branch[] {
  const branches = parts.flatMap((place, part) =>
    leaves.flatMap((leaf, order): Branch[] => {
      const ends = endsOf(leaf)
      const at = ends.findIndex(end => isAt(end, place))
      return at < 0 ? [] : [{ order, part, ends, at }]
    }),
  )
  const roots = branches.flatMap(({ ends, at }) => ends[1 - at] ?? [])
  const areFromOne = roots.every(({ x, y }) => Math.hypot(x - (roots[0]?.x ?? 0), y - (roots[0]?.y ?? 0)) < slip)
  const areToEach = branches.length === parts.length && branches.every(({ part }, i) => part === i)
  return areFromOne && areToEach ? branches : []
}

/** Its part has moved, and the other end stays. `k`: points of the page an EMU. */
export function moveBranch({ node, box }: Leaf, { ends, at }: Branch, across: number, down: number, k: number): void {
  const [from, to] = ends.map(({ x, y }, i) => (i === at ? { x: x + across, y: y + down } : { x, y }))
  if (!box || !from || !to) return
  const [cos, sin] = turnOf(-(box.rot ?? 0))
  const [x, y] = [to.x - from.x, to.y - from.y]
  const [wide, high] = [x * cos - y * sin, x * sin + y * cos]
  const [w, h] = [Math.abs(wide), Math.abs(high)]
  const start = { x: (from.x + to.x - w) / 2, y: (from.y + to.y - h) / 2 }
  correct(node, { across: start.x - box.x, down: start.y - box.y, wider: w - box.w, taller: h - box.h }, k)
  const frame = child(node, 'spPr', 'xfrm')
  frame?.setAttribute('flipH', wide < 0 ? '1' : '0')
  frame?.setAttribute('flipV', high < 0 ? '1' : '0')
}
