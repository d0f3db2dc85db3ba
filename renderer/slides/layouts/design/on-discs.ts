import type { SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, middleAcross, middleDown } from '../pieces/geometry'

/** What is round is narrower where words stand than in its middle, which their place may fill. */
const share = 0.82

/** The place with the room that words have on the wheel, the coin or the like in whose middle it lies. */
export function insideDisc(look: PlaceLook, under: SlideElement[]): PlaceLook {
  const { box, levels } = look
  const isMiddle = box.anchor === 'middle' && levels[0]?.align === 'c' && !box.turn
  const isOnDisc = under.some(
    one =>
      ['image', 'ellipse', 'path'].includes(one.t) &&
      'h' in one &&
      Math.abs(one.w - one.h) < 0.06 * one.w &&
      areaOf(one) < 9 * areaOf(box) &&
      one.w >= box.w &&
      Math.hypot(middleAcross(one) - middleAcross(box), middleDown(one) - middleDown(box)) < 0.04 * one.w,
  )
  if (!isMiddle || !isOnDisc) return look
  return { ...look, box: { ...box, x: box.x + ((1 - share) / 2) * box.w, w: share * box.w } }
}
