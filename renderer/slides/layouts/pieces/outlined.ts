import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { areaOf, bottomOf, overlapOf, rightOf } from './geometry'

/** A chart or a table keeps off from the line that a template draws around its content. */
export function insideOutline(room: Box, { frame, page }: Pick<LayoutContext, 'frame' | 'page'>): Box {
  const isAround = (box: Box) => areaOf(overlapOf(room, box)) > 0.8 * areaOf(room)
  const outline = frame?.under.find(one => one.t === 'rect' && !!one.stroke && !one.fill && isAround(one))
  if (outline?.t !== 'rect') return room
  const gap = 0.035 * page.h
  const [x, y] = [Math.max(room.x, outline.x + gap), Math.max(room.y, outline.y + gap)]
  const [right, bottom] = [rightOf(outline) - gap, bottomOf(outline) - gap]
  return { x, y, w: Math.min(rightOf(room), right) - x, h: Math.min(bottomOf(room), bottom) - y }
}
