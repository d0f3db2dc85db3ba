import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { boxOf, touches } from '../pieces/geometry'
import { movedBy } from '../pieces/shapes'

/**
 * The place for the number of a slide, where the house's go along a line from slide to slide. It leaves out a stop at which
 * the page itself draws something, as a branch of that line.
 */
export function numberAlong(look: PlaceLook, number: number, { numberAt, frame, page }: LayoutContext): PlaceLook {
  const { box, outer, plate } = look
  const drawn = frame?.under.map(boxOf).filter(({ w }) => w < page.w / 3) ?? []
  const isFree = (x: number) => !drawn.some(one => touches(one, { ...outer, x }))
  const stops = numberAt ? [0, 1, 2].map(further => numberAt(number + further) - outer.w / 2) : []
  const x = stops.find(isFree) ?? stops[0]
  if (x === undefined) return look
  const across = x - outer.x
  return {
    ...look,
    isShared: true,
    box: { ...box, x: box.x + across },
    outer: { ...outer, x },
    plate: plate && movedBy(plate, across, 0),
  }
}
