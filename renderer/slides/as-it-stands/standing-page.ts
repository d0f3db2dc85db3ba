/*
 * Draws a slide from its XML tree as HTML. `drawnPage` puts what lies under the slide first and
 * then the result of `paintAll`, which walks the nodes in document order, so later ones lie over
 * earlier ones. Groups lead back into it with a mapping of their own; frames become a table, a
 * chart or a diagram, and the shapes of a diagram go through `paintAll` again. Any other node is
 * drawn in two steps, its shape and then its words. The mapping from file units to the page and
 * the context of colours and text styles are handed down on the way.
 */
import { footTypes, titleTypes } from '../../../shared/slides/own-layouts'
import { pageLike, type TemplateParts, type TemplateSlide } from '../../../shared/slides/template'
import { deckThemes } from '../../../shared/slides/themes'
import { elementHtml, pageHtml } from '../stage/stage'
import { colorChild } from '../template/drawing/colors'
import { fillChild } from '../template/drawing/paint'
import { frameBox, groupMapping, type Mapping, nodeBox, slideMapping } from '../template/drawing/placement'
import { roomInShape } from '../template/drawing/room-in-shape'
import { nodeElements } from '../template/drawing/shapes'
import { pageColors } from '../template/drawing/text'
import { type PartContext, paletteOfChart } from '../template/drawing/theme'
import { attribute, child, children, descendants, firstOf, rootOf, withoutAlternatives } from '../template/nodes'
import { placeholderOf } from '../template/placeholders'
import { standingChart } from './chart/chart'
import { readChart } from './chart/read-chart'
import { inheritedFrom, showPlace } from './inherited'
import type { Sheet } from './sheet'
import { standingTable } from './table'
import { tableStyle } from './table-style'
import { type Inheritance, standingWords } from './words'

/** A slide to be drawn from its XML. */
export interface StandingSlide extends Sheet {
  slide: Pick<TemplateSlide, 'charts' | 'chartParts' | 'diagrams' | 'rels'>
  template: Pick<TemplateParts, 'size' | 'tableStyles' | 'media'>
}

/** The shapes of a slide on all that lies under them. */
export function drawnPage(tree: Element, page: StandingSlide): string {
  const stage = stageOf(page)
  const painted = paintAll(children(tree), slideMapping(page.context.k), page.context, page)
  return pageHtml([...page.under.map(element => elementHtml(element, stage, 0)), ...painted], stage)
}

const stageOf = ({ template: { size, media } }: StandingSlide) => ({
  theme: deckThemes.clarity,
  page: pageLike(size),
  templateMedia: media,
  partsOnly: false,
})

function paintAll(nodes: Element[], mapping: Mapping, context: PartContext, page: StandingSlide): string[] {
  return nodes.flatMap(withoutAlternatives).flatMap(node => {
    if (node.localName === 'grpSp') {
      // A group without a fill passes on the one of the group around it. The context is copied, so
      // the fill reaches what is inside the group and not the nodes beside it.
      const groupFill = fillChild(child(node, 'grpSpPr')) ?? context.groupFill
      return paintAll(children(node), groupMapping(node, mapping), { ...context, groupFill }, page)
    }
    if (node.localName === 'graphicFrame') return frameHtml(node, mapping, context, page)
    // The words come second, or the shape's fill would cover them.
    return [...shapeHtml(node, mapping, context, page), wordsHtml(node, mapping, context, page)]
  })
}

/**
 * Works on a copy in a parent of its own, because the text body is taken out below and `wordsHtml`
 * still needs it in the original node. Left in, the words could be drawn twice.
 */
function shapeHtml(node: Element, mapping: Mapping, context: PartContext, page: StandingSlide): string[] {
  const holder = node.ownerDocument.createElement('spTree')
  const shape = node.cloneNode(true) as Element
  holder.append(shape)
  showPlace(shape, page.above)
  child(shape, 'txBody')?.remove()
  return nodeElements(shape, mapping, context).map(element => elementHtml(element, stageOf(page), 0))
}

export function wordsHtml(
  node: Element,
  mapping: Mapping,
  context: PartContext,
  { above, template }: StandingSlide,
): string {
  const from = inheritanceOf(node, context, above)
  // The node itself is asked first, then the places it inherits from. A placeholder that has no
  // position of its own so gets the nearest one above it; if none has a box, no words are drawn.
  const box = firstOf(from.shapes, shape => nodeBox(shape, mapping))
  if (!box || !child(node, 'txBody')) return ''
  const room = roomInShape(box, child(node, 'spPr', 'prstGeom'))
  return standingWords(node, room, box.rot, from, context, template.media)
}

/** From where the words of a shape have what they don't say themselves. */
export function inheritanceOf(
  node: Element,
  context: PartContext,
  above: Sheet['above'],
): Inheritance & { shapes: Element[] } {
  const place = placeholderOf(node)
  const shapes = [node, ...(place ? inheritedFrom(place, above) : [])]
  // Picks one of the text styles that `far` reads: "title" leads to `titleStyle`. Footers count as
  // "other", like shapes that are no placeholders, so they don't take the look of body text.
  const kind = titleTypes.includes(place?.type ?? '')
    ? 'title'
    : place && !footTypes.includes(place.type)
      ? 'body'
      : 'other'
  return {
    shapes,
    bodies: shapes.map(shape => child(shape, 'txBody', 'bodyPr')),
    // One entry for each shape, in the order of `shapes`: what the node says stands before what
    // its places say.
    near: level => shapes.map(shape => child(shape, 'txBody', 'lstStyle', level)),
    far: level => [child(context.textStyles, `${kind}Style`, level)],
    color: colorChild(child(node, 'style', 'fontRef'), context.pal)?.c,
  }
}

/** A table, a chart or a diagram. */
function frameHtml(node: Element, mapping: Mapping, context: PartContext, page: StandingSlide): string[] {
  // The kinds are tried in turn, table, chart, diagram, and the first that is found in the frame
  // decides.
  const { slide, template } = page
  const box = frameBox(node, mapping)
  const [table] = descendants(node, 'tbl')
  const id = child(table, 'tblPr', 'tableStyleId')?.textContent?.trim()
  if (table)
    return [standingTable(table, box, tableStyle(rootOf(template.tableStyles ?? ''), id), context, template.media)]
  const [reference] = descendants(node, 'chart')
  if (reference) return chartHtml(partOf(reference, slide), box, context, slide)
  const [diagram] = descendants(node, 'relIds')
  // Drawings are matched by position: the id's place among the data relationships is the index in
  // `diagrams`, so both must keep the same order. With data ids rId3 and rId5, a frame that refers
  // to rId5 gets the second drawing.
  const drawn = diagram && slide.diagrams?.[diagramsOf(slide).indexOf(attribute(diagram, 'r:dm') ?? '')]
  const tree = child(rootOf(drawn ?? ''), 'spTree')
  // The identity mapping leaves the frame's corner in file units. Shapes of a diagram count from
  // that corner, so it is added before the outer mapping scales them: x 100 in a frame at 500 is
  // mapped as 600.
  const { x, y } = frameBox(node, place => place)
  const inFrame: Mapping = place => mapping({ ...place, x: place.x + x, y: place.y + y })
  return paintAll(children(tree), inFrame, context, page)
}

/** Their data, by relationship id. */
const diagramsOf = ({ rels }: StandingSlide['slide']) =>
  Object.keys(rels).filter(id => /\/diagrams\/data/.test(rels[id] ?? ''))

/**
 * Looks for the end of the attribute's name, so the prefix may be any. An id that isn't known
 * gives an empty part.
 */
function partOf(reference: Element, { rels }: StandingSlide['slide']): string {
  const id = [...reference.attributes].find(({ name }) => name.endsWith(':id'))?.value ?? ''
  return rels[id] ?? ''
}

/**
 * `charts` and `chartParts` run in parallel. A part that isn't listed gives the index -1 and so
 * empty XML, and a chart that can't be read leaves the frame out.
 */
function chartHtml(
  part: string,
  box: Parameters<typeof standingChart>[1],
  context: PartContext,
  slide: StandingSlide['slide'],
): string[] {
  const root = rootOf(slide.charts?.[slide.chartParts?.indexOf(part) ?? -1] ?? '')
  const pal = root ? paletteOfChart(root, context.pal) : context.pal
  // The chart's palette holds for its own colours, while the usual colour of its words comes from
  // the slide's context.
  const chart = readChart(root, { ...context, pal }, pageColors(context).text ?? '#000000')
  return chart ? [standingChart(chart, box)] : []
}
