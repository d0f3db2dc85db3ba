import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import { pageLike, type TemplateParts } from '../../../../shared/slides/template'
import { deckThemes } from '../../../../shared/slides/themes'
import { css, placedAt, tag } from '../../markup'
import { elementHtml, pageHtml } from '../../stage/stage'
import { colorChild } from '../drawing/colors'
import { fillChild } from '../drawing/paint'
import { frameBox, groupMapping, type Mapping, nodeBox, slideMapping } from '../drawing/placement'
import { roomInShape } from '../drawing/shape-paths'
import { nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { child, children, descendants, firstOf, withoutAlternatives } from '../nodes'
import { placeholderOf } from '../placeholders'
import type { Sheet } from '../sheet'
import { inheritedFrom, showPlace } from './inherited'
import { type Inheritance, standingWords } from './words'

/** What a slide that is drawn from its XML has besides that. */
export interface DrawnSlide extends Sheet {
  template: TemplateParts
}

/** The shapes of a slide on all that lies under them. */
export function drawnPage(tree: Element, page: DrawnSlide): string {
  const stage = stageOf(page)
  const painted = paintAll(children(tree), slideMapping(page.context.k), page.context, page)
  return pageHtml([...page.under.map(element => elementHtml(element, stage, 0)), ...painted], stage)
}

const stageOf = ({ template: { size, media } }: DrawnSlide) => ({
  theme: deckThemes.clarity,
  page: pageLike(size),
  templateMedia: media,
  partsOnly: false,
})

function paintAll(nodes: Element[], mapping: Mapping, context: PartContext, page: DrawnSlide): string[] {
  return nodes.flatMap(withoutAlternatives).flatMap(node => {
    if (node.localName === 'grpSp') {
      const groupFill = fillChild(child(node, 'grpSpPr')) ?? context.groupFill
      return paintAll(children(node), groupMapping(node, mapping), { ...context, groupFill }, page)
    }
    if (node.localName === 'graphicFrame') return placeFor(node, mapping)
    return [...shapeHtml(node, mapping, context, page), wordsHtml(node, mapping, context, page)]
  })
}

function shapeHtml(node: Element, mapping: Mapping, context: PartContext, page: DrawnSlide): string[] {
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
  { above, template }: DrawnSlide,
): string {
  const from = inheritanceOf(node, context, above)
  const box = firstOf(from.shapes, shape => nodeBox(shape, mapping))
  if (!box || !child(node, 'txBody')) return ''
  const room = roomInShape(box, child(node, 'spPr'))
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
  const kind = titleTypes.includes(place?.type ?? '')
    ? 'title'
    : place && !footTypes.includes(place.type)
      ? 'body'
      : 'other'
  return {
    shapes,
    bodies: shapes.map(shape => child(shape, 'txBody', 'bodyPr')),
    near: level => shapes.map(shape => child(shape, 'txBody', 'lstStyle', level)),
    far: level => [child(context.textStyles, `${kind}Style`, level)],
    color: colorChild(child(node, 'style', 'fontRef'), context.pal)?.c,
  }
}

/** Where an old chart or table stood, a new one will. */
function placeFor(frame: Element, mapping: Mapping): string {
  const kind = descendants(frame, 'tbl').length > 0 ? 'Table' : 'Chart'
  const look = { background: '#8888', color: '#fff', display: 'grid', 'place-items': 'center', font: '40px sans-serif' }
  return tag('div', { style: css({ ...placedAt(frameBox(frame, mapping)), ...look }) }, kind)
}
