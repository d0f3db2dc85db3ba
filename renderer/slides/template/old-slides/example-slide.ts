import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { footTypes } from '../../../../shared/slides/own-layouts'
import type { TemplatePart } from '../../../../shared/slides/template'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { bottomOf, boxOf, liesInside, middleAcross, middleDown } from '../../layouts/pieces/geometry'
import { readBackground } from '../drawing/background'
import { nodeBox, slideMapping } from '../drawing/placement'
import { anchorOf, linesIn } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import { child, children, descendants, flag, type Node, rootOfSlide, withoutAlternatives } from '../nodes'
import { type Places, placeholderBox, placeholderOf, placeholdersOf, placesOf } from '../placeholders'
import { asPutByHand } from './cover-pictures'
import { lookOf, type SlideLook, standingAlone } from './slide-look'
import { type SlideWord, wordsIn } from './slide-word'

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
  hasTableOrChart: boolean
}

/** A shape, a picture or a group, taken apart into what it says and what it looks like. */
export interface SlidePiece {
  words: SlideWord[]
  /** Without its words. */
  look?: SlideLook
  /** With them, as far as it has any. */
  whole?: SlideLook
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
  const places = placesOf(placeholdersOf(tree), context.page, layout.type, one => {
    const [own, inherited] = [placeholderBox(one, [], { ...context, textStyles: undefined }), layout.near(one)]
    if (!own || !inherited) return own ?? inherited
    const { turn, size = inherited.size, color = inherited.color } = own
    // LibreOffice writes no styles: what a slide doesn't say here, its layout doesn't say either.
    const { align, anchor: usual, bold } = context.textStyles ? inherited : own
    const anchor = anchorOf(child(one.sp, 'txBody', 'bodyPr')) ?? usual
    return { ...inherited, ...boxOf(own), turn, size, color, align, anchor, bold }
  })
  return {
    part,
    layout,
    bg: readBackground(cSld, context),
    bgXml: bg && standingAlone(bg, bg),
    hidesLayout: flag(root, 'showMasterSp') === false,
    hasTableOrChart: !!tree && ['tbl', 'chart'].some(name => descendants(tree, name).length > 0),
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
  return footTypes.includes(ph) && over.some(covers)
}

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
