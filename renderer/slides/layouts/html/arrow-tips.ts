import type { HeadSize } from '../../../../shared/slides/elements'
import { type PathSegment, pathBounds } from '../../../../shared/slides/paths'
import { rightOf } from '../pieces/geometry'
import { lengthIn } from '../values/css-paint'
import type { Style } from './reading'
import { outlineOf } from './svg-outline'

/** The head of a page's arrow may reach beyond its line. On a slide it ends with that, which then goes on as far. */
export function upToTip(outline: PathSegment[], shape: Element, style: Style): PathSegment[] {
  const [last, first] = [outline.at(-1), outline[0]]
  if (!first || !last || last === first || last[0] === 'Z') return outline
  const numbers = outline.flatMap(([, ...coordinates]) => coordinates)
  const [start, afterStart, beforeEnd, end] = [0, 2, -4, -2].map(at => numbers.slice(at).slice(0, 2))
  const atStart = beyond(start, afterStart, headOf(shape, style.markerStart, style, true))
  const atEnd = beyond(end, beforeEnd, headOf(shape, style.markerEnd, style))
  const [letter, ...coordinates] = last
  return [
    [first[0], ...atStart] as PathSegment,
    ...outline.slice(1, -1),
    [letter, ...coordinates.slice(0, -2), ...atEnd] as PathSegment,
  ]
}

/** Where a line that comes from another point ends with its head. */
function beyond([x = 0, y = 0]: number[] = [], [fromX = 0, fromY = 0]: number[] = [], head?: Head): number[] {
  const length = Math.hypot(x - fromX, y - fromY)
  const more = length ? Math.max(0, head?.beyond ?? 0) / length : 0
  return [x + more * (x - fromX), y + more * (y - fromY)]
}

/** The one of the sizes that slides have that is nearest to the page's. Thin lines have heads as large as one of two points. */
export function headSizeOf(shape: Element, style: Style, scale: number): HeadSize | undefined {
  const head = headOf(shape, style.markerEnd, style) ?? headOf(shape, style.markerStart, style)
  const widths = head ? (scale * head.length) / Math.max(2, scale * lengthIn(style.strokeWidth)) : 3
  return widths >= 4 ? 'large' : widths < 2.5 ? 'small' : undefined
}

type Head = Record<'length' | 'beyond', number>

/** How long an arrow's head is and how far it reaches beyond its line, in the units of the line. */
function headOf(shape: Element, marker: string, { strokeWidth }: Style, isAtStart = false): Head | undefined {
  const id = /#([^")]+)/.exec(marker)?.[1]
  const head = id ? shape.ownerDocument.getElementById(id) : null
  if (head?.localName !== 'marker') return undefined
  const { viewBox, markerWidth, markerUnits, refX } = head as unknown as SVGMarkerElement
  const unit = markerUnits.baseVal === 1 ? 1 : lengthIn(strokeWidth)
  const scale = unit * (viewBox.baseVal?.width ? markerWidth.baseVal.value / viewBox.baseVal.width : 1)
  const drawn = pathBounds([...head.children].flatMap(outlineOf))
  const isDrawnLeftwards = isAtStart && head.getAttribute('orient') !== 'auto-start-reverse'
  const at = refX.baseVal.value
  return { length: scale * drawn.w, beyond: scale * (isDrawnLeftwards ? at - drawn.x : rightOf(drawn) - at) }
}
