import { el, wrap } from '../../../../shared/office/write-xml'
import {
  type Box,
  type EllipseElement,
  gradientOf,
  type LineElement,
  type PathElement,
  type RectElement,
  type SlideElement,
} from '../../../../shared/slides/elements'
import { identity, type ShapeContext } from './context'
import { offsetAndExtent, position, presetGeometry, readyMade, rectangle, writeCustomGeometry } from './geometry'
import { border, noFill, penStroke, shadowEffect, solidFill, writeGradientFill } from './paint'
import { writeChart, writeDrawing, writeFormula, writeImage, writeVideo } from './pictures'
import { writeTable } from './table'
import { writeTextBox } from './text'
import { buildsOf } from './timing'

type DrawnShape = RectElement | EllipseElement | PathElement

type Writer<Element> = (element: Element, context: ShapeContext) => string

const writers: { [Element in SlideElement as Element['t']]: Writer<Element> } = {
  text: writeTextBox,
  rect: (rect, context) => drawnShape(rect, rect.name || 'Shape', rectangle(rect, rect, context), context),
  ellipse: (ellipse, context) => drawnShape(ellipse, 'Oval', presetGeometry('ellipse'), context),
  path: writePath,
  line: writeLine,
  image: writeImage,
  math: writeFormula,
  chart: writeChart,
  draw: writeDrawing,
  video: writeVideo,
  table: writeTable,
}

/** Empty when its picture is missing. It is then not animated either: PowerPoint refuses an effect on no shape. */
export function writeShape(element: SlideElement, context: ShapeContext): string {
  const xml = (writers[element.t] as Writer<SlideElement>)(element, context)
  if (xml) context.builds.push(...buildsOf(element, context.id))
  return xml
}

function writePath(path: PathElement, context: ShapeContext): string {
  const box = { x: path.x, y: path.y, w: Math.max(0.5, path.w), h: Math.max(0.5, path.h) }
  const name = path.name || (path.arrow || path.arrowStart ? 'Arrow' : 'Curve')
  const outline = path.preset ? readyMade(path.preset) : writeCustomGeometry(path.segs, box, !!path.fill, context)
  return drawnShape(path, name, outline, context, path.preset?.box ?? box)
}

/** Ready for whoever types into the shape. */
const emptyTextBody =
  '<p:txBody><a:bodyPr rtlCol="0" anchor="ctr"/><a:lstStyle/><a:p><a:endParaRPr dirty="0"/></a:p></p:txBody>'

function drawnShape(
  shape: DrawnShape,
  name: string,
  geometry: string,
  context: ShapeContext,
  box: Box = shape,
): string {
  const header = wrap('p:nvSpPr', el('p:cNvPr', identity(name, context)), '<p:cNvSpPr/><p:nvPr/>')
  const line = shape.t === 'path' ? penStroke(shape, context) : border(shape, context)
  const shadow = shape.shadow && shadowEffect(shape.shadow, context)
  const look = wrap('p:spPr', position(box, context), geometry, fillOf(shape), line, shadow)
  return wrap('p:sp', header, look, emptyTextBody)
}

function fillOf(shape: DrawnShape): string {
  const { fill, alpha } = shape
  const grad = gradientOf(shape)
  if (grad) return writeGradientFill(grad, alpha)
  return fill ? solidFill(fill, alpha) : noFill
}

/** A line runs from the top left of its box to the bottom right, unless the box is flipped. */
function writeLine(line: LineElement, context: ShapeContext): string {
  const { x1, y1, x2, y2 } = line
  const box = { x: Math.min(x1, x2), y: Math.min(y1, y2), w: Math.abs(x2 - x1), h: Math.abs(y2 - y1) }
  return wrap(
    'p:cxnSp',
    wrap('p:nvCxnSpPr', el('p:cNvPr', identity('Line', context)), '<p:cNvCxnSpPr/><p:nvPr/>'),
    wrap(
      'p:spPr',
      el('a:xfrm', { flipH: x2 < x1 && 1, flipV: y2 < y1 && 1 }, offsetAndExtent(box, context, 0)),
      presetGeometry('line'),
      penStroke({ ...line, stroke: line.color, strokeAlpha: line.alpha, strokeW: line.w }, context),
    ),
  )
}
