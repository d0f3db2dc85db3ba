import type { Box, Size, SlideElement } from '../../../../shared/slides/elements'
import { namesCustomerLogo, showsOldTalk } from '../../../../shared/slides/old-pictures'
import { areaOf, bottomOf, overlapOf, rightOf } from '../../layouts/pieces/geometry'
import { nodeBox, slideMapping } from '../drawing/placement'
import { nodeElements } from '../drawing/shapes'
import type { PartContext } from '../drawing/theme'
import { attribute, child, children, descendants, firstOf } from '../nodes'
import type { SlideWord } from './slide-word'

export interface SlideLook {
  els: SlideElement[]
  xml: string
  /** `rot`: degrees by which it is turned about its middle. */
  box: Box & { rot?: number }
  /** The share of the page that it covers. */
  share: number
  /** The decoration frames the page, and so suits any content. */
  edge: boolean
  hasPicture: boolean
  /** What stood in it. */
  held: SlideWord[]
}

/** A shape or a group decorates with what is left of it once the words that it `held` are taken out. */
export function lookOf(node: Element, context: PartContext, held?: SlideWord[]): SlideLook | undefined {
  if (node.localName === 'graphicFrame' || descendants(node, 'cNvPr').some(isCustomerLogo)) return undefined
  if (held && descendants(node, 'prstTxWarp').some(isBent)) return undefined
  const copy = node.cloneNode(true) as Element
  if (isOfOldTalk(copy, context)) return undefined
  for (const shape of [...descendants(copy, 'pic'), ...descendants(copy, 'sp')])
    if (isOfOldTalk(shape, context)) shape.remove()
  for (const name of ['graphicFrame', 'contentPart']) for (const inner of descendants(copy, name)) inner.remove()
  // What stands there was not read.
  for (const versions of descendants(copy, 'AlternateContent')) removeWords(versions)
  if (held) removeWords(copy)
  for (const shape of descendants(copy, 'cNvPr')) forget(shape)
  const mapping = slideMapping(context.k)
  const [box, els] = [nodeBox(copy, mapping), nodeElements(copy, mapping, context)]
  if (!box || els.length === 0) return undefined
  const hasPicture = descendants(copy, 'blip').length > 0
  const edge = hasPicture ? isAtEdge(box, context.page) : isEdgeLook(box, context.page)
  return {
    els,
    xml: standingAlone(copy, node),
    box,
    share: visibleShare(box, context.page),
    edge,
    hasPicture,
    held: held ?? [],
  }
}

/** From this share of the page on, a photograph sets a mood. */
export const smallPicture = 0.08

function removeWords(shape: Element): void {
  for (const words of ['r', 'fld', 'br'].flatMap(name => descendants(shape, name))) words.remove()
}

/** An offer shows the logo of the one it was made for on every slide, as it does its own. */
function isCustomerLogo(shape: Element): boolean {
  const said = ['name', 'descr', 'title'].map(name => shape.getAttribute(name)).join(' ')
  return namesCustomerLogo(said)
}

/** A picture, or a shape that is filled with one. */
function isOfOldTalk(shape: Element, { page, k }: PartContext): boolean {
  if (!child(shape, 'blipFill') && !child(shape, 'spPr', 'blipFill')) return false
  const [box, head] = [nodeBox(shape, slideMapping(k)), firstOf(children(shape), one => child(one, 'cNvPr'))]
  const share = box ? visibleShare(box, page) : 0
  const said = ['name', 'descr', 'title'].map(name => head?.getAttribute(name) ?? '').join('\n')
  return share < 0.8 && showsOldTalk(said, share < smallPicture)
}

/** Words drawn as a picture: nothing is left of it without them. */
function isBent(warp: Element): boolean {
  return (attribute(warp, 'prst') ?? 'textNoShape') !== 'textNoShape'
}

/** What somebody wrote about a shape, the file that it came from, and where a click on it led. */
export function forget(shape: Element): void {
  shape.setAttribute('name', 'Template')
  for (const name of ['descr', 'title']) shape.removeAttribute(name)
  for (const inner of children(shape)) inner.remove()
}

/** Prefixes that only the value of an attribute names ("Requires") would lose their namespace outside the slide. */
export function standingAlone(node: Element, inSlide: Element): string {
  for (const choice of descendants(node, 'Choice')) {
    for (const prefix of choice.getAttribute('Requires')?.split(' ') ?? []) {
      const namespace = choice.lookupNamespaceURI(prefix) ?? inSlide.lookupNamespaceURI(prefix)
      if (namespace) choice.setAttributeNS('http://www.w3.org/2000/xmlns/', `xmlns:${prefix}`, namespace)
    }
  }
  return new XMLSerializer().serializeToString(node)
}

/** The box covers nearly all of the page, is a thin band, or lies near an edge. */
function isEdgeLook(box: Box, page: Size): boolean {
  const [w, h] = [box.w / page.w, box.h / page.h]
  const [x, y] = [box.x / page.w + w / 2, box.y / page.h + h / 2]
  const band = (h <= 0.06 && w >= 0.35) || (w <= 0.06 && h >= 0.35)
  return w * h >= 0.8 || band || y <= 0.2 || y >= 0.86 || x <= 0.08 || x >= 0.92
}

/** A picture behind the whole page, along one of its sides or in its margin. One that lies anywhere else shows something. */
function isAtEdge(box: Box, page: Box): boolean {
  const [w, h] = [page.w, page.h]
  const touched = [box.x <= 2, box.y <= 2, rightOf(box) >= w - 2, bottomOf(box) >= h - 2].filter(Boolean).length
  const inMargin = bottomOf(box) <= 0.2 * h || box.y >= 0.84 * h || rightOf(box) <= 0.12 * w || box.x >= 0.88 * w
  return touched >= 3 || inMargin || (touched === 2 && visibleShare(box, page) <= 0.15)
}

/** The share of the page that it covers. */
export function visibleShare(box: Box, page: Box): number {
  return areaOf(overlapOf(box, page)) / areaOf(page)
}
