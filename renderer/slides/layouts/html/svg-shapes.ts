/*
 * Turns an SVG drawing into slide layers by walking its groups, with the opacity multiplied on the
 * way down. Each shape or label is mapped by its own screen matrix, so places are on the page
 * while stroke widths, radii and font sizes need `scaleOf`. Text becomes a label; any other shape
 * becomes an ellipse, a rectangle or a line if one can show it, and a path if not.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import type { Align, Dash } from '../../../../shared/slides/deck'
import type { TextElement } from '../../../../shared/slides/elements'
import { type PathSegment, pathBounds, twoDecimals } from '../../../../shared/slides/paths'
import { lettersOf } from '../../stage/lowered'
import { boxOfRect, rounded } from '../pieces/geometry'
import { type Layer, line } from '../pieces/shapes'
import { invisible, lengthIn, parseCssColor } from '../values/css-paint'
import { headSizeOf, upToTip } from './arrow-tips'
import { faceOf, fontSizeOf, isBold, type Reading, type Style } from './reading'
import { outlineOf, rectOutline } from './svg-outline'

/** What a drawing or a group in it shows. The browser has already applied its rules, transforms and view box. */
export function svgToShapes(group: Element, around: number, reading: Reading): Layer {
  return [...group.querySelectorAll<SVGGraphicsElement>(':scope > :not(defs, marker, title, desc, style)')].map(
    element => {
      const style = getComputedStyle(element)
      // Opacity isn't inherited in computed styles, so it is multiplied here: a shape at 0.5 in a
      // group at 0.5 has 0.25.
      const opacity = around * Number(style.opacity)
      if (style.display === 'none') return []
      // Groups are entered before visibility is tested, since a child of a hidden group can be
      // visible again.
      if (element.localName === 'g') return svgToShapes(element, opacity, reading)
      const matrix = element.getScreenCTM()
      if (!matrix || style.visibility === 'hidden') return []
      return element.localName === 'text'
        ? labelOf(element as SVGTextElement, matrix, opacity, reading)
        : shapeOf(element, style, matrix, opacity)
    },
  )
}

export function isTurned(matrix: DOMMatrix | null): boolean {
  // Moving and scaling leave `b` and `c` at 0. So does a half turn, which therefore doesn't count.
  return !!matrix && Math.max(Math.abs(matrix.b), Math.abs(matrix.c)) > 1e-6
}

function scaleOf({ a, b, c, d }: DOMMatrix): number {
  // The square root of how much areas grow: scales of 2 and 8 give 4. A matrix that flattens
  // everything gives 1 instead of 0.
  return Math.sqrt(Math.abs(a * d - b * c)) || 1
}

function onPage(segments: PathSegment[], { a, b, c, d, e, f }: DOMMatrix): PathSegment[] {
  return segments.map(([letter, ...numbers]) => {
    // Numbers are taken as pairs: an even place is an x and finds its y after it, an odd one is a
    // y and finds its x before it. A segment with single numbers or radii would come out wrong.
    const mapped = numbers.map((own, i) =>
      i % 2 === 0 ? a * own + c * (numbers[i + 1] ?? 0) + e : b * (numbers[i - 1] ?? 0) + d * own + f,
    )
    return [letter, ...mapped.map(twoDecimals)] as PathSegment
  })
}

function labelOf(label: SVGTextElement, matrix: DOMMatrix, opacity: number, reading: Reading): TextElement | undefined {
  const style = getComputedStyle(label)
  const text = label.textContent?.replace(/\s+/g, ' ').trim()
  // A label may be hidden, or only a tooltip.
  if (!text || label.getNumberOfChars() === 0) return undefined
  // All four corners are mapped, so the box of a turned label is the upright one around it.
  const { x, y, w, h } = pathBounds(onPage(rectOutline(boxOfRect(label.getBBox())), matrix))
  const align = lookUp<Align>({ middle: 'c', end: 'r' }, style.textAnchor) ?? 'l'
  const face = faceOf(style, reading)
  const size = fontSizeOf(style) * scaleOf(matrix)
  const letters = lettersOf(face.css)
  // How far below the place that the page names they stand. What is centred on it has its capitals around it.
  const down = lookUp({ auto: 0, middle: letters.height / 2, central: letters.height / 2 }, style.dominantBaseline)
  const { y: named } = label.getStartPositionOfChar(0).matrixTransform(matrix)
  // For a baseline not listed above, the mapped box keeps its top. Otherwise the top is worked out
  // from the named place: with 100 named, size 20, `h` 24, `down` 0.35 and `foot` 0.2, it is 100 +
  // 3 - 12 = 91.
  const top = down === undefined ? y : named + size * (down - letters.foot) - h / 2
  return {
    t: 'text',
    name: 'Label',
    // A little wider, but its words stay where they are.
    ...rounded({ x: x - { l: 0, c: 2, r: 4 }[align], y: top, w: w + 4, h }),
    paras: [{ runs: [{ text, ...(isBold(style) && { bold: true }) }], align }],
    size: twoDecimals(size),
    line: twoDecimals(h),
    color: parseCssColor(style.fill)?.hex ?? reading.theme.text,
    font: 'body',
    face,
    valign: 'top',
    nowrap: true,
    alpha: twoDecimals(opacity),
  }
}

function shapeOf(shape: SVGGraphicsElement, style: Style, matrix: DOMMatrix, opacity: number): Layer {
  // `upToTip` gets the outline in the shape's own units, so it has to run before the mapping.
  const segs = onPage(upToTip(outlineOf(shape), shape, style), matrix)
  const stroke = strokeOf(style, scaleOf(matrix), opacity)
  // A straight line has no inside, whatever colour is named for that.
  const fill = segs.length > 2 ? fillOf(style, opacity) : undefined
  if (segs.length < 2 || (!stroke && !fill)) return []
  const box = rounded(pathBounds(segs))
  const ends = {
    arrow: style.markerEnd !== 'none',
    arrowStart: style.markerStart !== 'none',
    headSize: headSizeOf(shape, style, scaleOf(matrix)),
    // A round end of a broad line reaches visibly over where it should stop.
    isFlat: !!stroke && stroke.strokeW > 4 && style.strokeLinecap === 'butt',
  }
  const isPointed = ends.arrow || ends.arrowStart
  // An ellipse or rectangle layer is given only an upright box and no arrow ends, so turned or
  // pointed shapes go on to the line or path below.
  if (!isPointed && !isTurned(matrix)) {
    if (shape.matches('circle, ellipse')) return { t: 'ellipse', ...box, ...fill, ...stroke }
    const radius = twoDecimals(lengthIn(shape.getAttribute('rx') ?? '') * scaleOf(matrix))
    if (shape.localName === 'rect')
      return { t: 'rect', name: 'Shape', ...box, ...fill, ...stroke, ...(radius > 0 && { radius }) }
  }
  const [from, to] = segs
  if (stroke && !fill && segs.length === 2 && from?.[0] === 'M' && to?.[0] === 'L') {
    const drawn = line([from[1], from[2]], [to[1], to[2]], stroke.stroke, stroke.strokeW)
    return { ...drawn, alpha: stroke.strokeAlpha, dash: stroke.dash, ...ends }
  }
  return { t: 'path', name: isPointed ? 'Arrow' : 'Curve', ...box, segs, ...fill, ...stroke, ...ends }
}

function strokeOf(style: Style, scale: number, opacity: number) {
  const color = parseCssColor(style.stroke)
  const width = lengthIn(style.strokeWidth)
  const alpha = (color?.a ?? 0) * Number(style.strokeOpacity) * opacity
  if (!color || alpha <= invisible || width * scale <= 0.05) return undefined
  // Dashes and width are compared in the same unscaled units. At width 2 the limit is 3.2: a first
  // dash of 3 makes dots, one of 6 makes dashes.
  const dashes = style.strokeDasharray.split(', ').map(length => lengthIn(length))
  const first = dashes.find(length => length > 0)
  const dash: Dash | undefined = first ? (first <= 1.6 * width ? 'dot' : 'dash') : undefined
  return { stroke: color.hex, strokeAlpha: twoDecimals(alpha), strokeW: twoDecimals(width * scale), dash }
}

function fillOf(style: Style, opacity: number) {
  const color = parseCssColor(style.fill)
  // The colour's own alpha, the fill opacity and the inherited opacity multiply: 0.5, 0.5 and 1
  // give 0.25. A colour that can't be parsed counts as 0, so there is no fill.
  const alpha = (color?.a ?? 0) * Number(style.fillOpacity) * opacity
  return color && alpha > invisible ? { fill: color.hex, alpha: twoDecimals(alpha) } : undefined
}
