/*
 * Turns the computed style of one element into drawable elements, or into a picture where shapes
 * can't show its look. The first check drops a box that is tiny or out of view. The next sends
 * cut, clipped and pointed boxes to a path or a photograph and ends there. Everything else becomes
 * a layered list of ring, filled shape, single edges and picture. Opacity is multiplied into the
 * alpha of each colour, and positions stay in the coordinates of `box`.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import { type Corners, roundedAt } from '../../../../shared/slides/corners'
import type { Dash } from '../../../../shared/slides/deck'
import type { Box, ShapePaint } from '../../../../shared/slides/elements'
import { pathBounds, twoDecimals } from '../../../../shared/slides/paths'
import { bottomOf, grown, liesInside, rightOf, rounded } from '../pieces/geometry'
import { type Layer, line, rect } from '../pieces/shapes'
import {
  type CssColor,
  lengthIn,
  parseBoxShadow,
  parseCssColor,
  parseLinearGradient,
  parseRing,
  roundCorners,
} from '../values/css-paint'
import { cutOutline, isPattern, photographed } from './photographed'
import { backgroundPicture, cornersOf } from './pictures'
import {
  type Inherited,
  meeting,
  paddingBox,
  paintsLetters,
  type Reading,
  type Side,
  type Style,
  sides,
} from './reading'

interface Border {
  side: Side
  width: number
  style: string
  color: CssColor
}

/**
 * A border style without an entry here, such as `double`, is drawn as a solid one.
 */
const dashes: Record<string, Dash> = { dashed: 'dash', dotted: 'dot' }

/** The background, borders and shadow of an element, drawn in `box`. */
export function boxElements(
  element: Element,
  box: Box,
  name: string,
  { opacity, clip }: Inherited,
  reading: Reading,
): Layer {
  const seen = meeting(box, clip)
  if (box.w < 0.5 || box.h < 0.5 || !seen) return []
  const style = getComputedStyle(element)
  const borders = sides.flatMap(side => borderOf(side, style) ?? [])
  const hasPattern = isPattern(style)
  const hasPicture = !hasPattern && style.backgroundImage.includes('url(')
  // A box that sticks out of its clip by more than the tolerance can't stay a plain shape. One
  // with a picture may, because `cornersOf` and `backgroundPicture` are given the clip themselves.
  const isCut = !liesInside(box, clip, 1) && !hasPicture
  const inside = paddingBox(box, style)
  // The borders of a box without an inside meet in a point: so pages draw the heads of arrows.
  const isTriangle = inside.w === 0 && inside.h === 0
  if (style.clipPath !== 'none' || isCut || isTriangle) {
    const painted = borders.length > 0 || parseCssColor(style.backgroundColor) || style.backgroundImage !== 'none'
    // Only a polygon gives segments. A triangle made of borders has no `clip-path`, so it ends up
    // photographed, as does a clip of another kind.
    const segs = isCut || hasPattern || hasPicture ? undefined : cutOutline(style, box)
    if (!painted) return []
    if (!segs) return photographed(box, style, opacity, seen)
    return { t: 'path', name, ...rounded(pathBounds(segs)), segs, ...fillOf(style, box, opacity) }
  }
  // Four like borders become the stroke of the shape itself. Otherwise `outline` stays undefined
  // and each border is drawn as an edge of its own.
  const outline = isUniform(borders) ? borders[0] : undefined
  const shadow = parseBoxShadow(style.boxShadow)
  const paint: ShapePaint = {
    ...(!paintsLetters(style) && fillOf(style, box, opacity)),
    ...(outline && { ...strokeOf(outline, opacity), dash: lookUp(dashes, outline.style) }),
    ...(shadow && { shadow }),
  }
  const corners = besideEdges(cornersOf(style, box, clip), outline ? [] : borders)
  const { circle } = roundCorners(style, box)
  const shape = Object.keys(paint).length > 0 && shapeOf(box, name, paint, corners, circle)
  const ring = parseRing(style.boxShadow)
  // A square corner stays square, since a radius of 0 isn't widened. With radius 8 and a ring of 2
  // it is 10 here, and `shapeOf` then takes off half the stroke, leaving 9.
  const wider = ring && { ...corners, radius: corners.radius && corners.radius + ring.width }
  const around = !!wider && shapeOf(grown(box, ring.width), 'Ring', strokeOf(ring, opacity), wider, circle)
  const edges = !outline && borders.map(border => edgeOf(border, box, opacity))
  const picture = hasPattern ? photographed(inside, style, opacity) : backgroundPicture(box, style, clip, reading)
  // Of a background's layers the first lies on top: a gradient that darkens a photograph.
  const veiled = !hasPattern && style.backgroundImage.startsWith('linear-gradient(')
  // Later entries lie over earlier ones, so single edges cover the shape's fill.
  return veiled ? [around, picture, shape, edges] : [around, shape, edges, picture]
}

function fillOf(style: Style, box: Box, opacity: number): ShapePaint {
  const color = parseCssColor(style.backgroundColor)
  // A pattern gets no gradient here, as its photograph shows it. The colour beneath is still
  // filled.
  const gradient = isPattern(style) ? null : parseLinearGradient(style.backgroundImage, box)
  const stops = gradient?.stops.map(stop => ({ ...stop, alpha: twoDecimals((stop.alpha ?? 1) * opacity) }))
  return {
    ...(color && { fill: color.hex, alpha: twoDecimals(color.a * opacity) }),
    ...(gradient && stops && { grad: { ...gradient, stops } }),
  }
}

function borderOf(side: Side, style: Style): Border | undefined {
  const read = (name: string) => style.getPropertyValue(`border-${side}-${name}`)
  const width = lengthIn(read('width'))
  const color = width > 0.1 && parseCssColor(read('color'))
  return color ? { side, width, style: read('style'), color } : undefined
}

/**
 * `borderOf` leaves out missing sides, so three others after the first mean that all four exist.
 */
function isUniform([top, ...others]: Border[]): boolean {
  const likeTop = ({ width, style, color }: Border) =>
    top && Math.abs(width - top.width) <= 0.3 && style === top.style && color.hex === top.color.hex
  return others.length === 3 && others.every(likeTop)
}

const strokeOf = ({ width, color }: Pick<Border, 'width' | 'color'>, opacity: number) => ({
  stroke: color.hex,
  strokeAlpha: twoDecimals(color.a * opacity),
  strokeW: twoDecimals(width),
})

/** An edge of its own ends square, and so does the box at it. */
function besideEdges({ radius = 0, roundAt = [0, 1, 2, 3] }: Corners, edges: Border[]): Corners {
  // Corner n touches the sides at n and n - 1 in `sides`, where 0 wraps round to 3. A lone edge at
  // index 3 thus squares corners 3 and 0 and leaves 1 and 2 round.
  const left = roundAt.filter(
    corner => !edges.some(({ side }) => [corner, (corner + 3) % 4].includes(sides.indexOf(side))),
  )
  return roundedAt(left, radius)
}

/** A shape's outline lies on its edge, a border inside its box. */
function shapeOf(box: Box, name: string, paint: ShapePaint, corners: Corners, isCircle: boolean): Layer {
  const width = paint.strokeW ?? 0
  const [w, h] = [Math.max(0.5, box.w - width), Math.max(0.5, box.h - width)]
  // A stroke is centred on its path, so the shape shrinks by half of it on each side. A box 100
  // wide at x 0 with a border of 4 becomes 96 wide at x 2, and a radius of 10 becomes 8.
  const inner = rounded({ x: box.x + width / 2, y: box.y + width / 2, w, h })
  if (isCircle) return { t: 'ellipse', ...inner, ...paint }
  const radius = corners.radius && twoDecimals(Math.max(0, corners.radius - width / 2))
  return { t: 'rect', name, ...inner, ...paint, ...corners, radius }
}

function edgeOf({ side, width, style, color }: Border, box: Box, opacity: number): Layer {
  const across = side === 'top' || side === 'bottom'
  const band = rounded({
    x: side === 'right' ? rightOf(box) - width : box.x,
    y: side === 'bottom' ? bottomOf(box) - width : box.y,
    w: across ? box.w : width,
    h: across ? width : box.h,
  })
  const dash = lookUp(dashes, style)
  const alpha = twoDecimals(color.a * opacity)
  if (!dash) return rect(band, color.hex, { name: 'Edge', alpha })
  // A dashed edge is a line through the middle of its band: for a top border of 4 at y 10, it runs
  // at y 12 over the full width.
  const [dx, dy] = across ? [0, width / 2] : [width / 2, 0]
  const dashed = line([band.x + dx, band.y + dy], [rightOf(band) - dx, bottomOf(band) - dy], color.hex, width)
  return { ...dashed, alpha, dash }
}
