// The boxes, arrows and bubbles that a template's people draw around words, as themselves and in diagrams.
import { chroma, hueDistance, mixColor } from '../../../../shared/slides/colors'
import type { Align, Dash } from '../../../../shared/slides/deck'
import type { Box, Gradient, Shadow } from '../../../../shared/slides/elements'
import type { Plate } from '../../../../shared/slides/house/box-looks'
import type { PathSegment } from '../../../../shared/slides/paths'
import type { TemplateParts } from '../../../../shared/slides/template'
import { boxOf, liesInside, middleOf } from '../../layouts/pieces/geometry'
import { parsePathData } from '../../layouts/values/path-data'
import { customPath } from '../drawing/custom-path'
import type { TemplateFill } from '../drawing/fills'
import { kindOfDash, opacityOf, readLine, shadowOf, shapeFill } from '../drawing/paint'
import { groupMapping, type Mapping, nodeBox, type Placement, slideMapping } from '../drawing/placement'
import { cornerRadius, measuresOf, presetName, presetPath } from '../drawing/preset-path'
import { boldOf, faceOf, pageColors, sizeOf, textOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { shapeTextElement } from '../drawing/words-in-shape'
import type { TemplateLayout } from '../layouts'
import {
  attribute,
  child,
  children,
  descendants,
  placeholderMark,
  rootOf,
  rootOfSlide,
  withoutAlternatives,
} from '../nodes'
import { arrowField } from './freeform-arrows'

export interface DrawnShape extends Box {
  /** One of PowerPoint's ready-made shapes. */
  shape: string
  /** Of a gradient, the colour in its middle. */
  fill?: string
  grad?: Gradient
  shadow?: Shadow
  stroke?: string
  strokeW?: number
  dash?: Dash
  /** None: its corners are square. */
  radius?: number
  /** Of one that was drawn freely, or has corners of its own. */
  outline?(): PathSegment[] | undefined
  /** How long the slanted part of an arrow is. */
  tip: number
  words?: ShapeWords
  /** It points from one thing to another. */
  isArrow: boolean
}

interface ShapeWords extends LineWords {
  align: Align
  isAtTop: boolean
  isItalic: boolean
  /** The first line alone is bold, as a name is over an office. */
  isFirstBold?: boolean
  /** Each as its first letters are. */
  lines: LineWords[]
}

export interface LineWords {
  font: 'head' | 'body'
  text: string
  color: string
  size: number
  bold: boolean
}

/** The colours of outlines by the fills of what stands over them, where they have one hue. */
export function outlinesBelow(pairs: { over: DrawnShape; box: DrawnShape | undefined }[]) {
  const isToned = (one: string, other: string) => chroma(other) > 40 && hueDistance(one, other) < 0.06
  const outlines = pairs.flatMap(({ over: { fill }, box }): [string, string][] =>
    fill && box?.stroke && isToned(fill, box.stroke) ? [[fill, box.stroke]] : [],
  )
  return pairs.length > 1 && outlines.length === pairs.length ? { outlines: Object.fromEntries(outlines) } : undefined
}

/** What each of the template's slides draws, and each diagram on them. */
export const drawnShapes = (
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): DrawnShape[][] => slides.flatMap(slide => shapesOn(slide, layoutOf(slide.layout)))

type Slide = TemplateParts['slides'][number]

const known = new WeakMap<Slide, { layout: TemplateLayout; shapes: DrawnShape[][] }>()

/** The same of one of them. Many look for something there, and it takes long to read. */
function shapesOn(slide: Slide, layout: TemplateLayout): DrawnShape[][] {
  const read = known.get(slide)
  if (read?.layout === layout) return read.shapes
  const { context } = layout
  const trees = [child(rootOfSlide(slide), 'cSld', 'spTree')]
  for (const diagram of slide.diagrams ?? []) trees.push(child(rootOf(diagram), 'spTree'))
  const shapes = trees.map(tree => shapesIn(tree, slideMapping(context.k), context))
  known.set(slide, { layout, shapes })
  return shapes
}

/** What a layout draws, with its master. */
export const shapesOnLayout = ({ sheets }: Pick<TemplateLayout, 'sheets'>): DrawnShape[] =>
  sheets.flatMap(({ tree, context }) => shapesIn(tree, slideMapping(context.k), context))

function shapesIn(tree: Element | undefined, mapping: Mapping, context: PartContext): DrawnShape[] {
  return children(tree)
    .flatMap(withoutAlternatives)
    .flatMap(node => {
      if (node.localName === 'grpSp') return shapesIn(node, groupMapping(node, mapping), context)
      const box = nodeBox(node, mapping)
      return box && /^(sp|cxnSp)$/.test(node.localName) && !placeholderMark(node) ? readShape(node, box, context) : []
    })
}

/** Boxes of which only some corners are round or cut off. */
const hasOwnCorners = /^(round[12]|snip).*Rect$/

function readShape(node: Element, box: Placement, context: PartContext): DrawnShape {
  const [spPr, style] = [child(node, 'spPr'), child(node, 'style')]
  const preset = child(spPr, 'prstGeom')
  const freeform = child(spPr, 'custGeom')
  const drawn = freeform && customPath(freeform, box, context.k)
  const arrow = freeform && arrowField(drawn, box)
  const shape = presetName(preset) ?? arrow?.shape ?? ''
  const path = hasOwnCorners.test(shape) ? presetPath(preset, box) : drawn
  const [fill, line] = [shapeFill(spPr, style, context), readLine(spPr, style, context)]
  const grad = gradientOf(fill)
  const color = fill?.kind === 'solid' && !opacityOf(fill.col) ? fill.col.c : middleTone(grad)
  const ends = descendants(node, 'tailEnd').concat(descendants(node, 'headEnd'))
  const isPointed = ends.some(end => (attribute(end, 'type') ?? 'none') !== 'none')
  return {
    ...boxOf(box),
    shape,
    fill: color,
    grad,
    shadow: shadowOf(spPr, context),
    stroke: line?.col.c,
    strokeW: line?.w,
    dash: line && kindOfDash(line),
    radius: shape === 'roundRect' ? cornerRadius(preset, box) : undefined,
    ...(path && { outline: () => parsePathData(path) ?? undefined }),
    tip: preset ? measuresOf(preset, box).cut(shape === 'parallelogram' ? 25000 : 50000) : (arrow?.tip ?? 0),
    words: wordsIn(node, box, context),
    isArrow: isPointed || /arrow$/i.test(shape),
  }
}

/** What stands on it in a text box of its own, which may go over several such shapes. */
export function wordsOver(shape: DrawnShape, shapes: DrawnShape[]): ShapeWords | undefined {
  return shapes.find(one => !one.fill && !one.stroke && one.words && liesInside(shape, one, 0.5 * shape.h))?.words
}

/** What stands in the middle of it in a text box of its own. */
export function wordsWithin(shape: DrawnShape, shapes: DrawnShape[]): ShapeWords | undefined {
  const isIn = (one: DrawnShape) => liesInside(middleOf(one), shape, -0.2 * Math.min(shape.w, shape.h))
  return shapes.find(one => !one.fill && !one.stroke && one.words && one.w < 1.2 * shape.w && isIn(one))?.words
}

/** Only one that covers what lies under it. */
function gradientOf(fill: TemplateFill | undefined): Gradient | undefined {
  if (fill?.kind !== 'grad' || fill.radial || fill.stops.some(({ col }) => opacityOf(col))) return undefined
  return { angle: (fill.angle + 90) % 360, stops: fill.stops.map(({ pos, col }) => ({ pos, color: col.c })) }
}

function middleTone({ stops }: Pick<Gradient, 'stops'> = { stops: [] }): string | undefined {
  const [first, last] = [stops[0], stops.at(-1)]
  return first && last && mixColor(first.color, last.color, 0.5)
}

function wordsIn(node: Element, box: Placement, context: PartContext): ShapeWords | undefined {
  const text = shapeTextElement(node, box, context)
  if (text?.t !== 'text') return undefined
  const { paras, color, size, bold = false, face } = text
  const said = paras.flatMap(({ runs }) => runs.map(run => run.text)).join(' ')
  const fontOf = (latin: string | undefined): LineWords['font'] =>
    latin && latin === context.theme.major.latin ? 'head' : 'body'
  const usual = { color, size, bold, font: fontOf(face?.latin) }
  const start = descendants(node, 'r').find(run => textOf(run).trim())
  // The words after a large figure don't share the typeface that only that was given.
  const inherited = faceOf(child(start, 'rPr'), 'latin', context) ? 'body' : usual.font
  const lines = children(child(node, 'txBody'), 'p').flatMap(paragraph => {
    const runs = children(paragraph, 'r').filter(run => textOf(run).trim())
    const look = child(runs[0], 'rPr')
    const latin = faceOf(look, 'latin', context)
    // What its first line alone is given, the others don't have.
    const shownAs = (run: Element | undefined) =>
      paras.flatMap(para => para.runs).find(one => !!run && one.text === textOf(run))
    const shown = shownAs(runs[0])
    // A few bold words may lead a sentence that isn't.
    const [longest] = runs.toSorted((one, other) => textOf(other).length - textOf(one).length)
    // So does a name with a colon, in a colour of its own.
    const telling = runs[0] && /[:：]\s*$/.test(textOf(runs[0])) ? shownAs(longest) : shown
    const ink = telling?.color ?? pageColors(context).text
    const own = { color: ink, size: sizeOf(look, context), bold: shown && !!shownAs(longest)?.bold }
    const written = Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined))
    const line = {
      ...usual,
      ...written,
      font: latin ? fontOf(latin) : inherited,
      text: runs.map(textOf).join('').trim(),
    }
    return runs.length > 0 ? line : []
  })
  const [first, ...others] = children(child(node, 'txBody'), 'p').flatMap(paragraph => {
    const run = children(paragraph, 'r').find(one => textOf(one).trim())
    return run ? [boldOf(child(run, 'rPr')) ?? false] : []
  })
  const isFirstBold = first && others.length > 0 && !others.some(Boolean)
  const isItalic = paras.every(({ runs }) => runs.every(run => run.italic || !run.text.trim()))
  return said.trim()
    ? {
        ...usual,
        text: said.trim(),
        align: paras[0]?.align ?? 'l',
        isAtTop: text.valign === 'top',
        isItalic,
        isFirstBold,
        lines,
      }
    : undefined
}

/** How it can be drawn at another size. None for one that has to keep its own, as a speech bubble. */
export function plateOf({ shape, outline, w, h, radius, stroke, strokeW }: DrawnShape): Plate | undefined {
  const segments = outline?.()
  if (segments && segments.length > 3) return { w, h, outline: segments }
  return /^(rect|roundRect)$/.test(shape) ? { w, h, radius, stroke, strokeW } : undefined
}
