/*
 * Turns a slide's XML into the HTML of a page, for a template page shown as it is and for one
 * filled with new words. What lies under the slide comes first, then its nodes in document order,
 * groups opened up on the way. Each shape is drawn without its words, which follow as HTML of
 * their own, and charts and tables become labelled boxes.
 */
import type { JobPayload } from '../../../../shared/slides/jobs'
import { pageLike, type TemplateParts } from '../../../../shared/slides/template'
import { deckThemes } from '../../../../shared/slides/themes'
import { css, placedAt, tag } from '../../markup'
import { settleStage } from '../../stage/settle'
import { elementHtml, pageHtml } from '../../stage/stage'
import { fillChild } from '../drawing/paint'
import { mappingAround } from '../drawing/placement'
import { roomInShape } from '../drawing/shape-paths'
import { nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { child, children, descendants } from '../nodes'
import { anyNumber, type Sheet } from '../sheet'
import { inheritanceOf, showPlace } from './inherited'
import { openPage } from './page-tree'
import { standingWords } from './words'

/** What a slide that is drawn from its XML has besides that. */
export interface DrawnSlide extends Sheet {
  /**
   * Gives the stage its page size and media. Filling in a picture swaps it for a copy with more
   * media, so stageOf reads it anew at each call.
   */
  template: TemplateParts
}

/** A page of the template as its people left it. */
export const showOwnPage = (job: JobPayload<'standing'>) => settleStage(ownPage(job)).then(() => {})

export function ownPage({ template, page }: JobPayload<'standing'>): string {
  const open = openPage(template, page)
  if (!open) throw new Error(`no page ${page.name}`)
  // A page shown by itself has no place in a deck, so its number is 1. Filled pages call drawnPage
  // directly, after countPage has had their real number.
  return drawnPage(open.tree, open).replaceAll(anyNumber, '1')
}

/** The shapes of a slide on all that lies under them. */
export function drawnPage(tree: Element, page: DrawnSlide): string {
  const stage = stageOf(page)
  const painted = paintAll(children(tree), page.context, page)
  return pageHtml([...page.under.map(element => elementHtml(element, stage, 0)), ...painted], stage)
}

const stageOf = ({ template: { size, media } }: DrawnSlide) => ({
  theme: deckThemes.clarity,
  page: pageLike(size),
  templateMedia: media,
  partsOnly: false,
})

function paintAll(nodes: Element[], context: PartContext, page: DrawnSlide): string[] {
  return nodes.flatMap(node => {
    if (node.localName === 'grpSp') {
      // A group without a fill of its own hands on that of the group around it, in a copy of the
      // context, so that its neighbours don't get it.
      const groupFill = fillChild(child(node, 'grpSpPr')) ?? context.groupFill
      return paintAll(children(node), { ...context, groupFill }, page)
    }
    if (node.localName === 'graphicFrame') return placeFor(node, page)
    // Words come right after their own shape, so a later shape can still cover them.
    return [...shapeHtml(node, context, page), wordsHtml(node, page)]
  })
}

function shapeHtml(node: Element, context: PartContext, page: DrawnSlide): string[] {
  const holder = node.ownerDocument.createElement('spTree')
  // The changes below are made to a copy, as the tree itself is still measured after drawing when
  // a page is filled.
  const shape = node.cloneNode(true) as Element
  holder.append(shape)
  showPlace(shape, page.above)
  child(shape, 'txBody')?.remove()
  // The mapping is taken from the node in the tree, since the copy has lost the groups around it.
  return nodeElements(shape, mappingAround(node, context.k), context).map(element =>
    elementHtml(element, stageOf(page), 0),
  )
}

export function wordsHtml(node: Element, page: DrawnSlide): string {
  const { box, ...from } = inheritanceOf(node, page)
  // Pictures, lines and empty frames have no txBody and end here.
  if (!box || !child(node, 'txBody')) return ''
  return standingWords(node, roomInShape(box, child(node, 'spPr')), box.rot, from, page.context)
}

/** Where an old chart or table stood, a new one will. */
function placeFor(frame: Element, page: DrawnSlide): string {
  const { box } = inheritanceOf(frame, page)
  // Whatever holds no table is labelled a chart, and a frame whose box can't be found isn't drawn.
  const kind = descendants(frame, 'tbl').length > 0 ? 'Table' : 'Chart'
  const look = { background: '#8888', color: '#fff', display: 'grid', 'place-items': 'center', font: '40px sans-serif' }
  return box ? tag('div', { style: css({ ...placedAt(box), ...look }) }, kind) : ''
}
