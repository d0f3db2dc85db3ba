// What a house gives the boxes that it draws, beside their colour: gradients, shadows, and a thin line inside the edge.

import { commonest } from '../../../../shared/basics/commonest'
import type { Box, Gradient, RectElement } from '../../../../shared/slides/elements'
import type { BoxFinish } from '../../../../shared/slides/house/box-looks'
import { areaOf, bottomOf, rightOf } from '../../layouts/pieces/geometry'
import type { DrawnShape } from './drawn-shapes'

/** Only what most of its boxes have. */
export function boxFinish(sheets: DrawnShape[][], page: Box): BoxFinish | undefined {
  const boxes = sheets.flatMap(shapes => shapes.filter(one => isBox(one, page)).map(box => ({ box, shapes })))
  if (boxes.length < 3) return undefined
  const [shadow, ...shadows] = commonest(
    boxes.flatMap(({ box }) => box.shadow ?? []),
    kindOf,
  )
  const lines = commonest(
    boxes.flatMap(({ box, shapes }) => lineInside(box, shapes) ?? []),
    kindOf,
  )
  const shades: Record<string, Gradient> = {}
  const isPlain = (fill: string) => sheets.some(shapes => shapes.some(one => one.fill === fill && !one.grad))
  for (const { fill, grad } of sheets.flat()) if (fill && grad && isShade(grad) && !isPlain(fill)) shades[fill] ??= grad
  const isUsual = (count: number) => count >= 3 && count > 0.5 * boxes.length
  const found = {
    ...(Object.keys(shades).length > 0 && { shades }),
    ...(shadow && isUsual(shadows.length + 1) && { shadow }),
    ...(isUsual(lines.length) && { line: lines[0] }),
  }
  return Object.keys(found).length > 0 ? found : undefined
}

/** From one tone to another. What shines in its middle is an ornament of one slide. */
const isShade = (grad: Gradient | undefined) => grad?.stops.length === 2

/** Boxes with gradients, which are read as drawings elsewhere. */
export function shadedBoxes(shapes: DrawnShape[]): RectElement[] {
  return shapes.flatMap(({ shape, x, y, w, h, fill, grad, stroke, strokeW, radius }) =>
    isShade(grad) && /^(rect|roundRect)$/.test(shape) ? { t: 'rect', x, y, w, h, fill, stroke, strokeW, radius } : [],
  )
}

function isBox({ shape, fill, ...box }: DrawnShape, page: Box): boolean {
  const isSized = box.w > 0.1 * page.w && box.h > 0.1 * page.h && areaOf(box) < 0.5 * areaOf(page)
  return /^(rect|roundRect|ellipse)$/.test(shape) && !!fill && isSized && box.y > 0.1 * page.h
}

/** A frame without a fill, as far from each of the box's edges. */
function lineInside(box: DrawnShape, shapes: DrawnShape[]): BoxFinish['line'] {
  for (const { fill, stroke, strokeW = 1, dash, ...frame } of shapes) {
    const inset = frame.x - box.x
    const others = [frame.y - box.y, rightOf(box) - rightOf(frame), bottomOf(box) - bottomOf(frame)]
    const isEven = inset > 2 && inset < 18 && others.every(other => Math.abs(other - inset) < 2)
    if (!fill && stroke && isEven) return { inset, color: stroke, w: strokeW, dash }
  }
}

const kindOf = (look: object) =>
  JSON.stringify(look, (_, value) => (typeof value === 'number' ? Math.round(value) : value))
