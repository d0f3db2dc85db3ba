// Shapes that PowerPoint has ready, drawn here as they are there.
import { boxOutline } from '../../../../shared/slides/corners'
import type { Box, PathElement } from '../../../../shared/slides/elements'
import { movedPath, type PathSegment } from '../../../../shared/slides/paths'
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

/** A thick one that points to the right. */
export function blockArrow(box: Box): PathElement {
  const { x, y, w, h } = box
  const tip = Math.min(w, h) / 2
  const [right, neck] = [x + w, x + w - tip]
  return readyMade('rightArrow', box, { adj1: 0.5, adj2: tip / Math.min(w, h) }, [
    [x, y + h / 4],
    [neck, y + h / 4],
    [neck, y],
    [right, y + h / 2],
    [neck, y + h],
    [neck, y + 0.75 * h],
    [x, y + 0.75 * h],
  ])
}

/** A bar at the top of a box with round corners. */
export function roundedAbove(box: Box, radius: number): PathElement {
  const segs = movedPath(boxOutline(box, { radius, roundAt: [0, 1] }), box.x, box.y)
  const handles = { adj1: radius / Math.min(box.w, box.h), adj2: 0 }
  return { t: 'path', ...box, segs, preset: { name: 'round2SameRect', box, handles } }
}

/** `tail`: how far it reaches out, at the left of the lower side. */
export function speechBubble(box: Box, radius: number, tail: number): PathElement {
  const { x, y, w, h } = box
  const bottom = y + h
  const outline = movedPath(boxOutline(box, { radius }), x, y)
  const underside = 5 // the line along it
  const segs = outline.toSpliced(
    underside,
    0,
    ['L', x + (5 / 12) * w, bottom],
    ['L', x + 0.16 * w, bottom + tail],
    ['L', x + w / 6, bottom],
  )
  const handles = { adj1: -0.34, adj2: 0.5 + tail / h, ...(radius && { adj3: radius / Math.min(w, h) }) }
  const preset = { name: radius ? 'wedgeRoundRectCallout' : 'wedgeRectCallout', box, handles }
  return { t: 'path', ...box, h: h + tail, segs, preset }
}

/** As wide and high as its box. `tail`: how far it reaches out under it, at the left. */
export function ovalBubble(box: Box, tail: number): PathElement {
  const { x, y, w, h } = box
  const handles = { adj1: -0.34, adj2: 0.5 + tail / h }
  const middle = Math.atan2(handles.adj2, handles.adj1)
  const half = (11 * Math.PI) / 180
  const [from, way] = [middle + half, 2 * (Math.PI - half)]
  const at = (angle: number, out = 0): Point => [
    x + (w / 2) * (1 + Math.cos(angle) - out * Math.sin(angle)),
    y + (h / 2) * (1 + Math.sin(angle) + out * Math.cos(angle)),
  ]
  const parts = 6
  const bend = (4 / 3) * Math.tan(way / parts / 4)
  const arcs = Array.from({ length: parts }, (_, i): PathSegment => {
    const [start, end] = [from + (way * i) / parts, from + (way * (i + 1)) / parts]
    return ['C', ...at(start, bend), ...at(end, -bend), ...at(end)]
  })
  const tip: Point = [x + (0.5 + handles.adj1) * w, y + h + tail]
  const segs: PathSegment[] = [['M', ...tip], ['L', ...at(from)], ...arcs, ['Z']]
  return { t: 'path', ...box, h: h + tail, segs, preset: { name: 'wedgeEllipseCallout', box, handles } }
}

function readyMade(name: string, box: Box, handles: Record<string, number>, [first, ...others]: Point[]): PathElement {
  const segs: PathSegment[] = [
    ['M', ...(first ?? [0, 0])],
    ...others.map((point): PathSegment => ['L', ...point]),
    ['Z'],
  ]
  return { t: 'path', ...box, segs, preset: { name, box, handles } }
}
