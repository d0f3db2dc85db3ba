import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { bottomOf, middleAcross, rightOf } from '../../layouts/pieces/geometry'
import type { DrawGround } from '../../look/ground-painter'
import { isOnBand } from './pages-beside'

/** Without a title, the page would be bare, have none of its house's colours, or show an empty ribbon or a gap between two strokes, as if one had been forgotten. */
export async function needsTitle({ title, under, untitled }: TemplateFrame, draw: DrawGround): Promise<boolean> {
  if (!title || title.turn) return false
  if (isBetweenStrokes(title, untitled?.under ?? under)) return true
  const left = await draw(untitled?.under ?? under)
  if (!untitled || isOnBand(title, left)) return isOnBand(title, left)
  const isPlain = left.evenness(left.page) > 0.94 || left.vivid(left.main(left.page)).length === 0
  return isPlain && isOnBand(title, await draw(under))
}

/** They run up to it from both sides, each as the other in a mirror. */
function isBetweenStrokes(title: Box, under: SlideElement[]): boolean {
  const strokes = under.flatMap(one => ('x' in one && one.h <= 16 && one.w > 4 * one.h ? [one] : []))
  const level = strokes.filter(({ y, h }) => y > title.y && y + h < bottomOf(title))
  const isMirrored = (one: Box, other: Box) =>
    Math.abs(one.y - other.y) < 2 &&
    Math.abs(one.w - other.w) < 2 &&
    Math.abs(middleAcross(one) + middleAcross(other) - 2 * middleAcross(title)) < 12
  const isNear = (gap: number) => Math.abs(gap) < 40
  return level.some(
    one =>
      isNear(title.x - rightOf(one)) && level.some(other => isNear(other.x - rightOf(title)) && isMirrored(one, other)),
  )
}
