import type { Box } from '../../../../shared/slides/elements'
import { boxOf, middleAcross, middleDown, spanOf } from '../../layouts/pieces/geometry'
import type { Point } from '../../layouts/pieces/shapes'
import { turned } from '../../layouts/values/turned'
import { child, children, flag, type Node, whole } from '../nodes'

/** From a place in the EMU of a slide or a group to points of our page. */
export type Mapping = (place: Placement) => Placement

export interface Placement extends Box {
  /** Degrees, clockwise about its centre. */
  rot: number
  flipH: boolean
  flipV: boolean
}

export const unturned = { rot: 0, flipH: false, flipV: false }

export function slideMapping(k: number): Mapping {
  return ({ x, y, w, h, ...turn }) => ({ x: x * k, y: y * k, w: w * k, h: h * k, ...turn })
}

function readXfrm(xfrm: Node, mapping: Mapping): Placement | undefined {
  if (!child(xfrm, 'off') || !child(xfrm, 'ext')) return undefined
  return mapping({
    ...sizedBox(xfrm, 'off', 'ext'),
    rot: (whole(xfrm, 'rot') ?? 0) / 60_000,
    flipH: !!flag(xfrm, 'flipH'),
    flipV: !!flag(xfrm, 'flipV'),
  })
}

/** Where something stands on a page. A group that doesn't say is as large as what is in it. */
export function nodeBox(node: Node, mapping: Mapping): Placement | undefined {
  const own = readXfrm(child(child(node, 'grpSpPr') ?? child(node, 'spPr') ?? node, 'xfrm'), mapping)
  if (own || !node || node.localName !== 'grpSp') return own
  const span = spanOf(children(node).flatMap(member => nodeBox(member, mapping) ?? []))
  return span && { ...boxOf(span), ...unturned }
}

/** A group's shapes lie in a space of its own, which is stretched over its box, and flipped and turned with it. */
export function groupMapping(group: Element, parent: Mapping): Mapping {
  const xfrm = child(group, 'grpSpPr', 'xfrm')
  const outer = readXfrm(xfrm, place => place)
  if (!outer) return parent
  const inner = sizedBox(xfrm, 'chOff', 'chExt')
  const [wider, taller] = [inner.w ? outer.w / inner.w : 1, inner.h ? outer.h / inner.h : 1]
  return ({ x, y, w, h, ...turn }) => {
    const box = {
      x: outer.x + (x - inner.x) * wider,
      y: outer.y + (y - inner.y) * taller,
      w: w * wider,
      h: h * taller,
    }
    return parent(movedWith(outer, { ...box, ...turn }))
  }
}

/** How all groups around a shape move and scale it. */
export function mappingAround(node: Node, k: number): Mapping {
  const group = node?.parentElement
  return group?.localName === 'grpSp' ? groupMapping(group, mappingAround(group, k)) : slideMapping(k)
}

function movedWith(group: Placement, { x, y, w, h, rot, flipH, flipV }: Placement): Placement {
  const [centreX, centreY] = [middleAcross(group), middleDown(group)]
  const [across, down] = flippedAndTurned([x + w / 2 - centreX, y + h / 2 - centreY], group)
  // What turns clockwise turns the other way in a mirror.
  const turn = group.rot + (group.flipH === group.flipV ? rot : -rot)
  return {
    x: centreX + across - w / 2,
    y: centreY + down - h / 2,
    w,
    h,
    rot: ((turn % 360) + 360) % 360,
    flipH: flipH !== group.flipH,
    flipV: flipV !== group.flipV,
  }
}

/** Where something so far from the middle of a shape is seen. */
export function flippedAndTurned([across, down]: Point, { rot, flipH, flipV }: Omit<Placement, keyof Box>): Point {
  return turned([flipH ? -across : across, flipV ? -down : down], rot)
}

function sizedBox(xfrm: Node, offset: string, extent: string): Box {
  const length = (holder: string, name: string) => whole(child(xfrm, holder), name) ?? 0
  return { x: length(offset, 'x'), y: length(offset, 'y'), w: length(extent, 'cx'), h: length(extent, 'cy') }
}
