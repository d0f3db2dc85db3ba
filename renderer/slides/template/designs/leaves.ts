import type { Box } from '../../../../shared/slides/elements'
import { frameBox, groupMapping, type Mapping, nodeBox } from '../drawing/placement'
import { children } from '../nodes'

export interface Leaf {
  node: Element
  box?: Box
}

/** Shapes, pictures and the like in the order of the file, also those in groups: `NamedDesign` counts them so. */
export function leavesOf(tree: Element, mapping: Mapping): Leaf[] {
  return children(tree).flatMap((node): Leaf[] => {
    if (node.localName === 'grpSp') return leavesOf(node, groupMapping(node, mapping) ?? mapping)
    if (!['sp', 'pic', 'graphicFrame', 'cxnSp'].includes(node.localName)) return []
    return [{ node, box: node.localName === 'graphicFrame' ? frameBox(node, mapping) : nodeBox(node, mapping) }]
  })
}
