import type { PlaceLook } from '../../../../shared/slides/template-designs'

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
