import { el, type Markup, wrap } from '../../../../shared/office/write-xml'
import {
  type EllipseElement,
  fadeUp,
  type LineElement,
  type PathElement,
  type RectElement,
  type SlideElement,
} from '../../../../shared/slides/elements'
import { identity, type ShapeContext } from './context'
import { offsetAndExtent, position, presetGeometry, readyMade, rectangle, writeCustomGeometry } from './geometry'
import { border, noFill, penStroke, shadowEffect, solidFill, writeGradientFill } from './paint'
import { writeChart, writeImage, writePhotograph, writeVideo } from './pictures'
import { writeTable } from './table'
import { writeTextBox } from './text'
import { buildsOf } from './timing'

type Writer<Element> = (element: Element, context: ShapeContext) => string

const writers: { [Element in SlideElement as Element['t']]: Writer<Element> } = {
  text: writeTextBox,
  rect: (rect, context) => writeBox(rect, rect.name || 'Shape', rectangle(rect, rect, context), context),
  ellipse: (ellipse, context) => writeBox(ellipse, 'Oval', presetGeometry('ellipse'), context),
  path: writePath,
  line: writeLine,
  image: writeImage,
  math: writePhotograph,
  chart: writeChart,
  draw: writePhotograph,
  video: writeVideo,
  table: writeTable,
}

/** Empty when its picture is missing. It is then not animated either: PowerPoint refuses an effect on no shape. */
export function writeShape(element: SlideElement, context: ShapeContext): string {
  const xml = (writers[element.t] as Writer<SlideElement>)(element, context)
  if (xml) context.builds.push(...buildsOf(element, context.id))
  return xml
}

function writeBox(box: RectElement | EllipseElement, name: string, geometry: string, context: ShapeContext): string {
  const shadow = box.shadow && shadowEffect(box.shadow, context)
  return drawnShape(name, context, position(box, context), geometry, fillOf(box), border(box, context), shadow)
}

function fillOf(box: RectElement | EllipseElement): string {
  const { grad, fill, alpha } = box
  if (grad) return writeGradientFill(grad, alpha)
  if (!fill) return noFill
  return box.t === 'rect' && box.fade === 'up' ? writeGradientFill(fadeUp(fill), alpha) : solidFill(fill, alpha)
}

function writePath(path: PathElement, context: ShapeContext): string {
  const box = { x: path.x, y: path.y, w: Math.max(0.5, path.w), h: Math.max(0.5, path.h) }
  return drawnShape(
    path.name || (path.arrow || path.arrowStart ? 'Arrow' : 'Curve'),
    context,
    position(path.preset?.box ?? box, context),
    path.preset ? readyMade(path.preset) : writeCustomGeometry(path.segs, box, !!path.fill, context),
    path.grad ? writeGradientFill(path.grad, path.alpha) : path.fill ? solidFill(path.fill, path.alpha) : noFill,
    penStroke(path, context),
    path.shadow && shadowEffect(path.shadow, context),
  )
}

/** Ready for whoever types into the shape. */
const emptyTextBody =
  '<p:txBody><a:bodyPr rtlCol="0" anchor="ctr"/><a:lstStyle/><a:p><a:endParaRPr dirty="0"/></a:p></p:txBody>'

function drawnShape(name: string, context: ShapeContext, ...look: Markup[]): string {
  const header = wrap('p:nvSpPr', el('p:cNvPr', identity(name, context)), '<p:cNvSpPr/><p:nvPr/>')
  return wrap('p:sp', header, wrap('p:spPr', ...look), emptyTextBody)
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
