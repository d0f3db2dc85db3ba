import type { Box } from '../../../../shared/slides/elements'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import { boxOf, liesInside, spanOf, touches } from '../pieces/geometry'

/**
 * On a finished slide, a chart or a diagram in place of words has the room of those beside it that stay empty, up to what
 * is drawn there.
 */
export function withRoomOfEmpty(
  look: PlaceLook,
  filled: PlaceLook[],
  { places, behind = [] }: Pick<DesignFrame, 'places' | 'behind'>,
): PlaceLook {
  const isEmpty = (one: PlaceLook) => !filled.includes(one) && ['text', 'figure'].includes(one.kind)
  const empty = look.kind === 'text' ? places.filter(isEmpty) : []
  const fields = [look, ...empty].map(one => one.outer)
  const drawn = behind.map(boxOf).filter(box => !fields.some(field => liesInside(box, field, 4)))
  const others = places.filter(one => one !== look && !empty.includes(one)).map(one => one.outer)
  const isInWay = (box: Box, room: Box) => touches(box, room) && !liesInside(room, box, 12)
  const room = empty.reduce<Box>((room, one) => {
    const larger = spanOf([room, boxOf(one.outer)]) ?? room
    const isNew = (box: Box) => isInWay(box, larger) && !isInWay(box, room)
    return [...drawn, ...others].some(isNew) ? room : larger
  }, boxOf(look.outer))
  return empty.length > 0 ? { ...look, outer: room, box: { ...look.box, ...room } } : look
}
