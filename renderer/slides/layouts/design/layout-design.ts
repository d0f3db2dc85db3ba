/*
 * Pairs what a slide says or shows with the places of a template's design, makes the elements for
 * each pair and warns of places that stay empty. Without `filled`, the elements are returned with
 * fields for pictures and logos around them. With it, words and pictures also go into the slide's
 * own shapes, and the result carries both forms. Looks are matched by identity, as map keys and
 * with `includes`, so one that is copied on the way no longer counts as the design's own place.
 */
import { luminance } from '../../../../shared/slides/colors'
import {
  asSlide,
  type ColumnContent,
  type PlaceContent,
  type PlacedLayout,
  type SlideLayout,
  type SlideOf,
  type SlideSpec,
} from '../../../../shared/slides/deck'
import { type Box, inPlace, type SlideElement, type TextElement } from '../../../../shared/slides/elements'
import { speaks } from '../../../../shared/slides/names'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { DesignFrame, FieldFit, FilledSlide, PlaceLook } from '../../../../shared/slides/template-designs'
import { wordsBox } from '../../look/looked'
import { bandAround, shadeIn } from '../../look/soft-band'
import type { Layout, LayoutContext, Placed } from '../context'
import { bottomOf, overlapOf, rightOf, touches } from '../pieces/geometry'
import { logosBeside } from '../pieces/logos'
import { mirrored, readsLeftwards } from '../pieces/mirrored'
import { inMiddleOver } from '../pieces/place-lower'
import { inQuotes, withoutOwnMarks } from '../pieces/quotation'
import { type Layer, layers } from '../pieces/shapes'
import { slideTitle } from '../pieces/slide-title'
import { inPoints } from '../pieces/warnings'
import { besideNumbers } from './beside-numbers'
import { aboveDrawn, drawnOver, tellOfCovered } from './drawn-over'
import { fieldsForPictures } from './empty-pictures'
import { plateOf } from './feet'
import { markIn, tellOfBareDiscs } from './marks'
import { isFilled, notesFromTop } from './notes-at-foot'
import { fitOverNext } from './over-next'
import { asPicked, isPicked } from './picked'
import { placeVisual } from './placed-visual'
import { withRoomOfEmpty } from './room-of-empty'
import { areNearlyEmpty } from './spread'
import { risenNotes } from './under-tables'
import { underLongerTitle } from './under-title'
import { fieldsUnderWords, withWordsOnTop } from './under-words'
import { type Filled, hasMarksOf, isLike, type OnDesign, wordsInPlaces } from './words-in-places'

/** A slide in one of the template's designs, made as people make one: each thing stands in its place, as it is there. */
export function layoutDesign(
  slide: SlideOf<'design'>,
  context: LayoutContext,
  layoutSlide: Layout<SlideLayout>,
): Placed {
  if (!context.design) return { els: [], bare: true }
  const design = withWordsInMiddle(context.design)
  const isDrawnOn = !!slide.html || !!slide.elements
  const drawnOn = drawnOver(slide, context, layoutSlide)
  // The design in here may have its words moved to the middle, while `context.design` keeps them
  // where they were. What needs the moved places has to be given `onDesign` or `design`.
  const onDesign = { ...context, design, slide, drawnOn, isDrawnOn }
  const filled = filledPlaces(onDesign)
  const { words, texts, fits } = wordsInPlaces(filled, onDesign)
  const looks = filled.map(({ look }) => look)
  const els = filled.map(({ look: own, content }): Layer => {
    // Places with words keep their look, since `texts` finds them by it. Only others, on a filled
    // design, may get the room of empty ones, and `own` still stands for them where places are
    // compared.
    const look = texts.has(own) || !design.filled ? own : withRoomOfEmpty(own, looks, design)
    const text = texts.get(look)
    if (text) return [plateOf(look), text]
    if (look.marks) return markIn(look, look.marks, content)
    if ('chart' in content && look.outer.w * look.outer.h < leastChart) context.warn(littleRoom)
    if ('layout' in content) return placeLayout(content, look, context, layoutSlide)
    if (content.isQuote) return placeOn(quoteIn(content), look, context, layoutSlide)
    // Text that `texts` doesn't hold becomes bullets, one for each line that isn't blank. What has
    // neither bullets nor text is a visual.
    const bullets = content.bullets ?? content.text?.split(/\r?\n/).filter(line => line.trim())
    return bullets
      ? placeLayout({ layout: 'bullets', bullets }, look, context, layoutSlide)
      : placeVisual(content, look, onDesign, hasHeading(own, filled))
  })
  // These are the looks from `filled`, not the widened ones from above, so that they can still be
  // found among the design's places.
  const placed = filled.map(({ look }, i) => ({ look, els: layers(els[i]) }))
  tellOfCovered(drawnOn, [...texts.values()], context)
  // A drawing may well cover a place that has no words, so gaps among like places are told of here
  // only where nothing is drawn and words are all there is.
  const areAllWords = !isDrawnOn && words.length === filled.length
  if (areAllWords && design.filled) tellOfGaps(design.places, looks, context)
  if (design.hole && !isDrawnOn) context.warn(emptyBeside(design.hole))
  if (design.showsOldNumbers) context.warn(drawnForOthers)
  if (design.lacksIcons && !slide.icons && !isDrawnOn) context.warn(withoutIcons(slide.design))
  if (!design.filled) {
    const lists = words.filter(({ isList }) => isList)
    if (areAllWords && areNearlyEmpty(lists, context)) context.warn(tooFewWords)
    if (!isDrawnOn && !context.isDesignOurs) tellOfHoles(design.places, looks, context)
    const written = [...drawnOn, ...texts.values()]
    const fields = fieldsForPictures(design.places, looks, context.page, written)
    const inPlaces = withWordsOnTop([...fieldsUnderWords(design.places, placed), ...placed])
    return { els: [...fields, ...inPlaces, ...logosBeside(written, context), ...drawnOn], bare: true }
  }
  if (!context.isDesignOurs) tellOfMissing(design.places, looks, context)
  const onSlide = filledSlide(placed, { ...design, filled: design.filled }, texts, fits, context)
  // `drawn` holds the elements as they were made, while `under` gets copies of them. The filter
  // below needs the former, as it compares by identity: what went into the slide's own shapes
  // would otherwise be shown twice.
  const { under, drawn } = withDrawn(onSlide.under, placed, design.places)
  const inShapes = layers(...els, drawnOn)
    .filter(element => !onSlide.pictures.some(picture => picture === element) && !drawn.has(element))
    .map(element => (element.t === 'text' && element.inherits ? { ...element, tpl: true } : element))
  return { els: layers(titleOver(slide.title, context), inShapes), bare: true, onSlide: { ...onSlide, under } }
}

/** As points have it in our own layouts. */
function withWordsInMiddle(design: DesignFrame): DesignFrame {
  // Only a title followed by a single content place counts. With a third place, or on a filled
  // design, everything stays where it is.
  const [title, words, ...others] = design.places
  const isAlone = !design.filled && title?.kind === 'title' && words?.kind === 'content' && others.length === 0
  return isAlone ? { ...design, places: [title, inMiddleOver(title.box, words)] } : design
}

/** What the slide says or shows in each place that it doesn't leave empty. */
function filledPlaces(context: OnDesign): Filled[] {
  const { design, slide, drawnOn } = context
  const { title = '', places = [] } = slide
  const [first] = design.places
  // Contents and places are paired by index. Where the design begins with a title, the slide's
  // title takes that slot even if it is missing, so that the first of `places` still lands in the
  // second place. Otherwise the first of `places` gets the first place, and the title is left to
  // `titleOver`.
  const written: PlaceContent[] = first?.kind === 'title' ? [{ text: title }, ...places] : places
  const contents = (first?.hasSpeaker ? withSpeakerInTitle(written) : written).map(one => {
    if (!('text' in one) || !one.text) return one
    if (hasMarksOf(context)) return { ...one, text: withoutOwnMarks(one.text) }
    // Everything before the last line break is quoted, and the last line, which names the speaker,
    // stays outside. Of three lines, the first two share one pair of marks. A single line has no
    // match and stays as it is.
    return one.isQuote ? { ...one, text: one.text.replace(/^.+(?=\n)/s, said => inQuotes(said, context)) } : one
  })
  const order = context.isLeftwards ? fromTheRight(design.places, context) : design.places
  return notesFromTop(order, contents, context.page).flatMap((look, i) => {
    const content = contents[i]
    // On a filled design the place keeps its look here, whatever is drawn over it.
    const free = design.filled ? look : aboveDrawn(look, drawnOn)
    return isFilled(content) ? [{ look: isPicked(content) ? asPicked(free) : free, content }] : []
  })
}

/** On a slide whose people gave it none. */
function titleOver(title: string | undefined, context: LayoutContext): Layer {
  const { frame, design } = context
  if (!title || !frame || !design?.titleAbove) return undefined
  const own = { ...frame, title: design.titleAbove, looks: undefined, body: undefined, plate: undefined }
  return slideTitle(title, { ...context, frame: own }).els
}

/** What is drawn in place of a picture lies where that did, too: under all that the slide shows over it. */
function withDrawn(under: SlideElement[], placed: { look: PlaceLook; els: SlideElement[] }[], places: PlaceLook[]) {
  const drawn = new Set<SlideElement>()
  const all = under.flatMap(one => {
    if (one.t !== 'image' || !one.src.startsWith(inPlace)) return one
    const look = places[Number(one.src.slice(inPlace.length))]
    const els = placed.find(other => other.look === look)?.els ?? []
    for (const element of els) drawn.add(element)
    return els.map(element => ({ ...element, inCopy: one.src }))
  })
  return { under: all, drawn }
}

/** Its words are written into the slide's own shapes, and its pictures lie where the old ones did. */
function filledSlide(
  placed: { look: PlaceLook; els: SlideElement[] }[],
  { places, filled }: Pick<DesignFrame, 'places'> & Required<Pick<DesignFrame, 'filled'>>,
  texts: Map<PlaceLook, TextElement>,
  fits: Map<PlaceLook, FieldFit> | undefined,
  context: LayoutContext,
): FilledSlide {
  // One entry for each place, with undefined where there is no picture, so that the positions
  // still match `places`. An image is passed on itself. Anything else drawn there is represented
  // by an image with the place's index, which `withDrawn` later exchanges for the real elements.
  const pictures = places.map((look, i) => {
    const there = look.kind === 'picture' ? (placed.find(one => one.look === look)?.els ?? []) : []
    const standIn = { t: 'image' as const, ...look.outer, src: `${inPlace}${i}` }
    return there.find(element => element.t === 'image') ?? (there.length > 0 ? standIn : undefined)
  })
  // Where a look occurs in several of these, the last one wins: a longer title over numbers, and
  // numbers over notes.
  const risen = new Map([
    ...risenNotes(placed, context),
    ...besideNumbers(texts, places, context),
    ...underLongerTitle(texts, context),
  ])
  for (const [look, { up }] of risen) {
    const text = texts.get(look)
    // This changes the very text that `layoutDesign` has in its layers, so both forms of the slide
    // move together. It has to happen before the shade is measured and the fits are chosen below,
    // as both go by where the text stands.
    if (text) text.y -= up
  }
  // Texts, pictures and fits each have one entry for each place, in the order of `places`. A rise
  // goes before a fit found with the words, and that before one over the next place.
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
  // The name moves only if something is left below it, as that place would be empty otherwise.
  const [name = '', ...more] = lines ?? []
  if (!speaks(name) || more.length === 0) return all
  const others = below.bullets ? { bullets: below.bullets.slice(1) } : { text: more.join('\n') }
  // A zero-width space keeps the free line from being an empty one. From the points "Ann Lee" and
  // "Sales", if the first counts as a speaker, the title gets two more lines and "Sales" stays
  // below.
  return [{ ...title, text: `${title.text}\n\u200b\n${name}` }, { ...below, ...others }, ...rest]
}

/** What is small on a busy photograph gets lost there. */
function shadeUnder(texts: ReadonlyMap<PlaceLook, TextElement>, { m, theme, page }: LayoutContext) {
  // The first fade found among the places with words is used for all. Without one there is no
  // shade.
  const [color] = [...texts.keys()].flatMap(({ fade }) => fade ?? [])
  // All dark words go together.
  const dark = [...texts.values()].filter(text => luminance(text.color) < 0.15)
  const boxes = dark.map(text => wordsBox(text, m, theme))
  return color ? shadeIn(bandAround(boxes, page, 0.3), color, 0.75) : undefined
}

/**
 * On a template whose people read from the left, the first of several places alike is the right one for an Arabic deck,
 * unless they are numbered.
 */
function fromTheRight(places: PlaceLook[], { frame }: LayoutContext): PlaceLook[] {
  // Labels such as "1" or "02." count, "2025" doesn't. Two or more of them fix the order of the
  // places, a single one does not.
  const numbers = frame?.under.filter(
    one => one.t === 'text' && /^\d{1,2}\.?$/.test(runsText(one.paras[0]?.runs ?? [])),
  )
  if (numbers && numbers.length > 1) return places
  return places.map(look => {
    // Tops less than 6 apart make one row, so places that are slightly out of line still belong
    // together.
    const row = places.filter(other => isLike(look)(other) && Math.abs(other.box.y - look.box.y) < 6)
    // A row that doesn't run strictly from left to right is left alone: turning one that already
    // begins at the right would put its first place back on the left.
    const isFromLeft = row.every(({ box }, i) => i === 0 || box.x > (row[i - 1]?.box.x ?? 0))
    // In a row of three, index 0 becomes 2, 1 stays and 2 becomes 0. Empty places count too, so
    // two contents for three places take the two on the right.
    return (isFromLeft && row[row.length - 1 - row.indexOf(look)]) || look
  })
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
  // Mirrored within the place's own x and width, so the elements change sides there but don't
  // leave it for the other side of the slide.
  return readsLeftwards(els) ? els.map(element => mirrored(element, { x, w })) : els
}

/** Who said it stands in the last line. */
function quoteIn({ text = '' }: ColumnContent): SlideOf<'quote'> {
  // Only a dash that begins the last line parts the author from the quote; one that begins an
  // earlier line stays in it. Without such a last line, the author is undefined.
  const [quote = '', author] = text.split(/\n— (?=[^\n]*$)/)
  return { layout: 'quote', title: '', quote, author }
}

/**
 * An area, so the shape doesn't matter: 300 × 100 is too little, while exactly 240 × 140 gives no
 * warning.
 */
const leastChart = 240 * 140

const emptyBeside = ({ x, y, w, h }: Box) =>
  `without the company's own picture, x ${Math.round(x)}–${Math.round(x + w)}, y ${Math.round(y)}–${Math.round(y + h)} is empty — show something there (html beside design and places), or choose another design`

const drawnForOthers =
  'its shapes are drawn as large as the old numbers were, and show something else than yours — use a chart for these, or another design'

const withoutIcons = (name = '') =>
  `the company's own has an icon at each part, and this one nothing there — with design ${JSON.stringify(name)}, give icons that suit your words, one for each part`

const littleRoom =
  'its chart is tiny, as this design has only little places for words — leave out design, or choose one with more room'

const tooFewWords =
  'its columns have so few words that half of the slide or more is empty — say more in each, or draw something below them (html beside design and places)'

/** A line right over it says what a chart shows. */
function hasHeading({ outer }: PlaceLook, filled: { look: PlaceLook }[]): boolean {
  return filled.some(({ look: { kind, outer: over } }) => {
    const isLine = kind === 'text' && over.h < 0.3 * outer.h && over.y < outer.y
    // Over a chart 300 high that begins at y 200, a text counts if it is less than 90 high, begins
    // above 200 and ends between 164 and 236. It is moved to the chart's top only to measure how
    // much of its width lies over the chart, which must be more than half.
    return (
      isLine && Math.abs(outer.y - bottomOf(over)) < 36 && overlapOf({ ...over, y: outer.y }, outer).w > 0.5 * over.w
    )
  })
}

/** Small places may stay empty. Others leave a hole in the page, or an empty card beside full ones. */
function tellOfHoles(places: PlaceLook[], filled: PlaceLook[], context: LayoutContext): void {
  tellOfBareDiscs(places, filled, context)
  const empty = places.filter(look => !filled.includes(look) && !look.housePicture && !look.isShown)
  // The first such hole decides what the warning is about, and only empty places of its kind are
  // counted. With two pictures and a table empty, the picture first, it speaks of 2 places for a
  // picture and leaves the table out.
  const hole = empty.find(({ kind }) => ['title', 'content', 'picture', 'chart', 'table', 'room'].includes(kind))
  if (hole) {
    const count = empty.filter(({ kind }) => kind === hole.kind).length
    const [which, what] = count > 1 ? [`${count} places`, 'are empty — fill each'] : ['place', 'is empty — fill it']
    const isForDrawing = hole.kind === 'picture' || hole.kind === 'room'
    const name = hole.kind === 'room' ? roomAt(hole.outer) : `${which} for ${wanted[hole.kind] ?? 'content'}`
    context.warn(
      `its ${name} ${what}${isForDrawing ? ' (an {svg} that you draw will do)' : ''}, or choose a design without one`,
    )
  }
  // There may be fewer people to ask.
  else if (!context.isLast) tellOfGaps(places, filled, context)
}

/** The model knows it by where it is. */
const roomAt = (room: Box) => inPoints`free room (x ${room.x}–${rightOf(room)}, y ${room.y}–${bottomOf(room)})`

/** Where a picture stood right over or beside what is said now, such as the portrait of whoever was named there. */
function tellOfMissing(places: PlaceLook[], filled: PlaceLook[], { warn }: LayoutContext): void {
  const words = filled.filter(({ kind }) => kind === 'text')
  const missing = places.some(look => {
    const { x, y, w, h } = look.outer
    // The picture's box grows by 24 on each side: one at x 100 and 80 wide reaches from 76 to 204.
    // Words that touch this count as being beside it.
    const around = { x: x - near, y: y - near, w: w + 2 * near, h: h + 2 * near }
    // Both sides must be over 60, so a narrow strip or a small icon is no hole.
    const isEmpty = look.kind === 'picture' && !filled.includes(look) && Math.min(w, h) > 60
    return isEmpty && words.some(({ outer }) => touches(outer, around))
  })
  if (missing) warn(missingPicture)
}

const near = 24

const missingPicture =
  'next to its words is a hole where the template has a picture — put one there (an {svg} that you draw will do, as with initials), or choose a design without'

function tellOfGaps(places: PlaceLook[], filled: PlaceLook[], { warn }: LayoutContext): void {
  const gaps = places.filter(look => !filled.includes(look) && look.outer.h > 60 && filled.some(isLike(look)))
  // The total has the gaps and whatever is like one of them, filled or not. With two of three like
  // cards filled, the warning says 1 of 3.
  const alike = places.filter(look => gaps.some(gap => gap === look || isLike(gap)(look)))
  if (gaps.length > 0)
    warn(
      `${gaps.length} of its ${alike.length} places that are alike stay empty — fill all of these, or choose another design`,
    )
}

/**
 * Kinds that aren't listed are called "content" in the warning, except for free room, which
 * `roomAt` describes by its position.
 */
const wanted: Partial<Record<PlaceLook['kind'], string>> = {
  title: 'a title',
  picture: 'a picture',
  chart: 'a chart',
  table: 'a table',
}
