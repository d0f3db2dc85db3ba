import type { Box } from '../../../../shared/slides/elements'
import { frameBox, groupMapping, type Mapping, nodeBox, type Placement } from '../drawing/placement'
import { attribute, child, children, whole } from '../nodes'

export interface Leaf {
  node: Element
  box?: Box & Partial<Placement>
}

/** Shapes, pictures and the like in the order of the file, also those in groups: `NamedDesign` counts them so. */
export function leavesOf(tree: Element, mapping: Mapping): Leaf[] {
  return children(tree).flatMap((node): Leaf[] => {
    if (node.localName === 'grpSp') return leavesOf(node, groupMapping(node, mapping))
    if (!['sp', 'pic', 'graphicFrame', 'cxnSp'].includes(node.localName)) return []
    return [{ node, box: node.localName === 'graphicFrame' ? frameBox(node, mapping) : nodeBox(node, mapping) }]
  })
}

/** In the numbers of the file. None of what is turned. */
export function frameIn({ node }: Leaf): Box | undefined {
  const frame = child(node, 'spPr', 'xfrm')
  const numbers = [
    ...['x', 'y'].map(side => whole(child(frame, 'off'), side)),
    ...['cx', 'cy'].map(side => whole(child(frame, 'ext'), side)),
  ]
  const [x = 0, y = 0, w = 0, h = 0] = numbers
  return frame && !attribute(frame, 'rot') ? { x, y, w, h } : undefined
}

export function setFrame({ node }: Leaf, { x, y, w, h }: Box): void {
  const frame = child(node, 'spPr', 'xfrm')
  for (const [name, value] of Object.entries({ x, y })) child(frame, 'off')?.setAttribute(name, `${Math.round(value)}`)
  for (const [name, value] of Object.entries({ cx: w, cy: h }))
    child(frame, 'ext')?.setAttribute(name, `${Math.round(value)}`)
}

/** All that there is of a picture which the model has left out. */
export const isLeftOut = (node: Element) =>
  node.localName === 'sp' &&
  !child(node, 'txBody') &&
  children(child(node, 'spPr')).every(({ localName }) => localName === 'xfrm')
