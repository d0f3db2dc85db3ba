import type { Box } from '../../../../../shared/slides/elements'
import { bottomOf, rightOf } from '../../../layouts/pieces/geometry'
import type { SlideLook } from '../slide-look'
import { covers } from './same-looks'

/**
 * Along one edge of nearly every page is a photograph, each time another one. Without any, a new page would have a hole
 * there.
 */
export function isPhotoStrip(look: SlideLook, looks: SlideLook[][], page: Box): boolean {
  if (!isAlongEdge(look, page)) return false
  const isAlike = (other: SlideLook) => isAlongEdge(other, page) && covers(other.box, look.box)
  const count = looks.filter(others => others.some(isAlike)).length
  return count >= Math.max(3, 0.75 * looks.length)
}

/** From one side of the page to the other, and not deep. */
function isAlongEdge({ box, hasPicture, share }: SlideLook, { w, h }: Box): boolean {
  const [left, top, right, bottom] = [box.x <= 2, box.y <= 2, rightOf(box) >= w - 2, bottomOf(box) >= h - 2]
  const isAcross = left && right && top !== bottom
  const isUpright = top && bottom && left !== right
  return hasPicture && share < 0.35 && (isAcross || isUpright)
}
