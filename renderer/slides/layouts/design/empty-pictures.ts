import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { overlapOf } from '../pieces/geometry'

/**
 * A picture along a whole side of the page is part of how that is built. Without one, what its designer filled the place
 * with stands there, where white would be a hole.
 */
export function fieldsForPictures(places: PlaceLook[], filled: PlaceLook[], page: Box): SlideElement[] {
  const isAlongPage = ({ outer }: PlaceLook) => {
    const { w, h } = overlapOf(outer, page)
    return h > 0.98 * page.h || w > 0.98 * page.w
  }
  return places.flatMap(look =>
    look.kind === 'picture' && look.plate && !filled.includes(look) && isAlongPage(look)
      ? { ...look.plate, name: 'Field' }
      : [],
  )
}
