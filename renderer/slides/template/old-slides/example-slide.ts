import type { Box, Size, SlideElement } from '../../../../shared/slides/elements'
import { namesCustomerLogo, showsOldTalk } from '../../../../shared/slides/old-pictures'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { TemplatePart } from '../../../../shared/slides/template'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  boxOf,
  liesInside,
  middleAcross,
  middleDown,
  overlapOf,
  rightOf,
} from '../../layouts/pieces/geometry'
import { readBackground } from '../drawing/background'
import { colorChild } from '../drawing/colors'
import { groupMapping, type Mapping, nodeBox, slideMapping } from '../drawing/placement'
import { nodeElements } from '../drawing/shapes'
import {
  alignOf,
  anchorOf,
  boldOf,
  capsOf,
  colorOf,
  faceOf,
  highlightOf,
  insideInsets,
  linesIn,
  sizeOf,
  textOf,
} from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import {
  attribute,
  child,
  children,
  descendants,
  firstOf,
  flag,
  type Node,
  rootOfSlide,
  withoutAlternatives,
} from '../nodes'
import {
  asWordsRun,
  isOnPage,
  type Places,
  placeholderBox,
  placeholderOf,
  placeholdersOf,
  placesOf,
  smallestBox,
} from '../placeholders'
import { asPutByHand } from './cover-pictures'

/** One of a template's own slides, as it was read. */
export interface ExampleSlide {
  part: string
  layout: TemplateLayout
  /** The slide's own background. */
  bg?: SlideElement
  bgXml?: string
  pieces: SlidePiece[]
  /** The slide's placeholders, filled or not. */
  places: Places
  /** It shows nothing of what its layout and its master draw. */
  hidesLayout: boolean
}

/** A shape, a picture or a group, taken apart into what it says and what it looks like. */
export interface SlidePiece {
  words: SlideWord[]
  /** Without its words. */
  look?: SlideLook
  /** With them, as far as it has any. */
  whole?: SlideLook
}

export interface SlideLook {
  els: SlideElement[]
  xml: string
  box: Box
  /** The share of the page that it covers. */
  share: number
  /** The decoration frames the page, and so suits any content. */
  edge: boolean
  hasPicture: boolean
  /** What stood in it. */
  held: SlideWord[]
}

export interface SlideWord {
  box: FrameBox
  text: string
  size: number
  /** The type of its placeholder; empty when it is none. */
  ph: string
  /** It stands aslant, as a stamp does. */
  isAslant: boolean
  /** The program writes the slide's number there. */
  isField: boolean
  /** With free lines between them. */
  isInParts: boolean
  /** Of a title: the one that its letters name themselves. */
  typeface?: string
  /** The colour that its points give their bullets themselves. */
  bullet?: string
  /** The colour of most of its letters, where its headings have another. */
  ink?: string
  /** The colour that its first words name themselves. */
  lead?: string
  /** What the slide itself fills their placeholder with. */
  fill?: string
}

/** `isOuter`: it is the first or the last one. */
export function readExampleSlide(slide: TemplatePart, layout: TemplateLayout, isOuter = false): ExampleSlide {
  const { part, rels } = slide
  const context = { ...layout.context, rels }
  const root = rootOfSlide(slide)
  const cSld = child(root, 'cSld')
  const bg = child(cSld, 'bg')
  const shapes = children(child(cSld, 'spTree'))
    .flatMap(withoutAlternatives)
    .map(node => (isOuter ? asPutByHand(node, layout) : node))
    .flatMap(node => withNumberApart(node, context))
    .map((node): SlidePiece => {
      const words = wordsIn(node, slideMapping(context.k), context, layout)
      const whole = words.length > 0 ? lookOf(node, context) : undefined
      return { words, look: lookOf(node, context, words), whole }
    })
  const pieces = withWordsOnThem(shapes, context.page)
  const tree = child(cSld, 'spTree')
  const places = placesOf(placeholdersOf(tree), context.page, one => {
    const [own, inherited] = [placeholderBox(one, [], { ...context, textStyles: undefined }), layout.near(one)]
    if (!own || !inherited) return own ?? inherited
    const { turn, size = inherited.size, color = inherited.color } = own
    // LibreOffice writes no styles: what a slide doesn't say here, its layout doesn't say either.
    const { align, anchor, bold } = context.textStyles ? inherited : own
    return { ...inherited, ...boxOf(own), turn, size, color, align, anchor, bold }
  })
  return {
    part,
    layout,
    bg: readBackground(cSld, context),
    bgXml: bg && standingAlone(bg, bg),
    hidesLayout: flag(root, 'showMasterSp') === false,
    pieces: pieces.map((piece, i) => ({
      ...piece,
      words: piece.words.filter(word => !isHidden(word, pieces.slice(i))),
    })),
    places: { ...places, sub: places.sub ?? lineAlong(places.title, tree, context) },
  }
}

/** An empty text beside a slanting title, and parallel to it, waits for a line. */
function lineAlong(title: FrameBox | undefined, tree: Node, context: PartContext): FrameBox | undefined {
  const turn = title?.turn
  if (!turn || turn % 90 === 0) return undefined
  const isAlong = (sp: Element) => Math.abs((nodeBox(sp, slideMapping(context.k))?.rot ?? 0) - turn) < 2
  const isEmpty = (sp: Element) => !!child(sp, 'txBody') && !linesIn(child(sp, 'txBody')).join('').trim()
  const sp = children(tree, 'sp').find(one => !placeholderOf(one) && isAlong(one) && isEmpty(one))
  const box = sp && placeholderBox({ type: 'subTitle', idx: '', sp }, [], { ...context, textStyles: undefined })
  return box && { ...box, turn }
}

/** Many a hand puts the number on a disc into a text box of its own: the two are one. */
function withWordsOnThem(pieces: SlidePiece[], page: Box): SlidePiece[] {
  const joined: SlidePiece[] = []
  for (const piece of pieces) {
    const [[word, ...others], below] = [piece.words, joined.at(-1)]
    const [disc, text] = [below?.look, piece.whole]
    const isOnDisc =
      !!word &&
      !!disc &&
      !word.ph &&
      others.length === 0 &&
      !piece.look &&
      word.text.length <= 8 &&
      isUnder(disc, word, page)
    if (!isOnDisc || !text || !below || below.words.length > 0) joined.push(piece)
    else {
      const whole = { ...disc, els: [...disc.els, ...text.els], xml: disc.xml + text.xml }
      joined.splice(-1, 1, { words: piece.words, look: { ...disc, held: piece.words }, whole })
    }
  }
  return joined
}

function isUnder({ box, share, hasPicture }: SlideLook, { box: words }: SlideWord, page: Box): boolean {
  const [right, down] = [middleAcross(box) - middleAcross(words), middleDown(box) - middleDown(words)]
  const isMiddle = Math.abs(right) < 0.1 * box.w && Math.abs(down) < 0.2 * box.h
  return !hasPicture && share < 0.05 && box.w < 0.3 * page.w && isMiddle && words.h < 1.3 * box.h
}

/** A number that a program wrote, and over which the template's picture lies, nobody has ever seen. */
function isHidden({ ph, box }: SlideWord, over: SlidePiece[]): boolean {
  const covers = ({ look }: SlidePiece) => !!look?.hasPicture && liesInside(box, look.box, 4)
  return atFoot.test(ph) && over.some(covers)
}

export const atFoot = /^(dt|ftr|sldNum)$/

/** The slide's number says something else on each slide than the name in the margin that it is grouped with. */
function withNumberApart(node: Element, { page, k }: PartContext): Element[] {
  const box = node.localName === 'grpSp' && nodeBox(node, slideMapping(k))
  const isInMargin = box && (box.y >= 0.85 * page.h || bottomOf(box) <= 0.15 * page.h)
  const isNumber = (member: Element) => /^\s*\d{1,3}\s*$/.test(descendants(member, 't').map(textOfNode).join(''))
  if (!isInMargin || !children(node).some(isNumber)) return [node]
  return [true, false].map(isWanted => {
    const part = node.cloneNode(true) as Element
    const members = children(part).filter(({ localName }) => !/GrpSpPr$/i.test(localName))
    for (const member of members) if (isNumber(member) !== isWanted) member.remove()
    return part
  })
}

const textOfNode = ({ textContent }: Element) => textContent

function wordsIn(node: Element, mapping: Mapping, context: PartContext, layout: TemplateLayout): SlideWord[] {
  if (node.localName !== 'grpSp') return slideWord(node, mapping, context, layout) ?? []
  const inner = groupMapping(node, mapping)
  return inner ? children(node).flatMap(member => wordsIn(member, inner, context, layout)) : []
}

function slideWord(
  shape: Element,
  mapping: Mapping,
  context: PartContext,
  layout: TemplateLayout,
): [SlideWord] | undefined {
  const body = child(shape, 'txBody')
  const runs = children(body, 'p').flatMap(paragraph => children(paragraph, 'r', 'fld'))
  const looks = runs.filter(run => textOf(run).trim()).map(run => child(run, 'rPr'))
  if (looks.length === 0) return undefined
  const placeholder = placeholderOf(shape)
  const inherited = placeholder && layout.near(placeholder)
  const [own, settings] = [nodeBox(shape, mapping), child(body, 'bodyPr')]
  const isTitle = titleTypes.includes(placeholder?.type ?? '')
  const inside = own && insideInsets(own, [settings], context, smallestBox)
  const turned = isTitle && own?.rot && { turn: own.rot }
  const whole = inside ? { ...(isTitle ? asWordsRun(inside, [settings]) : inside), ...turned } : inherited
  if (!whole || !isOnPage(whole, context.page)) return undefined
  const size = Math.max(...looks.map(look => sizeOf(look, context) ?? 0)) || inherited?.size || 18
  const anchor = anchorOf(settings) ?? inherited?.anchor ?? 'top'
  const place = isTitle && anchor !== 'top' && !whole.turn ? withoutBlankEnd(whole, body, 1.2 * size) : whole
  const face = (script: 'latin' | 'ea') =>
    ofMost(runs, look => faceOf(look, script, context) ?? inherited?.face?.[script] ?? context.theme.minor[script])
  // Among points, a few stressed words don't tell how the others look.
  const longest = runs.toSorted((a, b) => textOf(b).length - textOf(a).length)[0]
  const telling = /^(body|obj)$/.test(placeholder?.type ?? '') ? [child(longest, 'rPr')] : looks
  // A paragraph inherits nothing from a sample, and LibreOffice has only those, but for footers and numbers.
  const inheritsAlign = !!context.textStyles || atFoot.test(placeholder?.type ?? '')
  const box = {
    ...place,
    size,
    color:
      (isTitle ? usualColor(runs, inherited?.color, context) : firstOf(telling, look => colorOf(look, context))) ??
      inherited?.color,
    bold: firstOf(telling, boldOf) ?? inherited?.bold,
    italic: flag(child(longest, 'rPr'), 'i') ?? inherited?.italic,
    caps: firstOf(looks, capsOf) ?? inherited?.caps,
    highlight: (highlightOf(child(longest, 'rPr'), context) ?? inherited?.highlight) || undefined,
    face: { latin: face('latin'), ea: face('ea') },
    align: alignOf(child(body, 'p', 'pPr')) ?? (inheritsAlign ? inherited?.align : undefined) ?? 'l',
    anchor,
  }
  return [
    {
      box,
      // New slides have the house's own lines at their foot.
      text: (placeholder?.type === 'ftr' ? linesIn(body).join('\n') : runs.map(textOf).join('')).trim(),
      size,
      ph: placeholder?.type ?? '',
      isAslant: (own?.rot ?? 0) % 90 !== 0,
      isField: runs.every(run => !textOf(run).trim() || attribute(run, 'type') === 'slidenum'),
      isInParts: /\S\s*\n\s*\n\s*\S/.test(linesIn(body).join('\n')),
      typeface: isTitle ? firstOf(looks, look => faceOf(look, 'latin', context)) : undefined,
      bullet: firstOf(children(body, 'p'), p => colorChild(child(p, 'pPr', 'buClr'), context.pal)?.c),
      ink: usualColor(runs, inherited?.color, context),
      lead: colorOf(looks[0], context),
      fill: placeholder && colorChild(child(shape, 'spPr', 'solidFill'), context.pal)?.c,
    },
  ]
}

/** Many a hand moves a title up with empty lines after it. A new one stands as high without these. */
function withoutBlankEnd<Place extends Box>(place: Place, body: Node, line: number): Place {
  const lines = linesIn(body)
  const blank = lines.length - 1 - lines.findLastIndex(text => text.trim())
  return blank > 0 && place.h > (blank + 1) * line ? { ...place, h: place.h - blank * line } : place
}

/** A title may have one word in another colour. */
const usualColor = (runs: Element[], usual: string | undefined, context: PartContext) =>
  ofMost(runs, look => colorOf(look, context) ?? usual)

/** What most letters have. */
function ofMost(runs: Element[], read: (look: Node) => string | undefined): string | undefined {
  const letters = new Map<string | undefined, number>()
  for (const run of runs) {
    const look = read(child(run, 'rPr'))
    letters.set(look, (letters.get(look) ?? 0) + textOf(run).trim().length)
  }
  return [...letters].toSorted((a, b) => b[1] - a[1])[0]?.[0]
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
