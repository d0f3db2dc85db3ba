// Shapes that PowerPoint has ready, drawn here as they are there.
import type { Box, PathElement } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import type { Point } from './shapes'

/** One that is longer than high. `tip`: how long its slanted part is. */
export function slantedShape(name: 'homePlate' | 'chevron' | 'parallelogram', box: Box, tip: number): PathElement {
  const { x, y, w, h } = box
  const [right, bottom, middle, neck] = [x + w, y + h, y + h / 2, x + w - tip]
  const point: Point[] = [
    [neck, y],
    [right, middle],
    [neck, bottom],
    [x, bottom],
  ]
  const corners = {
    homePlate: [[x, y], ...point],
    chevron: [[x, y], ...point, [x + tip, middle]],
    parallelogram: [
      [x + tip, y],
      [right, y],
      [neck, bottom],
      [x, bottom],
    ],
  }
  return readyMade(name, box, { adj: tip / Math.min(w, h) }, corners[name] as Point[])
}

function readyMade(name: string, box: Box, handles: Record<string, number>, [first, ...others]: Point[]): PathElement {
  const segs: PathSegment[] = [
    ['M', ...(first ?? [0, 0])],
    ...others.map((point): PathSegment => ['L', ...point]),
    ['Z'],
  ]
  return { t: 'path', ...box, segs, preset: { name, box, handles } }
}
