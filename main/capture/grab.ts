import type { Display, Picture, Screen } from '../../desktop'
import { log } from '../shell'

/** A picture of each display in its own pixels, by its id. A display that gives none is left out. */
export async function grabDisplays(screen: Screen, displays: readonly Display[]): Promise<Map<string, Picture>> {
  const begun = Date.now()
  const taken = await screen.capture()
  const pictures = new Map<string, Picture>()
  for (const { id, bounds, scale } of displays) {
    const picture = taken.get(id)
    if (!picture || picture.empty) continue
    const size = { width: Math.round(bounds.width * scale), height: Math.round(bounds.height * scale) }
    // Bounds are rounded: a picture that differs by just that is the true one, and resizing would blur it.
    const fits = Math.abs(picture.width - size.width) <= scale && Math.abs(picture.height - size.height) <= scale
    pictures.set(id, fits ? picture : await picture.resize(size))
  }
  log(`capture: grabbed ${pictures.size} display(s) in ${Date.now() - begun} ms`)
  return pictures
}
