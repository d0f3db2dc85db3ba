import { channelsOf } from '../../../shared/slides/colors'
import { type Corners, radiiOf } from '../../../shared/slides/corners'
import {
  type EllipseElement,
  type Gradient,
  gradientOf,
  type HeadSize,
  type LineDash,
  type LineElement,
  type PathElement,
  type Pen,
  type RectElement,
  type Shadow,
  usualPage,
} from '../../../shared/slides/elements'
import { pathData, twoDecimals } from '../../../shared/slides/paths'
import { turned } from '../layouts/values/turned'
import { css, placedAt, px, type Settings, tag } from '../markup'

type Shape = RectElement | EllipseElement

export function shapeHtml(shape: Shape): string {
  const { x, y, w, h, dash, strokeW = 1, shadow } = shape
  const stroke = shape.stroke && rgbaColor(shape.stroke, shape.strokeAlpha)
  // An outline lies half within the edge and half without, as PowerPoint draws it. Drawn in two, it would show a seam.
  const out = stroke && !dash ? strokeW / 2 : 0
  const shadows = [out > 0 && `inset 0 0 0 ${px(strokeW)} ${stroke}`, shadow && cssShadow(shadow)]
  const style = css({
    ...placedAt({ x: x - out, y: y - out, w: w + 2 * out, h: h + 2 * out }),
    ...(out > 0 && { 'box-sizing': 'border-box', padding: out }),
    background: backgroundOf(shape) + (out > 0 ? ' content-box' : ''),
    'border-radius': shape.t === 'ellipse' ? '50%' : cssCorners(shape, out),
    'box-shadow': shadows.filter(Boolean).join(', ') || undefined,
  })
  return tag('div', { style }, stroke && dash ? dashedOutline(shape, stroke) : '')
}

/** `more`: how far outside the shape's own edge. */
export function cssCorners(corners: Corners, more = 0): string {
  const radii = radiiOf(corners).map(radius => px(radius && radius + more))
  return radii.join(' ')
}

function backgroundOf(shape: Shape): string {
  const { fill, alpha = 1 } = shape
  const grad = gradientOf(shape)
  if (grad) return cssGradient(grad, alpha)
  return fill ? rgbaColor(fill, alpha) : 'transparent'
}

/** The dashes of a CSS border are as long as the browser likes; these are as long as PowerPoint's. */
function dashedOutline(shape: Shape, stroke: string): string {
  const { w, h, strokeW = 1 } = shape
  const dashes = shape.dash === 'dot' ? `${strokeW} ${strokeW}` : `${4 * strokeW} ${3 * strokeW}`
  const look = { fill: 'none', stroke, 'stroke-width': strokeW, 'stroke-dasharray': dashes }
  const outline =
    shape.t === 'ellipse'
      ? tag('ellipse', { cx: w / 2, cy: h / 2, rx: w / 2, ry: h / 2, ...look })
      : tag('rect', { width: w, height: h, rx: Math.min(shape.radius ?? 0, w / 2, h / 2), ...look })
  return tag('svg', { width: w, height: h, style: 'display:block;overflow:visible' }, outline)
}

export function lineHtml(line: LineElement): string {
  const { x1, y1, x2, y2, arrow, arrowStart, headSize } = line
  // A thick line that went on to the tip of its head would show beside that.
  const less = (beforeTip * headOf(line.w, headSize)) / Math.max(1, Math.hypot(x2 - x1, y2 - y1))
  const [start, end] = [arrowStart ? less : 0, arrow ? less : 0]
  const [across, down] = [x2 - x1, y2 - y1]
  const drawn = { x1: x1 + start * across, y1: y1 + start * down, x2: x2 - end * across, y2: y2 - end * down }
  return stroked('line', drawn, { ...line, stroke: line.color, strokeAlpha: line.alpha, strokeW: line.w }, beforeTip)
}

/** How long and wide the head of an arrow is as PowerPoint draws it, in widths of its line. */
const headWidths = (size?: HeadSize) => (size ? { small: 2, large: 5 }[size] : 3)
const headOf = (strokeW: number, size?: HeadSize) => headWidths(size) * Math.max(2, strokeW)

/** Where a straight line ends in its head, as a share of that. */
const beforeTip = 0.6

/** What its outline goes around twice is a hole, as in PowerPoint. */
export function pathHtml(path: PathElement): string {
  const { grad, shadow } = path
  const id = grad && `fill-${JSON.stringify(grad).replace(/[^\w-]+/g, '_')}`
  const fill = id ? `url(#${id})` : path.fill ? rgbaColor(path.fill, path.alpha) : 'none'
  const outline = { d: pathData(path.segs), fill, 'fill-rule': 'evenodd', style: shadow && css(dropShadow(shadow)) }
  const drawn = stroked('path', outline, path)
  return grad && id ? svgGradient(id, grad) + drawn : drawn
}

/** For shapes on the same page. */
function svgGradient(id: string, { angle, stops }: Gradient): string {
  const [x, y] = turned([0.5, 0], angle - 90)
  const colors = stops.map(({ pos, color, alpha = 1 }) =>
    tag('stop', { offset: pos, 'stop-color': color, 'stop-opacity': alpha }),
  )
  const place = { id, x1: 0.5 - x, y1: 0.5 - y, x2: 0.5 + x, y2: 0.5 + y }
  const style = css({ position: 'absolute', width: 0, height: 0 })
  return tag('svg', { style }, tag('linearGradient', place, ...colors))
}

/** Dots are round. */
function dashesOf(dash: LineDash, strokeW: number): string {
  const lengths = dash === 'dot' ? [0.01, 2] : dash === 'dash' ? [4, 3] : dash
  return lengths.map(length => length * strokeW).join(' ')
}

/** A line in a drawing that covers the slide, so that its points are the slide's. */
function stroked(name: string, outline: Settings, pen: Pen, tip = 0.6 / headWidths(pen.headSize)): string {
  const { strokeW = 1.5, dash, arrow, arrowStart, headSize } = pen
  const stroke = pen.stroke && rgbaColor(pen.stroke, pen.strokeAlpha)
  const look = [stroke, twoDecimals(strokeW), headSize, tip].join('-').replace(/\W+/g, '-')
  const head = `arrow-${look}` // the same on every slide of a page, whichever comes first
  const line = stroke && {
    stroke,
    'stroke-width': strokeW,
    'stroke-linecap': pen.isFlat && dash !== 'dot' ? 'butt' : 'round',
    'stroke-linejoin': 'round',
    'stroke-dasharray': dash && dashesOf(dash, strokeW),
    'marker-end': arrow && `url(#${head})`,
    'marker-start': arrowStart && `url(#${head})`,
  }
  const style = css({ ...placedAt(usualPage), overflow: 'visible' })
  const marker = stroke && (arrow || arrowStart) ? arrowHead(head, stroke, headOf(strokeW, headSize), tip) : ''
  return tag('svg', { style }, marker, tag(name, { ...outline, ...line }))
}

/** `tip`: how far it reaches beyond the line's end, as a share of its length. */
function arrowHead(id: string, fill: string, length: number, tip: number): string {
  const place = {
    viewBox: '0 0 10 10',
    refX: 10 * (1 - tip),
    refY: 5,
    markerUnits: 'userSpaceOnUse',
    markerWidth: length,
    markerHeight: length,
    orient: 'auto-start-reverse',
  }
  return tag('marker', { id, ...place }, tag('path', { d: 'M 0 0 L 10 5 L 0 10 Z', fill }))
}

/** Of all that is seen of something. Twice as wide as that of a box. */
export function dropShadow(shadow: Shadow): Settings {
  return { filter: `drop-shadow(${cssShadow({ ...shadow, blur: shadow.blur / 2 })})` }
}

function rgbaColor(color: string, opacity = 1): string {
  return opacity < 1 && /^#?[\da-f]{6}$/i.test(color) ? `rgba(${channelsOf(color).join(', ')}, ${opacity})` : color
}

function cssGradient({ angle, stops }: Gradient, opacity: number): string {
  const written = stops.map(
    ({ color, alpha = 1, pos }) => `${rgbaColor(color, alpha * opacity)} ${twoDecimals(pos * 100)}%`,
  )
  return `linear-gradient(${twoDecimals(angle)}deg, ${written.join(', ')})`
}

function cssShadow({ x, y, blur, color, alpha }: Shadow): string {
  return `${px(x)} ${px(y)} ${px(blur)} ${rgbaColor(color, alpha)}`
}
