import { lookUp } from '../../../../shared/basics/look-up'
import type { Size } from '../../../../shared/slides/elements'
import { attribute, child, children, type Node } from '../nodes'
import { callouts } from './callouts'
import { flowChartOutlines } from './flow-chart-outlines'
import { ellipse, type Measures, type Outline, pathText, polygon, rounded } from './outline'
import { rarerArrows } from './rarer-arrows'
import { rarerOutlines } from './rarer-outlines'
import { creasesOf, signsAndScrolls } from './signs-and-scrolls'

/** An outline of which one length `r` can be adjusted. */
function adjustable(usual: number, outline: (size: Size, r: number) => string, handle?: string): Outline {
  return measures => outline(measures, measures.cut(usual, handle))
}

function arrow({ w, h, handle, cut }: Measures, toLeft: boolean): string {
  const shaft = h * handle('adj1', 50000)
  const head = Math.min(w, cut(50000, 'adj2'))
  const [tail, neck, tip] = toLeft ? [w, head, 0] : [0, w - head, w]
  const [top, bottom] = [(h - shaft) / 2, (h + shaft) / 2]
  return polygon(tail, top, neck, top, neck, 0, tip, h / 2, neck, h, neck, bottom, tail, bottom)
}

/** Two of the corners have the first handle, the other two the second. */
function bySecondHandle(outline: (size: Size, first: number, second: number) => string, usual = [16667, 0]): Outline {
  return measures => outline(measures, measures.cut(usual[0] ?? 0, 'adj1'), measures.cut(usual[1] ?? 0, 'adj2'))
}

/** The lengths go clockwise from the top left corner. */
const snipped = ({ w, h }: Size, [a, b, c, d]: [number, number, number, number]) =>
  polygon(a, 0, w - b, 0, w, b, w, h - c, w - c, h, d, h, 0, h - d, 0, a)

const rect: Outline = ({ w, h }) => polygon(0, 0, w, 0, w, h, 0, h)
const roundRect = adjustable(16667, (size, r) => rounded(size, [r, r, r, r]))
const diamond: Outline = ({ w, h }) => polygon(w / 2, 0, w, h / 2, w / 2, h, 0, h / 2)

const outlines: Record<string, Outline> = {
  rect,
  snipRoundRect: bySecondHandle(
    ({ w, h }, r, cut) => pathText('M', 0, r, 'A', r, r, '0 0 1', r, 0, 'H', w - cut, 'L', w, cut, 'V', h, 'H 0 Z'),
    [16667, 16667],
  ),
  roundRect,
  round2SameRect: bySecondHandle((size, top, bottom) => rounded(size, [top, top, bottom, bottom])),
  round2DiagRect: bySecondHandle((size, one, other) => rounded(size, [one, other, one, other])),
  round1Rect: adjustable(16667, (size, r) => rounded(size, [0, r, 0, 0])),
  snip1Rect: adjustable(16667, ({ w, h }, r) => polygon(0, 0, w - r, 0, w, r, w, h, 0, h)),
  snip2SameRect: bySecondHandle((size, top, bottom) => snipped(size, [top, top, bottom, bottom])),
  snip2DiagRect: bySecondHandle((size, one, other) => snipped(size, [one, other, one, other]), [0, 16667]),
  ellipse,
  triangle: ({ w, h, handle }) => polygon(w * handle('adj', 50000), 0, w, h, 0, h),
  rtTriangle: ({ w, h }) => polygon(0, 0, w, h, 0, h),
  diamond,
  flowChartDecision: diamond,
  flowChartDocument: ({ w, h }) =>
    pathText('M 0 0 H', w, 'V', 0.8 * h, 'C', w / 2, 0.8 * h, w / 2, 1.11 * h, 0, 0.93 * h, 'Z'),
  parallelogram: adjustable(25000, ({ w, h }, r) => polygon(r, 0, w, 0, w - r, h, 0, h)),
  trapezoid: adjustable(25000, ({ w, h }, r) => polygon(r, 0, w - r, 0, w, h, 0, h)),
  homePlate: adjustable(50000, ({ w, h }, r) => polygon(0, 0, w - r, 0, w, h / 2, w - r, h, 0, h)),
  chevron: adjustable(50000, ({ w, h }, r) => polygon(0, 0, w - r, 0, w, h / 2, w - r, h, 0, h, r, h / 2)),
  pentagon: ({ w, h }) => polygon(w / 2, 0, w, 0.38 * h, 0.81 * w, h, 0.19 * w, h, 0, 0.38 * h),
  hexagon: adjustable(25000, ({ w, h }, r) => polygon(r, 0, w - r, 0, w, h / 2, w - r, h, r, h, 0, h / 2)),
  octagon: adjustable(29289, ({ w, h }, r) => polygon(r, 0, w - r, 0, w, r, w, h - r, w - r, h, r, h, 0, h - r, 0, r)),
  rightArrow: measures => arrow(measures, false),
  leftArrow: measures => arrow(measures, true),
}

const everyOutline = {
  ...rarerOutlines,
  ...rarerArrows,
  ...flowChartOutlines,
  ...signsAndScrolls,
  ...callouts,
  ...outlines,
}

/** Of the shapes without an outline here, those that are more like a circle than like a box. */
const roundish = /smiley|circular|Tape|funnel|swoosh/i

/** The outline of one of PowerPoint's ready-made shapes, as SVG writes it. Of the rarest, about the room they take. */
export function presetPath(prstGeom: Node, size: Size): string {
  const name = presetName(prstGeom)
  const outline = lookUp(everyOutline, name) ?? (roundish.test(name ?? '') ? ellipse : rect)
  return outline(measuresOf(prstGeom, size))
}

/** Flow charts have a box and a circle under names of their own, and some programs write every round box as one of theirs. */
const plainNames: Record<string, string> = {
  flowChartProcess: 'rect',
  flowChartAlternateProcess: 'roundRect',
  flowChartConnector: 'ellipse',
}

export function presetName(prstGeom: Node): string | undefined {
  const name = attribute(prstGeom, 'prst')
  return lookUp(plainNames, name) ?? name
}

/** The lines that are drawn inside the outline, as the lid of a can. */
export function creasesIn(prstGeom: Node, size: Size): string | undefined {
  return lookUp(creasesOf, attribute(prstGeom, 'prst'))?.(measuresOf(prstGeom, size))
}

export function cornerRadius(prstGeom: Node, size: Size): number {
  return Math.min(measuresOf(prstGeom, size).cut(16667), size.w / 2, size.h / 2)
}

export function measuresOf(prstGeom: Node, { w, h }: Size): Measures {
  const handle = (name: string, usual: number) => {
    const guide = children(child(prstGeom, 'avLst'), 'gd').find(one => attribute(one, 'name') === name)
    return Number(/val\s+(-?\d+)/.exec(attribute(guide, 'fmla') ?? '')?.[1] ?? usual) / 100_000
  }
  return { w, h, handle, cut: (usual, name = 'adj') => Math.min(w, h) * handle(name, usual) }
}
