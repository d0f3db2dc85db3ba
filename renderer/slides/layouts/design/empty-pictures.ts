import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, boxOf, liesInside, overlapOf } from '../pieces/geometry'
import { housePanel } from '../pieces/plates'
import { layers } from '../pieces/shapes'

/**
 * A picture along a whole side of the page is part of how that is built. Without one, the house's own stands there, or else
 * what its designer filled the place with, where white would be a hole.
 */
export function fieldsForPictures(
  places: PlaceLook[],
  filled: PlaceLook[],
  page: Box,
  drawnOn: SlideElement[] = [],
): SlideElement[] {
  const isWrittenOn = (panel: Box) =>
    drawnOn.some(one => one.t === 'text' && areaOf(overlapOf(one, panel)) > 0.5 * areaOf(one))
  // With what edges it.
  const isNeeded = (one: SlideElement, _: number, panels: SlideElement[]) =>
    one.name !== housePanel ||
    panels.some(
      panel => panel.name === housePanel && liesInside(boxOf(one), boxOf(panel), 2) && isWrittenOn(boxOf(panel)),
    )
  const isAlongPage = ({ outer }: PlaceLook) => {
    const { w, h } = overlapOf(outer, page)
    return h > 0.98 * page.h || w > 0.98 * page.w
  }
  return places.flatMap(look => {
    if (look.kind !== 'picture' || filled.includes(look)) return []
    if (look.housePicture)
      return layers({ ...look.housePicture, fills: look.mark }, look.rim, look.panels?.filter(isNeeded))
    return look.plate && isAlongPage(look) ? { ...look.plate } : []
  })
}
