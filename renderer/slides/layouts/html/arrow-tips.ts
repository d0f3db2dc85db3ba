import type { HeadSize } from '../../../../shared/slides/elements'
import { type PathSegment, pathBounds } from '../../../../shared/slides/paths'
import { rightOf } from '../pieces/geometry'
import { lengthIn } from '../values/css-paint'
import type { Style } from './reading'
import { outlineOf } from './svg-outline'

/** The head of a page's arrow may reach beyond its line. On a slide it ends with that, which then goes on as far. */
export function upToTip(outline: PathSegment[], shape: Element, style: Style): PathSegment[] {
  const { beyond = 0 } = headOf(shape, style.markerEnd, style) ?? {}
  const numbers = outline.flatMap(([, ...coordinates]) => coordinates)
  const [fromX = 0, fromY = 0, x = 0, y = 0] = numbers.slice(-4)
  const length = Math.hypot(x - fromX, y - fromY)
  const [letter, ...coordinates] = outline.at(-1) ?? ['Z']
  if (beyond <= 0 || !length || letter === 'Z') return outline
  const tip = [x + (beyond * (x - fromX)) / length, y + (beyond * (y - fromY)) / length]
  return [...outline.slice(0, -1), [letter, ...coordinates.slice(0, -2), ...tip] as PathSegment]
}

/** The one of the sizes that slides have that is nearest to the page's. */
export function headSizeOf(shape: Element, style: Style): HeadSize | undefined {
  const head = headOf(shape, style.markerEnd, style) ?? headOf(shape, style.markerStart, style)
  const widths = head ? head.length / (lengthIn(style.strokeWidth) || 1) : 3
  return widths >= 4 ? 'large' : widths < 2.5 ? 'small' : undefined
}

/** How long an arrow's head is and how far it reaches beyond its line, in the units of the line. */
function headOf(
  shape: Element,
  marker: string,
  { strokeWidth }: Style,
): Record<'length' | 'beyond', number> | undefined {
  const id = /#([^")]+)/.exec(marker)?.[1]
  const head = id ? shape.ownerDocument.getElementById(id) : null
  if (head?.localName !== 'marker') return undefined
  const { viewBox, markerWidth, markerUnits, refX } = head as unknown as SVGMarkerElement
  const unit = markerUnits.baseVal === 1 ? 1 : lengthIn(strokeWidth)
  const scale = unit * (viewBox.baseVal?.width ? markerWidth.baseVal.value / viewBox.baseVal.width : 1)
  const drawn = pathBounds([...head.children].flatMap(outlineOf))
  return { length: scale * drawn.w, beyond: scale * (rightOf(drawn) - refX.baseVal.value) }
}
