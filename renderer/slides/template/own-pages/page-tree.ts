import type { TemplateCopy } from '../../../../shared/slides/elements'
import { footTypes, pageNumberField } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { TemplatePage } from '../../../../shared/slides/template-pages'
import { saidBy } from '../drawing/text'
import {
  attribute,
  child,
  children,
  descendants,
  flag,
  make,
  type Node,
  placeholderMark,
  placeholderOf,
  rootOfSlide,
  withoutAlternatives,
} from '../nodes'
import { isNumbered, openSheet } from '../sheet'
import { isAtFoot, wordBox } from '../word-box'
import type { DrawnSlide } from './draw-page'

/** A page of the template, opened to be read or filled. */
export interface OpenPage extends DrawnSlide {
  /** The path of the slide or layout that it is. */
  part: string
  /** The page's own shapes, which may be changed. */
  tree: Element
  /** Nobody has written on it: its places are there to be filled. */
  isEmpty: boolean
  /** None of a layout's page. */
  slide: Node
  /** The slide's own, as XML. */
  background: Node
}

type Source = Pick<TemplatePage, 'part' | 'layout'>

export function openPage(template: TemplateParts, { part, layout }: Source): OpenPage | undefined {
  const own = template.slides.find(one => one.part === part)
  const root = own && rootOfSlide(own)
  const sheet = openSheet(template, { layout, rels: own?.rels ?? {}, root })
  const tree = own ? child(root, 'cSld', 'spTree') : sheet && emptyPlaces(sheet.above[0] ?? [])
  if (!sheet || !tree) return undefined
  const copy = tree.cloneNode(true) as Element
  settleAlternatives(copy)
  // Sound and film are of the old talk.
  for (const one of descendants(copy, 'pic'))
    if (attribute(child(one, 'nvPicPr', 'cNvPr', 'hlinkClick'), 'action') === 'ppaction://media') one.remove()
  const isEmpty = !own || !/\p{L}/u.test(tree.textContent ?? '')
  const page = { ...sheet, template, part, tree: copy, isEmpty, slide: root, background: child(root, 'cSld', 'bg') }
  if (own?.number) countTypedNumber(page, `${own.number}`)
  return page
}

/** Some companies type the number of each page at its foot. From now on it is counted, and right on any page of a deck. */
function countTypedNumber(page: OpenPage, number: string): void {
  for (const shape of shapesIn(page.tree)) {
    const box = !isNumbered(shape) && saidBy(shape).trim() === number ? wordBox(shape, page) : undefined
    const isNumber = placeholderOf(shape)?.type === 'sldNum'
    if (!box || !(isNumber || isAtFoot(box, page.context.page))) continue
    const [first, ...others] = descendants(shape, 'r')
    const words = make(shape, 'a:t')
    words.textContent = number
    const settings = child(first, 'rPr') ?? []
    first?.replaceWith(make(shape, 'a:fld', { id: pageNumberField, type: 'slidenum' }, ...[settings].flat(), words))
    for (const other of others) other.remove()
  }
}

/** For the file: some of a page's shapes, and what the slide says of the whole page. */
export function copyOf({ part, slide, background, colors }: OpenPage, id: string, shapes: Element[]): TemplateCopy {
  const write = (node: Node) => node && new XMLSerializer().serializeToString(node)
  return {
    id,
    slide: part,
    xml: shapes.map(write).join(''),
    bg: write(background),
    colors,
    ...(flag(slide, 'showMasterSp') === false && { hidesLayout: true }),
  }
}

/** The file has what is drawn of them, and nothing else. */
function settleAlternatives(tree: Element): void {
  for (const node of children(tree)) {
    if (node.localName === 'AlternateContent') node.replaceWith(...withoutAlternatives(node))
    else if (node.localName === 'grpSp') settleAlternatives(node)
  }
}

/** New shapes in a layout's places, which have all else from there. */
function emptyPlaces(places: DrawnSlide['above'][number]): Element | undefined {
  const owner = places[0]?.sp
  if (!owner) return undefined
  const shapes = places.map(({ sp, type, idx }, i) => {
    const said = ['type', 'idx', 'sz', 'orient'].map(name => [name, attribute(placeholderMark(sp), name)])
    const mark = make(owner, 'p:ph', Object.fromEntries(said))
    const name = attribute(child(sp, 'nvSpPr', 'cNvPr'), 'name') ?? ''
    const fixed = make(owner, 'p:cNvSpPr', {}, make(owner, 'a:spLocks', { noGrp: '1' }))
    const about = make(owner, 'p:nvSpPr', {}, make(owner, 'p:cNvPr', { id: `${i + 2}`, name }), fixed)
    about.append(make(owner, 'p:nvPr', {}, mark))
    const lines = children(child(sp, 'txBody'), 'p').map(plainLine)
    const body = make(owner, 'p:txBody', {}, make(owner, 'a:bodyPr'), make(owner, 'a:lstStyle'), ...lines)
    const [settings, words] = children(sp, 'spPr', 'txBody').map(one => one.cloneNode(true) as Element)
    // Some programs give what stands at the foot nothing of its layout, and LibreOffice has several places of one name.
    const isFoot = footTypes.includes(type)
    const isOneOf = places.some(one => one.sp !== sp && one.type === type && one.idx === idx)
    const own = [isFoot || isOneOf ? settings : make(owner, 'p:spPr'), isFoot ? words : body]
    return make(owner, 'p:sp', {}, about, ...own.flatMap(one => one ?? []))
  })
  return make(owner, 'p:spTree', {}, ...shapes)
}

/** A paragraph with only its words and its level. */
function plainLine(paragraph: Element): Element {
  const words = make(paragraph, 'a:t')
  words.textContent = paragraph.textContent
  const settings = make(paragraph, 'a:pPr', { lvl: attribute(child(paragraph, 'pPr'), 'lvl') })
  return make(paragraph, 'a:p', {}, settings, make(paragraph, 'a:r', {}, words))
}

/** Lines join or point to what stands on it, or its words are elsewhere in the file: all of it belongs to the old talk. */
export const isDiagram = ({ tree }: OpenPage) =>
  ['stCxn', 'endCxn', 'relIds'].some(name => descendants(tree, name).length > 0) ||
  ['headEnd', 'tailEnd'].some(name =>
    descendants(tree, name).some(end => (attribute(end, 'type') ?? 'none') !== 'none'),
  )

/** What is drawn on a page, also within groups, in that order. */
export function shapesIn(tree: Element): Element[] {
  return children(tree, 'sp', 'pic', 'graphicFrame', 'cxnSp', 'grpSp').flatMap(node =>
    node.localName === 'grpSp' ? shapesIn(node) : node,
  )
}
