/*
 * Finds the graphic frames on a slide that hold a table or a chart, and gives their boxes through
 * the mapping made from k.
 */
import type { Box } from '../../../../shared/slides/elements'
import { frameBox, slideMapping } from '../drawing/placement'
import type { PartContext } from '../drawing/theme'
import { descendants, rootOfSlide } from '../nodes'

/** Where the tables or the charts of a slide stand. */
export function framesOn(slide: { xml: string }, kind: 'table' | 'chart', { k }: PartContext): Box[] {
  // Without that word in the text there is no tree to walk, and the list is empty.
  const root = slide.xml.includes('graphicFrame') ? rootOfSlide(slide) : undefined
  const name = kind === 'table' ? 'tbl' : 'chart'
  const frames = root ? descendants(root, 'graphicFrame').filter(one => descendants(one, name).length > 0) : []
  return frames.map(frame => frameBox(frame, slideMapping(k)))
}
