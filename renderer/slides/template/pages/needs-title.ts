import type { TemplateFrame } from '../../../../shared/slides/template'
import type { DrawGround } from '../../look/ground'
import { isOnBand } from './pages-beside'

/** Without a title, the page would be bare, or show an empty ribbon as if one had been forgotten. */
export async function needsTitle({ title, under, untitled }: TemplateFrame, draw: DrawGround): Promise<boolean> {
  if (!title || title.turn) return false
  const left = await draw(untitled?.under ?? under)
  return isOnBand(title, left) || (!!untitled && left.evenness(left.page) > 0.94 && isOnBand(title, await draw(under)))
}
