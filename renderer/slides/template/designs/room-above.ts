import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { bottomOf, rightOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

/**
 * On a cover, the line under the title keeps its place, so that a longer title begins higher: as far as nothing lies there,
 * and up to three lines.
 */
export function withRoomAbove(look: PlaceLook, places: PlaceLook[], ground: Ground): PlaceLook {
  const { kind, box, field, isInField, highlight, levels, hasSpeaker } = look
  const isFixed = !!box.turn || !!box.downwards || !!field || !!isInField || !!highlight || !!hasSpeaker
  if (kind !== 'title' || isFixed) return look
  // Words on a photograph go on there.
  const least = Math.min(0.95, ground.evenness(box) - 0.06)
  const size = levels[0]?.size ?? 36
  const most = Math.max(0, 3.7 * size - box.h)
  const air = 0.4 * size
  const free = ground.withRoomAbove(box, most + air, 0.05 * ground.page.h, least)
  const isOver = ({ outer }: PlaceLook) => outer.y < box.y && outer.x < rightOf(box) && rightOf(outer) > box.x
  const top = Math.max(free.y, ...places.filter(isOver).map(({ outer }) => bottomOf(outer)))
  return { ...look, roomAbove: Math.max(0, box.y - top - air) }
}
