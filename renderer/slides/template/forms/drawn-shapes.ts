// The boxes, arrows and bubbles that a template's people draw around words, as themselves and in diagrams.
import type { Align } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import { boxOf } from '../../layouts/pieces/geometry'
import { opacityOf, readLine, shapeFill } from '../drawing/paint'
import { groupMapping, type Mapping, nodeBox, type Placement, slideMapping } from '../drawing/placement'
import { cornerRadius, measuresOf } from '../drawing/preset-path'
import { shapeTextElement } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import { attribute, child, children, descendants, placeholderMark, rootOf, withoutAlternatives } from '../nodes'

export interface DrawnShape extends Box {
  /** One of PowerPoint's ready-made shapes. */
  shape: string
  fill?: string
  stroke?: string
  strokeW?: number
  /** None: its corners are square. */
  radius?: number
  /** How long the slanted part of an arrow is. */
  tip: number
  words?: ShapeWords
  /** It points from one thing to another. */
  isArrow: boolean
}

interface ShapeWords {
  text: string
  color: string
  size: number
  bold: boolean
  align: Align
}

/** What each of the template's slides draws, and each diagram on them. */
export function drawnShapes(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): DrawnShape[][] {
  return slides.flatMap(({ xml, layout, diagrams = [] }) => {
    const { context } = layoutOf(layout)
    const mapping = slideMapping(context.k)
    return [
      shapesIn(child(rootOf(xml), 'cSld', 'spTree'), mapping, context),
      ...diagrams.map(diagram => shapesIn(child(rootOf(diagram), 'spTree'), mapping, context)),
    ]
  })
}

function shapesIn(tree: Element | undefined, mapping: Mapping, context: PartContext): DrawnShape[] {
  return children(tree)
    .flatMap(withoutAlternatives)
    .flatMap(node => {
      const inner = node.localName === 'grpSp' ? groupMapping(node, mapping) : undefined
      if (inner) return shapesIn(node, inner, context)
      const box = nodeBox(node, mapping)
      return box && /^(sp|cxnSp)$/.test(node.localName) && !placeholderMark(node) ? readShape(node, box, context) : []
    })
}

function readShape(node: Element, box: Placement, context: PartContext): DrawnShape {
  const [spPr, style] = [child(node, 'spPr'), child(node, 'style')]
  const preset = child(spPr, 'prstGeom')
  const shape = attribute(preset, 'prst') ?? ''
  const [fill, line] = [shapeFill(spPr, style, context), readLine(spPr, style, context)]
  const color = fill?.kind === 'grad' ? fill.stops[0]?.col : fill?.kind === 'solid' ? fill.col : undefined
  const ends = descendants(node, 'tailEnd').concat(descendants(node, 'headEnd'))
  const isPointed = ends.some(end => (attribute(end, 'type') ?? 'none') !== 'none')
  return {
    ...boxOf(box),
    shape,
    fill: color && !opacityOf(color) ? color.c : undefined,
    stroke: line?.col.c,
    strokeW: line?.w,
    radius: shape === 'roundRect' ? cornerRadius(preset, box) : undefined,
    tip: preset ? measuresOf(preset, box).cut(shape === 'parallelogram' ? 25000 : 50000) : 0,
    words: wordsIn(node, box, context),
    isArrow: isPointed || /arrow$/i.test(shape),
  }
}

function wordsIn(node: Element, box: Placement, context: PartContext): ShapeWords | undefined {
  const text = shapeTextElement(node, box, context)
  if (text?.t !== 'text') return undefined
  const { paras, color, size, bold = false } = text
  const said = paras.flatMap(({ runs }) => runs.map(run => run.text)).join(' ')
  return said.trim() ? { text: said.trim(), color, size, bold, align: paras[0]?.align ?? 'l' } : undefined
}
