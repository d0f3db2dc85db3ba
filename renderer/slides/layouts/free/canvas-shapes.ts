/*
 * Turns boxes, ellipses, lines, curves and paths of a free slide into what is drawn. Boxes and
 * ellipses take their paint from the shared box style, while curves and paths become lists of
 * segments that go through one function for outline, bounds and arrows. A shape without usable
 * colours gets one from the theme, so it doesn't vanish.
 */
import type { ElementOf, Stroke } from '../../../../shared/slides/deck'
import { type PathSegment, pathBounds } from '../../../../shared/slides/paths'
import { boxOf } from '../pieces/geometry'
import { type Layer, line, type Point } from '../pieces/shapes'
import { parsePathData } from '../values/path-data'
import { type CanvasContext, canvasBoxStyle, canvasColor, type ElementLayout } from './canvas-context'

export const layoutBox: ElementLayout<'box'> = (box, { theme }) => {
  // The surface colour steps in only if neither fill nor border is usable; a box with just a
  // border stays open.
  const paint = canvasBoxStyle(box, theme) ?? { fill: theme.surface, radius: box.radius }
  return { t: 'rect', name: 'Box', ...boxOf(box), ...paint, alpha: box.alpha }
}

export const layoutEllipse: ElementLayout<'ellipse'> = (ellipse, { theme }) => ({
  t: 'ellipse',
  ...boxOf(ellipse),
  ...(canvasBoxStyle(ellipse, theme) ?? { fill: theme.surface }),
})

export const layoutLine: ElementLayout<'line'> = ({ x, y, x2, y2, ...stroke }, { theme }) => {
  const color = canvasColor(stroke.color, theme) ?? theme.line
  return { ...line([x, y], [x2, y2], color, Math.max(stroke.width ?? 1.5, 0.25)), ...endsAndDash(stroke) }
}

export const layoutCurve: ElementLayout<'curve'> = (curve, context) => {
  const segs: PathSegment[] = [
    ['M', curve.x, curve.y],
    ['Q', ...controlPointOf(curve), curve.x2, curve.y2],
  ]
  return stroked(segs, curve, undefined, context)
}

/** A curve reaches half as far out as its control point lies. */
function controlPointOf({ x, y, x2, y2, via, bend = 0.3 }: ElementOf<'curve'>): Point {
  const [middleX, middleY] = [(x + x2) / 2, (y + y2) / 2]
  // The middle of a quadratic curve lies halfway between the middle of its ends and the control
  // point, so this makes it pass exactly through the given point.
  if (via) return [2 * via[0] - middleX, 2 * via[1] - middleY]
  // From (0, 0) to (100, 0) with a bend of 0.3, the control point is (50, -60) and the curve rises
  // to y -30, which is 0.3 of its length. A negative bend goes to the other side.
  return [middleX + 2 * bend * (y2 - y), middleY - 2 * bend * (x2 - x)]
}

export const layoutPath: ElementLayout<'path'> = (path, context) => {
  const segs = parsePathData(path.d)
  // A single segment draws nothing, so it is treated like a path that can't be read.
  if (segs && segs.length > 1) return stroked(segs, path, canvasColor(path.fill, context.theme), context)
  context.warn(`${context.subject}: its path couldn't be read — d is SVG path data (M, L, C, Q, A, Z) in page points`)
  return undefined
}

function stroked(segs: PathSegment[], pen: Stroke, fill: string | undefined, { theme }: CanvasContext): Layer {
  // A filled path without a pen colour has no outline; without a fill it gets the accent colour.
  const stroke = canvasColor(pen.color, theme) ?? (fill ? undefined : theme.accent)
  const outline = stroke && { stroke, strokeW: Math.max(pen.width ?? 2, 0.25) }
  const name = pen.arrow ? 'Arrow' : 'Curve'
  return { t: 'path', name, ...pathBounds(segs), segs, fill, ...outline, ...endsAndDash(pen) }
}

function endsAndDash({ arrow, dash }: Stroke) {
  return { arrow: arrow === 'end' || arrow === 'both', arrowStart: arrow === 'start' || arrow === 'both', dash }
}
