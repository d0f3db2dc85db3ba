// Boxes that somebody drew by hand, with edges that waver or look torn.
import type { RectElement } from '../../../../shared/slides/elements'
import type { PanelLook, Plate } from '../../../../shared/slides/house/box-looks'
import type { PathSegment } from '../../../../shared/slides/paths'
import { areaOf } from '../../layouts/pieces/geometry'
import { type DrawnShape, plateOf } from './drawn-shapes'

/** They are outlined, and fill the room that they take, which a circle or a cloud doesn't. */
export const freeBoxes = (shapes: DrawnShape[]): RectElement[] =>
  shapes.flatMap(one => {
    const { x, y, w, h, fill, stroke, strokeW } = one
    return outlineOf(one) ? { t: 'rect', x, y, w, h, fill, stroke, strokeW } : []
  })

/** How such boxes are drawn at another size, where all that have this look are of that kind. */
export function freeOutline({ fills, stroke }: PanelLook, shapes: DrawnShape[]): Plate | undefined {
  const alike = shapes.filter(one => (one.fill ?? '') === (fills[0] ?? '') && one.stroke === stroke)
  const outlines = alike.flatMap(one => outlineOf(one) ?? [])
  // The ripples along a low bar would be waves on a card.
  const [highest] = outlines.toSorted((one, other) => other.h / other.w - one.h / one.w)
  return outlines.length === alike.length ? highest : undefined
}

function outlineOf(one: DrawnShape): Plate | undefined {
  if (one.shape || one.w < 60 || one.h < 40 || !one.fill || !one.stroke) return undefined
  const plate = plateOf(one)
  // A slanted field has four straight sides.
  const share = plate?.outline && plate.outline.length > 6 ? areaWithin(plate.outline) / areaOf(one) : 0
  return share > 0.8 && share < 1.05 ? plate : undefined
}

/** Of the polygon through all points where one segment ends and the next begins. */
function areaWithin(outline: PathSegment[]): number {
  const points = outline.flatMap(([, ...at]) => (at.length > 1 ? [[at.at(-2) ?? 0, at.at(-1) ?? 0] as const] : []))
  const twice = points.reduce((all, [x, y], i) => {
    const [nextX, nextY] = points[(i + 1) % points.length] ?? [0, 0]
    return all + x * nextY - nextX * y
  }, 0)
  return Math.abs(twice) / 2
}
