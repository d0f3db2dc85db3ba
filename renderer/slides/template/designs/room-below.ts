import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, bottomOf, overlapOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

/**
 * The box of a text on a finished slide is as high as its old words were. Where nothing lies below, new ones that would be
 * small for it go on there: one line may take a second one, and a longer text half as much again, or a quarter.
 */
export function withRoomBelow(look: PlaceLook, places: PlaceLook[], ground: Ground): PlaceLook {
  const { kind, box, outer, highlight, levels, field, isInField } = look
  const [{ size } = { size: 18 }] = levels
  const isLine = box.h < 2 * size
  const isFixed = !!box.turn || !!box.downwards || !!highlight || (!isLine && (!!field || !!isInField))
  if (kind !== 'text' || isFixed || (box.anchor ?? 'top') !== 'top') return look
  const line = { x: box.x, w: Math.min(box.w, outer.w), y: box.y, h: isLine ? size : box.h }
  const isFree = (h: number) => {
    const below = { ...line, y: bottomOf(line), h: h - line.h + 8 }
    return (
      bottomOf(below) < (isLine ? ground.page.h - 20 : 0.92 * ground.page.h) &&
      places.every(other => other.outer === outer || areaOf(overlapOf(other.outer, below)) === 0) &&
      columnsOf(below).every(
        (column, i) => ground.evenness(column) > ground.evenness(columnsOf(line)[i] ?? line) - 0.06,
      )
    )
  }
  const h = (isLine ? [2.5 * size] : [1.5 * box.h, 1.25 * box.h]).find(isFree)
  return h ? { ...look, roomBelow: h } : look
}

/** A short stroke is little of a long strip, and much of one of these. */
function columnsOf(box: Box): Box[] {
  const count = Math.max(1, Math.floor(box.w / 24))
  const w = box.w / count
  return Array.from({ length: count }, (_, i) => ({ ...box, x: box.x + i * w, w }))
}
