/*
 * Gives the geometry of an SVG shape as path segments, with a reader chosen by the element's tag
 * name. Path data and point lists go through `parsePathData`; the other shapes are built from
 * their lengths. Nothing is transformed here, so a caller that needs places on the page has to map
 * the result.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import type { Box } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import { arcToCubics } from '../values/arc'
import { parsePathData } from '../values/path-data'

type Outline = (length: (name: string) => number, shape: Element) => PathSegment[]

const outlines: Record<string, Outline> = {
  path: (_, shape) => parsePathData(shape.getAttribute('d') ?? '') ?? [],
  line: length => [
    ['M', length('x1'), length('y1')],
    ['L', length('x2'), length('y2')],
  ],
  polyline: (_, shape) => throughPoints(shape, ''),
  polygon: (_, shape) => throughPoints(shape, 'Z'),
  rect: length => rectOutline({ x: length('x'), y: length('y'), w: length('width'), h: length('height') }),
  circle: length => ovalOutline(length('cx'), length('cy'), length('r'), length('r')),
  ellipse: length => ovalOutline(length('cx'), length('cy'), length('rx'), length('ry')),
}

/** The outline in the shape's own units. Empty when it can't be read. */
export function outlineOf(shape: Element): PathSegment[] {
  // `baseVal.value` is in user units, so a length in percent or em is already resolved.
  const length = (name: string) => (Reflect.get(shape, name) as SVGAnimatedLength).baseVal.value
  return lookUp(outlines, shape.localName)?.(length, shape) ?? []
}

export function rectOutline({ x, y, w, h }: Box): PathSegment[] {
  return [['M', x, y], ['L', x + w, y], ['L', x + w, y + h], ['L', x, y + h], ['Z']]
}

function ovalOutline(x: number, y: number, rx: number, ry: number): PathSegment[] {
  // Two half turns, because an SVG arc that ends where it starts draws nothing. The first runs
  // from right to left, the second back.
  const half = (side: number) =>
    arcToCubics([x + side * rx, y], [x - side * rx, y], { radii: [rx, ry], rotation: 0, large: false, sweep: true })
  return [['M', x + rx, y], ...half(1), ...half(-1), ['Z']]
}

function throughPoints(shape: Element, end: string): PathSegment[] {
  const points = [...(shape as SVGPolygonElement).points].map(({ x, y }) => `${x} ${y}`)
  // Pairs that follow the first after `M` are read as lines. A single point gives no outline.
  return (points.length > 1 && parsePathData(`M ${points.join(' ')} ${end}`)) || []
}
