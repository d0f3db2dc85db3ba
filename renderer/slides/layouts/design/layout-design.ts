import { colorDistance, luminance } from '../../../../shared/slides/colors'
import {
  asSlide,
  type ColumnContent,
  type PlaceContent,
  type PlacedLayout,
  type SlideLayout,
  type SlideOf,
  type SlideSpec,
} from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextElement, TextRun } from '../../../../shared/slides/elements'
import { speaks } from '../../../../shared/slides/names'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { DesignFrame, FieldFit, FilledSlide, PlaceLook } from '../../../../shared/slides/template-designs'
import { breakBetweenWords } from '../../look/east-asian-lines'
import { wellBroken } from '../../look/line-breaks'
import { wordsBox } from '../../look/looked'
import { bandAround, shadeIn } from '../../look/soft-band'
import { breakAtDots, keepAddressesWhole } from '../../look/whole-addresses'
import type { Layout, LayoutContext, Placed } from '../context'
import { curledParas } from '../own-signs'
import { areaOf, bottomOf, liesInside, middleDown, overlapOf } from '../pieces/geometry'
import { mirrored, readsLeftwards } from '../pieces/mirrored'
import { inQuotes, isQuotationMark, isQuoted, withoutOwnMarks } from '../pieces/quotation'
import { type Layer, layers } from '../pieces/shapes'
import { slideTitle } from '../pieces/slide-title'
import { describeElement } from '../pieces/warnings'
import { besideNumbers } from './beside-numbers'
import { contactInLines, isContact } from './contacts'
import { hasPointsOverOthers } from './distances'
import { aboveDrawn, drawnOver, isDrawnIn, tellOfCovered } from './drawn-over'
import { fieldsForPictures } from './empty-pictures'
import { plateOf } from './feet'
import { withFittingLines } from './line-sizes'
import { insideDisc } from './on-discs'
import { fitOverNext, keepDistance, overNext } from './over-next'
import { overSpeaker } from './over-speaker'
import { hasStress } from './place-paragraphs'
import { placeVisual } from './placed-visual'
import { asOtherTitles, type PlacedWords, placeWords, type Spread } from './placed-words'
import { withRoomOfEmpty } from './room-of-empty'
import { inShorterLines } from './shorter-lines'
import { startingTogether } from './side-by-side'
import { inSnugFields } from './snug-fields'
import { areNearlyEmpty, enlargedQuote, isBody, onFewerLines, spreadWords } from './spread'
import { risenNotes } from './under-tables'

/** A slide in one of the template's designs, made as people make one: each thing stands in its place, as it is there. */
export function layoutDesign(
  { title, places = [], html, elements }: SlideOf<'design'>,
  context: LayoutContext,
  layoutSlide: Layout<SlideLayout>,
): Placed {
  const isDrawnOn = !!html || !!elements
  const { design } = context
  if (!design) return { els: [], bare: true }
  const titled = design.places[0]?.kind === 'title'
  const written: PlaceContent[] = [...(titled ? [{ text: title ?? '' }] : []), ...places]
  const hasMarks = !!context.frame?.under.some(isQuotationMark)
  const contents = (design.places[0]?.hasSpeaker ? withSpeakerInTitle(written) : written).map(one => {
    if (!('text' in one) || !one.text) return one
    if (hasMarks) return { ...one, text: withoutOwnMarks(one.text) }
    return one.isQuote ? { ...one, text: one.text.replace(/^.+(?=\n)/s, said => inQuotes(said, context)) } : one
  })
  const order = context.isLeftwards ? fromTheRight(design.places, context) : design.places
  const drawnOn = drawnOver({ html, elements }, context, layoutSlide)
  const filled = order.flatMap((look, i) => {
    const content = contents[i]
    const free = design.filled ? look : aboveDrawn(look, drawnOn)
    return content && Object.values(content).some(Boolean) ? [{ look: free, content }] : []
  })
  const inWords = filled.flatMap(({ look, content }) =>
    isTyped(content, look, !!design.filled) ? [{ look, content: contactInLines(content, look, context) }] : [],
  )
  const typed = withFittingLines(inWords, context)
  const inPlaces = {
    ...context,
    hasStress: typed.some(({ content }) => hasStress(content)),
    hasPoints: typed.some(({ content }) => hasPointsOverOthers(content)),
  }
  const words = typed.map(({ look, content }) =>
    inShorterLines(
      look,
      placeWords({ text: look.sample }, look, context).at(0),
      tried => overNext(content, tried, inPlaces, look) ?? goingOnBelow(content, tried, inPlaces),
      context,
    ),
  )
  const isSpread = !design.filled || (!isDrawnOn && hasOneList(words, design, context))
  const spreads = isSpread
    ? spreadWords(
        words.filter(({ look }, i) => !isContact(typed[i]?.content ?? {}) && !isDrawnIn(look, drawnOn)),
        context,
      )
    : undefined
  const isQuote = titled && !design.filled && ((hasMarks && isLargest(design.places)) || isQuoted(title ?? ''))
  const spreadOf = (own: PlacedWords) => {
    const asked = askedFor(own, words)
    const isTitle = own.look.kind === 'title'
    const enlarged = isQuote && isTitle ? enlargedQuote(own, context) : spreads?.get(own.look)
    const spread = enlarged ?? (isTitle && !design.filled ? onFewerLines(own, context) : undefined)
    const wanted = asked && spread && spread.scale >= asked.scale ? spread : (asked ?? spread)
    return asOtherTitles(own, context) ?? wanted
  }
  tellOfSizes(typed, words, spreadOf, context)
  const typeset = new Map(words.map(own => [own.look, drawn(own, words, spreadOf(own), context)]))
  if (design.filled) for (const [look, text] of typeset) typesetIn(text, look, context)
  const asBefore = design.filled ? overSpeaker(startingTogether(typeset, context), context) : typeset
  const { texts, fits } = design.filled ? inSnugFields(asBefore, context) : { texts: asBefore, fits: undefined }
  const lists = words.filter(({ isList }) => isList)
  const looks = filled.map(({ look }) => look)
  const els = filled.map(({ look: own, content }): Layer => {
    const look = texts.has(own) || !design.filled ? own : withRoomOfEmpty(own, looks, design)
    const text = texts.get(look)
    if (text) return [plateOf(look), text]
    if ('chart' in content && look.outer.w * look.outer.h < leastChart) context.warn(littleRoom)
    if ('layout' in content) return placeLayout(content, look, context, layoutSlide)
    if (content.isQuote) return placeOn(quoteIn(content), look, context, layoutSlide)
    const bullets = content.bullets ?? content.text?.split(/\r?\n/).filter(line => line.trim())
    return bullets
      ? placeLayout({ layout: 'bullets', bullets }, look, context, layoutSlide)
      : placeVisual(content, look, context, hasHeading(own, filled))
  })
  tellOfCovered(drawnOn, [...texts.values()], context)
  els.push(drawnOn)
  if (!isDrawnOn && design.filled && typed.length === filled.length && hasGapAmong(design.places, looks))
    context.warn(gapAmongAlike)
  if (design.hole && !isDrawnOn) context.warn(emptyBeside(design.hole))
  if (design.showsOldNumbers) context.warn(drawnForOthers)
  if (!design.filled) {
    if (!isDrawnOn && words.length === filled.length && areNearlyEmpty(lists, context)) context.warn(tooFewWords)
    if (!isDrawnOn) tellOfHoles(design.places, looks, context)
    const written = [...drawnOn, ...texts.values()]
    return { els: layers(fieldsForPictures(design.places, looks, context.page, written), ...els), bare: true }
  }
  const placed = filled.map(({ look }, i) => ({ look, els: layers(els[i]) }))
  const onSlide = filledSlide(placed, { ...design, filled: design.filled }, texts, fits, context)
  const inShapes = layers(...els)
    .filter(element => !onSlide.pictures.some(picture => picture === element))
    .map(element => (element.t === 'text' && element.inherits ? { ...element, tpl: true } : element))
  return { els: layers(titleOver(title, context), inShapes), bare: true, onSlide }
}

/** On a slide whose people gave it none. */
function titleOver(title: string | undefined, context: LayoutContext): Layer {
  const { frame, design } = context
  if (!title || !frame || !design?.titleAbove) return undefined
  const own = { ...frame, title: design.titleAbove, looks: undefined, body: undefined, plate: undefined }
  return slideTitle(title, { ...context, frame: own }).els
}

/** Its words are written into the slide's own shapes, and its pictures lie where the old ones did. */
function filledSlide(
  placed: { look: PlaceLook; els: SlideElement[] }[],
  { places, filled }: Pick<DesignFrame, 'places'> & Required<Pick<DesignFrame, 'filled'>>,
  texts: Map<PlaceLook, TextElement>,
  fits: Map<PlaceLook, FieldFit> | undefined,
  context: LayoutContext,
): FilledSlide {
  const pictures = places.map(look => {
    const there = look.kind === 'picture' ? (placed.find(one => one.look === look)?.els ?? []) : []
    return there.find(element => element.t === 'image') ?? (there.length > 0 ? 'covered' : undefined)
  })
  const risen = new Map([...risenNotes(placed, context), ...besideNumbers(texts, places, context)])
  for (const [look, { up }] of risen) {
    const text = texts.get(look)
    if (text) text.y -= up
  }
  return filled(
    places.map(look => texts.get(look)),
    pictures,
    shadeUnder(texts, context),
    places.map(look => risen.get(look) ?? fits?.get(look) ?? fitOverNext(look, texts.get(look))),
  )
}

/** Whoever is named first under the title follows it after a free line, if more is said there. */
function withSpeakerInTitle([title, below, ...rest]: PlaceContent[]): PlaceContent[] {
  const all = [title, below, ...rest].filter(one => !!one)
  if (!title || !below || !('text' in title) || 'layout' in below) return all
  const lines = below.bullets?.map(point => (typeof point === 'string' ? point : point.text)) ?? below.text?.split('\n')
  const [name = '', ...more] = lines ?? []
  if (!speaks(name) || more.length === 0) return all
  const others = below.bullets ? { bullets: below.bullets.slice(1) } : { text: more.join('\n') }
  return [{ ...title, text: `${title.text}\n\u200b\n${name}` }, { ...below, ...others }, ...rest]
}

/** What is small on a busy photograph gets lost there. */
function shadeUnder(texts: ReadonlyMap<PlaceLook, TextElement>, { m, theme, page }: LayoutContext) {
  const [color] = [...texts.keys()].flatMap(({ fade }) => fade ?? [])
  // All dark words go together.
  const dark = [...texts.values()].filter(text => luminance(text.color) < 0.15)
  const boxes = dark.map(text => wordsBox(text, m, theme))
  return color ? shadeIn(bandAround(boxes, page, 0.3), color, 0.75) : undefined
}

/** What would be small in its box goes on below that, where the page has room. */
function goingOnBelow(content: ColumnContent, look: PlaceLook, context: LayoutContext): PlacedWords {
  const inShape = withAir(insideDisc(look, context.frame?.under ?? []), context)
  const { step, isTooSmall } = placeWords(content, inShape, context)
  const words = { ...placeWords(content, look, context), step, isTooSmall }
  const { box, roomBelow } = look
  const [own, now] = [look.levels[0]?.size ?? 0, words.at(words.step).size]
  // A little smaller, a line is better than two.
  if (!roomBelow || now >= (box.h < 2 * own ? 0.85 : 0.9) * own) return words
  return { ...placeWords(content, { ...look, box: { ...box, h: roomBelow } }, context), look }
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

/**
 * On a template whose people read from the left, the first of several places alike is the right one for an Arabic deck,
 * unless they are numbered.
 */
function fromTheRight(places: PlaceLook[], { frame }: LayoutContext): PlaceLook[] {
  const numbers = frame?.under.filter(
    one => one.t === 'text' && /^\d{1,2}\.?$/.test(runsText(one.paras[0]?.runs ?? [])),
  )
  if (numbers && numbers.length > 1) return places
  return places.map(look => {
    const row = places.filter(other => isLike(look)(other) && Math.abs(other.box.y - look.box.y) < 6)
    const isFromLeft = row.every(({ box }, i) => i === 0 || box.x > (row[i - 1]?.box.x ?? 0))
    return (isFromLeft && row[row.length - 1 - row.indexOf(look)]) || look
  })
}

/** A quotation mark belongs to the largest words: over those, a title only names who speaks or what it is about. */
function isLargest([title, ...others]: PlaceLook[]): boolean {
  const sizeOf = (look?: PlaceLook) => look?.levels[0]?.size ?? 0
  return others.every(look => look.kind === 'figure' || sizeOf(look) <= sizeOf(title))
}

/** In free room there is no placeholder to type into, and on a finished slide no one can type into its old table. */
function isTyped(content: PlaceContent, { kind }: PlaceLook, isOnSlide: boolean): content is ColumnContent {
  const takesWords = kind !== 'room' && !(isOnSlide && ['picture', 'chart', 'table'].includes(kind))
  return !('layout' in content) && takesWords && !!(content.text || content.bullets)
}

/** As on a slide of its own, but for the title. */
const placeLayout = (placed: PlacedLayout, look: PlaceLook, context: LayoutContext, layoutSlide: Layout<SlideLayout>) =>
  placeOn(asSlide(placed), look, context, layoutSlide)

function placeOn(
  slide: SlideSpec,
  { outer, box, levels }: PlaceLook,
  context: LayoutContext,
  layoutSlide: Layout<SlideLayout>,
): SlideElement[] {
  const { y, h } = outer
  // Boxes begin below the title's words, as words would there. A table has its words inside its edge.
  const { x, w } = slide.layout === 'table' ? outer : box
  const there = { top: y, contentFrame: { x, w, bottom: y + h }, wordsThere: levels[0]?.size }
  const { els } = layoutSlide(slide, { ...context, ...there })
  return readsLeftwards(els) ? els.map(element => mirrored(element, { x, w })) : els
}

/** Who said it stands in the last line. */
function quoteIn({ text = '' }: ColumnContent): SlideOf<'quote'> {
  const [quote = '', author] = text.split(/\n— (?=[^\n]*$)/)
  return { layout: 'quote', title: '', quote, author }
}

const leastChart = 240 * 140

const emptyBeside = ({ x, y, w, h }: Box) =>
  `without the company's own picture, x ${Math.round(x)}–${Math.round(x + w)}, y ${Math.round(y)}–${Math.round(y + h)} is empty — show something there (html beside design and places), or choose another design`

const drawnForOthers =
  'its shapes are drawn as large as the old numbers were, and show something else than yours — use a chart for these, or another design'

const littleRoom =
  'its chart is tiny, as this design has only little places for words — leave out design, or choose one with more room'

const tooFewWords =
  'its columns have so few words that most of the slide is empty — say more in each, or choose cards or a table for them'

/** A line right over it says what a chart shows. */
function hasHeading({ outer }: PlaceLook, filled: { look: PlaceLook }[]): boolean {
  return filled.some(({ look: { kind, outer: over } }) => {
    const isLine = kind === 'text' && over.h < 0.3 * outer.h && over.y < outer.y
    return (
      isLine && Math.abs(outer.y - bottomOf(over)) < 36 && overlapOf({ ...over, y: outer.y }, outer).w > 0.5 * over.w
    )
  })
}

/** Small places may stay empty. Others leave a hole in the page, or an empty card beside full ones. */
function tellOfHoles(places: PlaceLook[], filled: PlaceLook[], { warn }: LayoutContext): void {
  const empty = places.filter(look => !filled.includes(look) && !look.housePicture && !look.isShown)
  const hole = empty.find(({ kind }) => ['title', 'content', 'picture', 'chart', 'table', 'room'].includes(kind))
  if (hole)
    warn(
      `its place for ${wanted[hole.kind] ?? 'content'} is empty — fill it${hole.kind === 'picture' ? ' (an {svg} that you draw will do)' : ''}, or choose a design without one`,
    )
  else if (hasGapAmong(places, filled)) warn(gapAmongAlike)
}

const gapAmongAlike = 'of the places that are alike, some are empty — fill them all, or choose a design with fewer'

const hasGapAmong = (places: PlaceLook[], filled: PlaceLook[]) =>
  places.some(look => !filled.includes(look) && look.outer.h > 60 && filled.some(isLike(look)))

const wanted: Partial<Record<PlaceLook['kind'], string>> = {
  title: 'a title',
  picture: 'a picture',
  chart: 'a chart',
  table: 'a table',
}

const isLike = (look: PlaceLook) => (other: PlaceLook) =>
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
