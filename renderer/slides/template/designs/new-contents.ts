import { el, schemas, wrap } from '../../../../shared/office/write-xml'
import type { Box, ImageElement, RectElement, TextElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { FieldFit } from '../../../../shared/slides/template-designs'
import { areaOf, bottomOf, liesInside, middleDown, middleOf, rightOf } from '../../layouts/pieces/geometry'
import { fillChild } from '../drawing/paint'
import { slideMapping } from '../drawing/placement'
import { child, children, descendants, rootOf, whole } from '../nodes'
import { forget } from '../old-slides/slide-look'
import type { Placeholder } from '../placeholders'
import { showPlace } from './inherited-looks'
import { type Leaf, leavesOf } from './leaves'
import { isLineTo } from './links'
import { withPicture } from './slide-pictures'
import { type fieldsOf, fitField, isSeen } from './words-in-fields'

/** A finished slide that new ones are made of. Its shapes are known by their order. */
interface OldSlide {
  tree: Element
  leaves: Leaf[]
  /** Those with places for contents, in the order of the design's own. */
  orders: number[]
  /** Those that no new slide has. */
  gone: number[]
  fields: ReturnType<typeof fieldsOf>
  /** The places of its layout and of its master. */
  above: Placeholder[][]
  /** That with its number. */
  number?: number
  page: Box
  /** Points of our page an EMU. */
  k: number
}

/** By the order of the design's places. `covered`: something is drawn over it. */
export type Contents = (TextElement | ImageElement | 'covered' | undefined)[]

const isText = (content: Contents[number]) => typeof content === 'object' && content.t === 'text'
export const isImage = (content: Contents[number]) => typeof content === 'object' && content.t === 'image'

/** A copy of what stays, with something done to each shape in which there are to be words. */
export function withContents(
  old: OldSlide,
  contents: Contents,
  change: (shape: Element, text: TextElement) => void,
  shade?: RectElement,
  fits: (FieldFit | undefined)[] = [],
): Element {
  const { tree, orders, gone, fields, above, number, k } = old
  const copy = tree.cloneNode(true) as Element
  for (const known of descendants(copy, 'cNvPr')) forget(known)
  const [title] = contents
  const subject = isText(title) ? title.paras.map(({ runs }) => runsText(runs)).join(' ') : ''
  const idle = new Set([...idleAmong(old, contents), ...gone])
  const all = leavesOf(copy, slideMapping(k))
  for (const [i, fit] of fits.entries()) {
    const [place = -1] = [orders[i]]
    if (fit) fitField(all[place]?.node, all[fields.get(place)?.order ?? -1]?.node, fit, k)
  }
  const lowest = shade && all.find((_, i) => orders.includes(i) && isText(contents[orders.indexOf(i)]))
  const next = lowest && children(copy).find(one => one.contains(lowest.node))
  const band = shade && rootOf(writtenShade(shade, k))
  if (next && band) next.before(band)
  for (const [i, { node }] of all.entries()) {
    const content = contents[orders.indexOf(i)]
    if (i === number) removeNumber(node)
    if (idle.has(i) && isBeneathWords(i, old, contents)) leaveField(node, above)
    else if (idle.has(i)) node.remove()
    else if (content === 'covered') node.remove()
    else if (content?.t === 'image') withPicture(node, content, subject)
    else if (content) change(node, content)
  }
  for (const group of [copy, ...descendants(copy, 'grpSp')])
    for (const other of children(group, 'AlternateContent', 'contentPart')) other.remove()
  return copy
}

/** A place for words with others on it, as a title may have its panel. */
function isBeneathWords(order: number, { leaves, orders, gone }: OldSlide, contents: Contents): boolean {
  const field = leaves[order]
  if (
    !field?.box ||
    !orders.includes(order) ||
    gone.includes(order) ||
    !child(field.node, 'txBody')?.textContent?.trim()
  )
    return false
  const { box } = field
  return orders.some((other, i) => {
    const words = leaves[other]?.box
    return other > order && isText(contents[i]) && !!words && liesInside(words, box, 2)
  })
}

/** What it is filled with belongs to the page's drawing, whatever was said in it. */
function leaveField(node: Element, above: Placeholder[][]): void {
  showPlace(node, above)
  child(node, 'txBody')?.remove()
  if (!isField(node)) node.remove()
}

/** Its fill may be that of its style. */
const isField = (node: Element) =>
  isSeen(node) || (!fillChild(child(node, 'spPr')) && !!whole(child(node, 'style', 'fillRef'), 'idx'))

/** The places that nothing goes into, and the cards that then would be empty, with what is drawn on either. */
function idleAmong({ leaves, orders, page }: OldSlide, contents: Contents): Set<number> {
  const idle = new Set(orders.filter((_, i) => !contents[i]))
  const isIn = (inner: number, outer: Box) => {
    const box = leaves[inner]?.box
    return !!box && liesInside(box, outer, 2)
  }
  const showsPicture = (foot: Box) =>
    leaves.some(({ node }, i) => node.localName === 'pic' && !orders.includes(i) && isIn(i, foot))
  for (const [i, { node, box }] of leaves.entries()) {
    const isCard = !orders.includes(i) || isField(node)
    // What fills much of the page is no card, but belongs to all that is said there, as does a foot with the house's logo.
    if (!box || !isCard || areaOf(box) > 0.4 * areaOf(page) || (isFoot(box, page) && showsPicture(box))) continue
    const held = orders.filter(order => isIn(order, box))
    if (held.length === 0 || held.length === orders.length || held.some(order => !idle.has(order))) continue
    for (const other of leaves.keys()) if (!orders.includes(other) && isIn(other, box)) idle.add(other)
  }
  const empty = orders.flatMap(order => (idle.has(order) ? (leaves[order]?.box ?? []) : []))
  const filled = orders.flatMap(order => (idle.has(order) ? [] : (leaves[order]?.box ?? [])))
  for (const [i, leaf] of leaves.entries()) {
    const isSign = !orders.includes(i) && isRightBefore(leaf, empty, page) && !isRightBefore(leaf, filled, page)
    if (isSign || isLineTo(leaf, empty)) idle.add(i)
  }
  return idle
}

/** From side to side, and down to the edge. */
const isFoot = (box: Box, page: Box) => liesInside({ ...page, y: bottomOf(page), h: 0 }, box, 2)

/** A small drawing where a line begins, or a rule along the side. At the foot of the page it may be the company's logo. */
function isRightBefore({ box }: Leaf, places: Box[], page: Box): boolean {
  if (!box || box.w > 60 || (box.h > 60 && box.w > 2) || middleDown(box) > 0.86 * page.h) return false
  const isAtHeight = ({ y, h }: Box) => middleDown(box) > y && middleDown(box) < y + h
  return places.some(place => isAtHeight(place) && place.x > rightOf(box) - 2 && place.x < rightOf(box) + 24)
}

/** From one disc to the next, as an arrow drawn by hand. */
export const leadsOn = ({ box }: Leaf, discs: Box[]) =>
  !!box &&
  discs.some(({ x, y, w, h }) => Math.abs(box.x - x - w) < 0.3 * w && liesInside(middleOf(box), { ...box, y, h }, 0)) &&
  discs.some(({ x, w }) => Math.abs(rightOf(box) - x) < 0.3 * w)

/** New slides have one of their own. What is drawn for it stays, but an empty place would be numbered once more. */
function removeNumber(node: Element): void {
  child(node, 'txBody')?.remove()
  const [place, settings] = [child(node, 'nvSpPr', 'nvPr', 'ph'), child(node, 'spPr')]
  if (place && children(settings).every(({ localName }) => localName === 'xfrm')) node.remove()
  else place?.remove()
}

/** As a shape of the slide. */
function writtenShade({ x, y, w, h, grad }: RectElement, k: number): string {
  const emu = (points: number) => Math.round(points / k)
  const stops = grad?.stops.map(({ pos, color, alpha = 1 }) => {
    const seen = el('a:alpha', { val: Math.round(100_000 * alpha) })
    return el('a:gs', { pos: Math.round(100_000 * pos) }, el('a:srgbClr', { val: color.slice(1) }, seen))
  })
  const frame = [el('a:off', { x: emu(x), y: emu(y) }), el('a:ext', { cx: emu(w), cy: emu(h) })]
  return el(
    'p:sp',
    { 'xmlns:p': `${schemas}/presentationml/2006/main`, 'xmlns:a': `${schemas}/drawingml/2006/main` },
    '<p:nvSpPr><p:cNvPr id="1" name="Shade"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>',
    wrap(
      'p:spPr',
      wrap('a:xfrm', ...frame),
      '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>',
      wrap('a:gradFill', wrap('a:gsLst', ...(stops ?? [])), '<a:lin ang="5400000" scaled="0"/>'),
      '<a:ln><a:noFill/></a:ln>',
    ),
  )
}
