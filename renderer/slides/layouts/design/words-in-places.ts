import { colorDistance } from '../../../../shared/slides/colors'
import type { ColumnContent, PlaceContent, SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextElement, TextRun } from '../../../../shared/slides/elements'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import { breakBetweenWords } from '../../look/east-asian-lines'
import { wellBroken } from '../../look/line-breaks'
import { breakAtDots, keepAddressesWhole } from '../../look/whole-addresses'
import type { LayoutContext } from '../context'
import { curledParas } from '../own-signs'
import { areaOf, liesInside, middleDown, overlapOf } from '../pieces/geometry'
import { isQuotationMark, isQuoted } from '../pieces/quotation'
import { describeElement } from '../pieces/warnings'
import { contactInLines, isContact } from './contacts'
import { hasPointsOverOthers } from './distances'
import { isDrawnIn } from './drawn-over'
import { arePlainPoints } from './line-levels'
import { withFittingLines } from './line-sizes'
import { insideDisc } from './on-discs'
import { keepDistance, overNext } from './over-next'
import { overSpeaker } from './over-speaker'
import { hasStress } from './place-paragraphs'
import { asOtherTitles, type PlacedWords, placeWords, type Spread } from './placed-words'
import { inShorterLines } from './shorter-lines'
import { startingTogether } from './side-by-side'
import { inSnugFields } from './snug-fields'
import { enlargedQuote, isBody, onFewerLines, spreadWords } from './spread'

/** One slide in a design, with what the model draws on it itself. */
export interface OnDesign extends LayoutContext {
  design: DesignFrame
  slide: SlideOf<'design'>
  drawnOn: SlideElement[]
  isDrawnOn: boolean
}

export interface Filled<Content extends PlaceContent = PlaceContent> {
  look: PlaceLook
  content: Content
}

/** Larger words would outshout the small ones of a chart beside them. */
const readable = 18

export const hasMarksOf = ({ frame }: LayoutContext) => !!frame?.under.some(isQuotationMark)

/** The words that can be typed into places, as they stand there. `fits`: how the boxes around these change. */
export function wordsInPlaces(filled: Filled[], context: OnDesign) {
  const { design } = context
  const inWords = filled.flatMap(({ look, content }) =>
    isTyped(content, look, context) ? [{ look, content: contactInLines(content, look, context) }] : [],
  )
  const typed = withFittingLines(inWords, context)
  const inPlaces = {
    ...context,
    hasStress: typed.some(({ content }) => hasStress(content)),
    hasPoints: typed.some(({ content }) => hasPointsOverOthers(content)),
    hasPlainPoints: typed.some(({ content }) => arePlainPoints(content)),
  }
  const words = typed.map(({ look, content }) =>
    inShorterLines(
      look,
      placeWords({ text: look.sample }, look, context).at(0),
      tried => overNext(content, tried, inPlaces, look) ?? goingOnBelow(content, tried, inPlaces),
      context,
    ),
  )
  const isBesideChart = filled.some(({ content }) => 'chart' in content && content.chart)
  const spreadOf = spreadsOf(typed, words, context, isBesideChart ? readable : undefined)
  tellOfSizes(typed, words, spreadOf, context)
  const typeset = new Map(words.map(own => [own.look, drawn(own, words, spreadOf(own), context)]))
  if (!design.filled) return { words, texts: typeset, fits: undefined }
  for (const [look, text] of typeset) typesetIn(text, look, context)
  return { words, ...inSnugFields(overSpeaker(startingTogether(typeset, context), context), context) }
}

/** How much larger, or further from each other, words are that would look lost in their places. */
function spreadsOf(
  typed: Filled<ColumnContent>[],
  words: PlacedWords[],
  context: OnDesign,
  most?: number,
): (own: PlacedWords) => Spread | undefined {
  const { design, slide, drawnOn, isDrawnOn } = context
  const isSpread = !design.filled || (!isDrawnOn && hasOneList(words, design, context))
  const isFree = ({ look }: PlacedWords, i: number) => !isContact(typed[i]?.content ?? {}) && !isDrawnIn(look, drawnOn)
  const spreads = isSpread ? spreadWords(words.filter(isFree), context, most) : undefined
  const isQuote = !design.filled && ((hasMarksOf(context) && isLargest(design.places)) || isQuoted(slide.title ?? ''))
  return own => {
    const asked = askedFor(own, words)
    const isTitle = own.look.kind === 'title'
    const enlarged = isQuote && isTitle ? enlargedQuote(own, context) : spreads?.get(own.look)
    const spread = enlarged ?? (isTitle ? onFewerLines(own, context) : undefined)
    const wanted = asked && spread && spread.scale >= asked.scale ? spread : (asked ?? spread)
    return asOtherTitles(own, context) ?? wanted
  }
}

/** What would be small in its box goes on below that, where the page has room. */
function goingOnBelow(content: ColumnContent, look: PlaceLook, context: LayoutContext): PlacedWords {
  const inShape = withAir(insideDisc(look, context.frame?.under ?? []), context)
  const { step, isTooSmall } = placeWords(content, inShape, context)
  const words = { ...placeWords(content, look, context), step, isTooSmall }
  const { box, outer, roomBelow } = look
  const [own, now] = [look.levels[0]?.size ?? 0, words.at(words.step).size]
  // A little smaller, a line is better than two.
  if (!roomBelow || now >= (box.h < 2 * own ? 0.85 : 0.9) * own) return words
  const grown = { box: { ...box, h: roomBelow }, outer: { ...outer, h: outer.h + roomBelow - box.h }, isShared: true }
  return { ...placeWords(content, { ...look, ...grown }, context), look }
}

/** Its box without what new words leave free at the sides, unless the old ones filled it, too. */
function withAir(look: PlaceLook, context: LayoutContext): PlaceLook {
  const { box, air = 0, sample } = look
  const inside = { ...look, box: { ...box, x: box.x + air / 2, w: box.w - air } }
  return air > 0 && placeWords({ text: sample }, inside, context).step === 0 ? inside : look
}

const space = '\u00a0'

/** In the runs themselves: between two with a colour behind them, a fine line may show. */
const padding = (runs: TextRun[]) =>
  runs.map((run, i) => ({
    ...run,
    text: `${i === 0 ? space : ''}${run.text}${i === runs.length - 1 ? space : ''}`,
  }))

/** Before the words are written into the slide's shapes: nobody looks them over there. */
function typesetIn(text: TextElement, { kind, highlight, box, outer }: PlaceLook, context: LayoutContext): void {
  const { theme, m } = context
  text.paras = curledParas(text.paras, context)
  // The colour behind a line ends with its last letter, which then looks cut.
  const padded = text.paras.map(para => ({ ...para, runs: padding(para.runs) }))
  const isSeen = !!highlight && colorDistance(highlight, theme.bg) > 12
  if (isSeen && m.text(padded, text.w, text).h < 1.5 * text.line) text.paras = padded
  breakAtDots(text, theme, m)
  keepAddressesWhole(text, theme, m)
  text.paras = wellBroken(text, { theme, m }, kind === 'title')
  breakBetweenWords(text, theme, m)
  if (kind === 'title') keepDistance(text, box.y - outer.y, m)
}

/** And nothing else is drawn where that stands on a finished slide. */
function hasOneList(words: PlacedWords[], { places, behind = [] }: DesignFrame, context: LayoutContext): boolean {
  const [list, ...others] = words.filter(own => own.isList || isBody(own, context))
  if (!list?.isList || list.look.next || others.length > 0) return false
  // Many a hand draws them wider than the page.
  const outer = overlapOf(list.look.outer, context.page)
  const drawn = [...places.map(look => look.outer), ...behind.flatMap(one => ('y' in one ? one : []))]
  // A logo may touch the lower edge of the place, which no points reach.
  const isClear = (one: Box) => areaOf(overlapOf(one, outer)) <= 0.1 * Math.min(areaOf(one), 0.1 * areaOf(outer))
  return drawn.every(one => one === list.look.outer || isClear(one) || liesInside(outer, one, 4))
}

/** A quotation mark belongs to the largest words: over those, a title only names who speaks or what it is about. */
function isLargest([title, ...others]: PlaceLook[]): boolean {
  const sizeOf = (look?: PlaceLook) => look?.levels[0]?.size ?? 0
  return others.every(look => look.kind === 'figure' || sizeOf(look) <= sizeOf(title))
}

/** In free room there is no placeholder to type into, and on a finished slide no one can type into its old table. */
function isTyped(content: PlaceContent, { kind, marks }: PlaceLook, context: OnDesign): content is ColumnContent {
  const isOnSlide = !!context.design.filled
  const takesWords = kind !== 'room' && !marks && !(isOnSlide && ['picture', 'chart', 'table'].includes(kind))
  return !('layout' in content) && takesWords && !!(content.text || content.bullets)
}

export const isLike = (look: PlaceLook) => (other: PlaceLook) =>
  other.kind === look.kind &&
  other.levels[0]?.size === look.levels[0]?.size &&
  Math.abs(drawnWidth(other) - drawnWidth(look)) < 12 &&
  Math.abs(other.box.h - look.box.h) < 12

/** Also where one has less room than the others. */
const areFiguresInRow = (one: PlaceLook, other: PlaceLook) =>
  one.kind === 'figure' &&
  other.kind === 'figure' &&
  one.levels[0]?.size === other.levels[0]?.size &&
  Math.abs(middleDown(one.box) - middleDown(other.box)) < 12

const drawnWidth = ({ box, wider = 0 }: PlaceLook) => box.w - wider

/** Places that are alike have words of one size, also when they are to be larger. */
function askedFor({ look, asked }: PlacedWords, all: PlacedWords[]): Spread | undefined {
  const alike = all.flatMap(one => (one.asked && isLike(look)(one.look) ? one.asked : []))
  return asked && alike.reduce((least, one) => (one.scale < least.scale ? one : least), asked)
}

function tellOfSizes(
  typed: { content: ColumnContent; look: PlaceLook }[],
  words: PlacedWords[],
  spreadOf: (own: PlacedWords) => Spread | undefined,
  { warn }: LayoutContext,
): void {
  const sizes = words.map(own => own.at(own.step, spreadOf(own)).size)
  const short = typed.findIndex(({ content }, i) => (content.size ?? 0) > (sizes[i] ?? 0) + 1)
  const [wanted, size = 0] = [typed[short]?.content.size, sizes[short]]
  if (wanted) warn(`there is no room for letters of ${wanted} pt, so some have ${Math.round(size)} pt — fewer words?`)
}

/** Places that are alike have words of one size. */
function drawn(own: PlacedWords, all: PlacedWords[], spread: Spread | undefined, context: LayoutContext): TextElement {
  const isAlike = (look: PlaceLook) => isLike(own.look)(look) || areFiguresInRow(own.look, look)
  const step = Math.max(...all.filter(({ look }) => isAlike(look)).map(({ step }) => step))
  const text = own.at(step, spread)
  if (own.isTooSmall)
    context.warn(`"${describeElement(text)}" is too much for its place in the design — say it in fewer words`)
  return text
}
