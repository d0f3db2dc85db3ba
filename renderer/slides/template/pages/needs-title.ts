import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import type { DrawGround } from '../../look/ground'
import { isOnBand } from './pages-beside'

/** Without a title, the page would be bare, have none of its house's colours, or show an empty ribbon as if one had been forgotten. */
export async function needsTitle({ title, under, untitled }: TemplateFrame, draw: DrawGround): Promise<boolean> {
  if (!title || title.turn) return false
  const left = await draw(untitled?.under ?? under)
  if (!untitled || isOnBand(title, left)) return isOnBand(title, left)
  const isPlain = left.evenness(left.page) > 0.94 || left.vivid(left.main(left.page)).length === 0
  return isPlain && isOnBand(title, await draw(under))
}
