/*
 * Lays out one element of a free slide by looking up the layout for its type. Types that have to
 * stay on the page are first cut to its size and moved onto it, so their layouts already work with
 * the corrected box.
 */
import type { CanvasElement, ElementType } from '../../../../shared/slides/deck'
import { limited } from '../pieces/geometry'
import type { Layer } from '../pieces/shapes'
import { inPoints } from '../pieces/warnings'
import { layoutChart, layoutEquation, layoutImage, layoutMedia, layoutTable } from './canvas-content'
import type { CanvasContext, ElementLayout } from './canvas-context'
import { layoutBox, layoutCurve, layoutEllipse, layoutLine, layoutPath } from './canvas-shapes'
import { layoutPoints, layoutText } from './canvas-words'

/**
 * The mapped type asks for an entry for each element type, so a new type doesn't compile until it
 * has a layout here.
 */
const elementLayouts: { [Type in ElementType]: ElementLayout<Type> } = {
  box: layoutBox,
  ellipse: layoutEllipse,
  line: layoutLine,
  curve: layoutCurve,
  path: layoutPath,
  text: layoutText,
  bullets: layoutPoints,
  equation: layoutEquation,
  table: layoutTable,
  chart: layoutChart,
  image: layoutImage,
  video: layoutMedia,
  drawing: layoutMedia,
}

/** Elements that are kept on the page. A shape may be meant to run off it. */
const placedElementTypes: ElementType[] = ['text', 'bullets', 'image', 'video', 'equation', 'table', 'chart', 'drawing']

export function layoutCanvasElement(element: CanvasElement, context: CanvasContext): Layer {
  // The compiler can't tie the type of the element to the entry found by it; the cast holds
  // because both come from the same key.
  const layout = elementLayouts[element.type] as ElementLayout<ElementType>
  return layout(placedElementTypes.includes(element.type) ? bringIn(element, context) : element, context)
}

function bringIn(element: CanvasElement, { page, subject, warn }: CanvasContext): CanvasElement {
  // The size is cut before the position, which keeps the upper bounds below from becoming
  // negative. On a page 960 wide, an element of 200 at x 900 goes to x 760.
  const w = Math.min(element.w, page.w)
  const h = Math.min(element.h, page.h)
  const box = { x: limited(element.x, 0, page.w - w), y: limited(element.y, 0, page.h - h), w, h }
  // Shifts of up to one point are made without a warning.
  if ((['x', 'y', 'w', 'h'] as const).some(side => Math.abs(box[side] - element[side]) > 1))
    warn(inPoints`${subject} ran off the page — brought in (x ${box.x}, y ${box.y}, ${w} wide)`)
  return { ...element, ...box }
}
