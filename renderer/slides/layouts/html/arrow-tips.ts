import { type PathSegment, pathBounds } from '../../../../shared/slides/paths'
import { rightOf } from '../pieces/geometry'
import { lengthIn } from '../values/css-paint'
import type { Style } from './reading'
import { outlineOf } from './svg-outline'

/** The head of a page's arrow may reach beyond its line. On a slide it ends with that, which then goes on as far. */
export function upToTip(outline: PathSegment[], shape: Element, style: Style): PathSegment[] {
  const beyond = reachOfHead(shape, style)
  const numbers = outline.flatMap(([, ...coordinates]) => coordinates)
  const [fromX = 0, fromY = 0, x = 0, y = 0] = numbers.slice(-4)
  const length = Math.hypot(x - fromX, y - fromY)
  const [letter, ...coordinates] = outline.at(-1) ?? ['Z']
  if (!beyond || !length || letter === 'Z') return outline
  const tip = [x + (beyond * (x - fromX)) / length, y + (beyond * (y - fromY)) / length]
  return [...outline.slice(0, -1), [letter, ...coordinates.slice(0, -2), ...tip] as PathSegment]
}

/** In the units of the line. */
function reachOfHead(shape: Element, { markerEnd, strokeWidth }: Style): number {
  const id = /#([^")]+)/.exec(markerEnd)?.[1]
  const head = id ? shape.ownerDocument.getElementById(id) : null
  if (head?.localName !== 'marker') return 0
  const { viewBox, markerWidth, markerUnits, refX } = head as unknown as SVGMarkerElement
  const unit = markerUnits.baseVal === 1 ? 1 : lengthIn(strokeWidth)
  const scale = viewBox.baseVal?.width ? markerWidth.baseVal.value / viewBox.baseVal.width : 1
  return Math.max(0, scale * unit * (rightOf(pathBounds([...head.children].flatMap(outlineOf))) - refX.baseVal.value))
}
