import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { areaOf, bottomOf, overlapOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'

/**
 * The box of one line on a finished slide is no higher than that. Where nothing lies below, new words that would be small
 * for it may take a second one.
 */
export function withSecondLine(look: PlaceLook, places: PlaceLook[], ground: Ground): PlaceLook {
  const { kind, box, outer, highlight, levels } = look
  const [{ size } = { size: 18 }] = levels
  const h = 2.5 * size
  const isLine = kind === 'text' && !box.turn && !box.downwards && !highlight && box.h < 0.8 * h
  if (!isLine || (box.anchor ?? 'top') !== 'top') return look
  const line = { x: box.x, w: Math.min(box.w, outer.w), y: box.y, h: size }
  const below = { ...line, y: box.y + size, h: h - size + 8 }
  const isFree =
    bottomOf(below) < ground.page.h - 20 &&
    places.every(other => other === look || areaOf(overlapOf(other.outer, below)) === 0) &&
    columnsOf(below).every((column, i) => ground.evenness(column) > ground.evenness(columnsOf(line)[i] ?? line) - 0.06)
  return isFree ? { ...look, secondLine: h } : look
}

/** A short stroke is little of a long strip, and much of one of these. */
function columnsOf(box: Box): Box[] {
  const count = Math.max(1, Math.floor(box.w / 24))
  const w = box.w / count
  return Array.from({ length: count }, (_, i) => ({ ...box, x: box.x + i * w, w }))
}
