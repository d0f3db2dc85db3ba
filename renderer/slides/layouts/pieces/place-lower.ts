import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { isOverTitle } from './geometry'

/** It ends where it did, or else `less` of its height goes. */
export function withPlaceLower(look: PlaceLook, down: number, less = down): PlaceLook {
  const { box, outer } = look
  return {
    ...look,
    isShared: true,
    box: { ...box, y: box.y + down, h: box.h - less },
    outer: { ...outer, y: outer.y + down, h: outer.h - less },
  }
}

/** Few words over a title at the foot would hang at the top of the page, far from it. */
export function inMiddleOver(title: Box | undefined, look: PlaceLook): PlaceLook {
  const isAtTop = (look.box.anchor ?? 'top') === 'top' && isOverTitle(look.box, { title })
  return isAtTop ? { ...look, isShared: true, box: { ...look.box, anchor: 'middle' } } : look
}
