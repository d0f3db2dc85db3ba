import { lookUp } from '../../../shared/basics/look-up'
import { asText, bareLetters, ellipsize, isRecord, oneOf } from '../../../shared/basics/values'
import {
  type ColumnContent,
  drawingKinds,
  type LayoutFields,
  type PlaceContent,
  type PlacedLayout,
  placedLayouts,
  slideLayouts,
} from '../../../shared/slides/deck'
import { type DesignPlace, keepsOwnPicture, type NamedDesign } from '../../../shared/slides/template-designs'
import { normalizeColumnContent } from './content'
import { type Fields, given, letterSize, listOf, present, textField, textOf } from './fields'
import { inFittingPlaces, isEmpty, isPicture, withPicturesInPlace } from './fitting-places'
import { layoutNamed } from './layout-needs'
import { inOneList, partByPart } from './part-by-part'
import type { DeckPage, Place } from './place'

/** The slide is to be in one of the template's designs, however it says so. */
export function isInDesign(slide: Fields, { designs = [] }: Partial<DeckPage> = {}): boolean {
  const word = textOf(slide, 200, 'layout', 'type')
  if (isLoneQuote(slide, designs)) return false
  if (word.toLowerCase() === 'design' || designNamed(textField(slide.design, 200), designs)) return true
  if (oneOf(slideLayouts, word.toLowerCase())) return !!designAround(slide, designs)
  return !!designs.find(({ name }) => bareLetters(name) === bareLetters(word))
}

/** Without a title, what somebody said looks lost below an empty one, or in its place without who said it: it has a layout of its own. */
function isLoneQuote(slide: Fields, designs: NamedDesign[]): boolean {
  const isQuote = layoutNamed(textOf(slide, 40, 'layout')) === 'quote' && !textField(slide.title, 300)
  const isAlone = !Array.isArray(slide.places) || slide.places.every(content => !content)
  const design = isQuote && isAlone ? designNamed(textField(slide.design, 200), designs) : undefined
  const rest = design?.places.filter(({ kind }) => kind !== 'title') ?? []
  const isFree = rest.length === 0 || hasOneContent(rest)
  return !!design && !design.slide && rest.length < design.places.length && isFree
}

/** Another layout whose slide says what stands in further places goes into the design for a title and anything below. */
function designAround(slide: Fields, designs: NamedDesign[]): NamedDesign | undefined {
  return Array.isArray(slide.places) && (layoutToPlace(slide) || isFree(slide))
    ? (designs.find(
        ({ places }) => places.some(({ kind, beside }) => kind === 'room' && !beside) && places.length > 2,
      ) ?? usualDesign(designs))
    : undefined
}

const isFree = (slide: Fields) => ['html', 'canvas'].includes(layoutNamed(textOf(slide, 40, 'layout')) ?? '')

export const layoutToPlace = (slide: Fields) => oneOf(placedLayouts, layoutNamed(textOf(slide, 40, 'layout')))

/** Reads a slide whose content goes into the places of a design. */
export function normalizeDesign(
  slide: Fields,
  place: Place,
  placedLayout: (written: Fields, place: Place) => PlacedLayout | null,
  isDrawnOn = false,
): (Partial<LayoutFields['design']> & { title: string; subtitle?: string }) | null {
  const { designs = [] } = place.page
  const asked = textOf(slide, 200, 'design', 'name') || textOf(slide, 200, 'layout')
  const design = designNamed(asked, designs) ?? designAround(slide, designs)
  if (!design) {
    const known = designs.flatMap(({ name, places }) => (places.length > 0 ? JSON.stringify(name) : [])).join(', ')
    return place.fault(`the template has no design "${asked}"${known && ` — its designs: ${known}`}`)
  }
  const rest = restIn(design, isForLayout(slide, design))
  // A cover has a place for it, and so has one of the template's own slides.
  const isUnderTitle = !!place.page.hasLine && !design.slide && rest.some(({ kind }) => kind !== 'text')
  const subtitle = isUnderTitle ? textField(slide.subtitle, 200) : ''
  const said = subtitle ? { ...slide, subtitle: undefined } : slide
  const written = inOneList(
    contentsOf(said, rest, [...(place.page.houseNames ?? []), ...(design.says ?? [])]),
    design.parts,
  )
  const hasPlace = rest.length < design.places.length
  const hasTitle = hasPlace || !!design.hasRoomForTitle
  // Some write the title among the rest, or only there.
  const isAmongThem =
    (hasPlace || (hasTitle && written.length > rest.length)) &&
    (slide.title ? written[0] === slide.title : typeof written[0] === 'string')
  const title = textField(isAmongThem ? written.shift() : slide.title, 300)
  const hasRoom = rest.some(takesLayouts)
  const staysIn = rest.some(keepsOwnPicture)
  const inOrder = written.map((content, i): PlaceContent => {
    if (staysIn && isOfTemplate(content, rest[i], place.page)) return {}
    const where = place.at(`place ${i + 1}`)
    const layout = hasRoom && isRecord(content) && placedLayout(content, where)
    return layout || inSize(contentFor(content, rest[i], where), isRecord(content) ? content : {}, slide)
  })
  const endsInPictures = !!design.signs || staysIn || rest.some(({ isIcon }) => isIcon)
  const sorted = endsInPictures ? withPicturesInPlace(inOrder, rest) : inOrder
  const needed = sorted.length > rest.length && design.slide ? withoutPictures(sorted, design) : sorted
  // Pictures of the talk are counted by their numbers.
  if (sorted.some(content => isDrawing(content) && !needed.includes(content)))
    place.loss(
      `"${design.name}" has no place for a picture, so yours isn't shown — draw it over the page (html beside design and places), or choose another design`,
    )
  const contents = partByPart(needed, rest, design.parts, place)
  if (rest.length === 0 && contents.some(content => !isEmpty(content))) {
    place.loss(`"${design.name}" holds nothing but a title — choose a design with a place for the rest`)
    contents.length = 0
  }
  const room = isDrawnOn && contents.length < rest.length ? rest.findIndex(takesLayouts) : -1
  if (room >= 0 && !isEmpty(contents[room] ?? {})) contents.splice(room, 0, {})
  const all = contents.length > rest.length ? withoutEmptyEnd(contents) : contents
  const lost = all.slice(rest.length).flatMap(content => (isEmpty(content) ? [] : saidIn(content)))
  if (lost.length > 0)
    place.loss(
      `"${design.name}" takes ${rest.length} in places, and you gave ${all.length}: ${lost.join(', ')} ${lost.length > 1 ? "aren't" : "isn't"} shown`,
    )
  const fitting = inFittingPlaces(all.slice(0, rest.length), rest)
  const isBrief = !!design.end && contents.length < rest.length
  const places = withoutEmptyEnd(isBrief ? withHouseNames(fitting, rest, place.page) : fitting)
  for (const [i, content] of places.entries()) {
    if (rest[i]?.kind !== 'picture' || isPicture(content) || isEmpty(content)) continue
    place.loss(`place ${i + 1} of "${design.name}" is for a picture, so what you gave isn't shown there`)
    places[i] = {}
  }
  const date = textField(slide.date, 80)
  const icons = listOf(slide.icons).map(icon => textField(icon, 40))
  return {
    design: design.name,
    title: title && !hasTitle ? '' : title,
    ...(subtitle && { subtitle }),
    places,
    ...(date && { date }),
    ...(icons.some(Boolean) && { icons }),
    ...(slide.footer === false && { footer: false }),
  }
}

const saidIn = (content: PlaceContent) =>
  'text' in content && content.text ? JSON.stringify(ellipsize(content.text, 30)) : `the ${Object.keys(content)[0]}`

/** By the number that the model was told: where this picture is, it stays if nothing else is given. Among words, P1 is one. */
function isOfTemplate(content: unknown, place: DesignPlace | undefined, { pictures = {} }: DeckPage): boolean {
  const isForWords = !!place && place.kind !== 'picture'
  const name = asText(isRecord(content) ? content.image : isForWords ? '' : content)
  const other = isRecord(content) && lookUp(pictures, name)
  return /^@?p\d+$/i.test(name) && (!other || other === place?.housePicture)
}

/** Who says less than there is room for hasn't left out the company's name on purpose. */
function withHouseNames(contents: PlaceContent[], places: DesignPlace[], { houseNames }: DeckPage): PlaceContent[] {
  return contents.map((content, i) => {
    const { prompt = '' } = places[i] ?? {}
    return isEmpty(content) && houseNames?.includes(prompt) ? { text: prompt } : content
  })
}

const isDrawing = (content: PlaceContent) => drawingKinds.some(kind => kind in content)

/** Some put one where the company's own picture stays. */
function withoutPictures(contents: PlaceContent[], { places }: NamedDesign): PlaceContent[] {
  const isForWords = places.every(({ kind }) => ['title', 'text', 'figure'].includes(kind))
  return isForWords ? contents.filter(content => !isPicture(content)) : contents
}

/** Without the look that tells two of one name apart, it is the first of them. */
function designNamed(name: string, designs: NamedDesign[]): NamedDesign | undefined {
  const wanted = bareLetters(name)
  if (!wanted) return undefined
  return (
    designs.find(design => design.name === name) ??
    designs.find(design => bareLetters(design.name) === wanted) ??
    designs.find(design => bareLetters(design.name.replace(/ \([^()]+\)$/, '')) === wanted)
  )
}

/** One of our layouts is to stand among other things in its places. */
function isForLayout(slide: Fields, design: NamedDesign): boolean {
  const { places } = slide
  if (!Array.isArray(places)) return !!design.slide && !!layoutToPlace(slide)
  return [slide, ...places].some(one => isRecord(one) && !!layoutToPlace(one))
}

/**
 * Its places besides the title's. What is drawn may stand in place of the only table or chart, and on a finished slide the
 * one with most words takes whatever people put under a title.
 */
function restIn({ places, slide }: NamedDesign, isDrawn: boolean): DesignPlace[] {
  const rest = places.filter(({ kind }) => kind !== 'title')
  if (rest.some(takesLayouts)) return rest
  const [drawn, ...others] = rest.filter(({ kind }) => kind === 'chart' || kind === 'table')
  const longest = rest.filter(({ kind }) => kind === 'text').toSorted((one, other) => other.letters - one.letters)[0]
  const isLong = !!slide && !!longest && longest.letters >= leastBody
  const body = isDrawn && drawn && others.length === 0 ? drawn : isLong ? longest : undefined
  return rest.map(place => (place === body ? { ...place, kind: 'content' } : place))
}

/** Letters of a place that is no label. */
const leastBody = 150

const hasOneContent = (places: DesignPlace[]) =>
  places.some(takesLayouts) && places.filter(({ kind }) => kind !== 'text').length === 1

/** Where slides go that name none: for a title, one large thing and perhaps small ones around it. */
export const usualDesign = (designs: NamedDesign[]) =>
  designs.find(
    ({ places, slide }) =>
      !slide && places.every(({ beside }) => !beside) && hasOneContent(places.filter(({ kind }) => kind !== 'title')),
  )

const takesLayouts = ({ kind }: DesignPlace) => kind === 'content' || kind === 'room'

/** What a slide says besides its content. */
const aside =
  /^(layout|type|design|places|name|title|subtitle|date|notes|speaker_notes|script|build|transition|background|template|look|footer|icons|(font_?)?size)$/i

/** One entry for each place. They come as a list, by names, or in the fields that other layouts have. */
function contentsOf(slide: Fields, places: DesignPlace[], staying: string[]): unknown[] {
  const written = given(slide, 'places', 'placeholders', 'contents')
  const { subtitle } = slide
  const listed = Array.isArray(written) ? written : []
  const first = subtitle && listed.length < places.length && !listed.includes(subtitle) ? [subtitle] : []
  const all = [...first, ...listed]
  const sides = sidesOf(slide)
  const rooms = places.filter(takesLayouts)
  if (sides && sides.length === rooms.length && !listed.some(isRecord))
    return places.map((place, i) => (takesLayouts(place) ? sides[rooms.indexOf(place)] : all[i]))
  // Another layout stands where a place was left for it, also unsaid at the end, or in the only one there is.
  const isUnsaid = all.length > 0 && all.length === places.length - 1
  const left = places.findIndex((place, i) => takesLayouts(place) && !all[i] && (i < all.length || isUnsaid))
  const isPlaced = layoutToPlace(slide) || layoutNamed(textOf(slide, 40, 'layout')) === 'quote'
  const said = Object.entries(slide).filter(([name]) => !aside.test(name))
  // Without anything of its own, that layout only says what is among the places.
  if (isPlaced && said.length > 0 && (left >= 0 || hasOneContent(places))) {
    const own = { layout: slide.layout, ...Object.fromEntries(said) }
    return left >= 0 ? all.toSpliced(left, 1, own) : [...all, own]
  }
  if (Array.isArray(written)) return withoutSpare(all, places, staying)
  if (isRecord(written) && !isContent(written)) return byName(written, places)
  if (written) return [written]
  if (present(slide, 'rows')) return [{ table: slide }]
  const others = Object.entries(slide).flatMap(([name, value]) => (aside.test(name) ? [] : piecesOf(name, value)))
  return [...first, ...others]
}

/** One "" too many, the house's name or a stamp was meant for what stays by itself. */
function withoutSpare(written: unknown[], places: DesignPlace[], staying: string[]): unknown[] {
  const kept = [...written]
  while (kept.length > places.length && kept.includes('')) kept.splice(kept.at(-1) === '' ? -1 : kept.indexOf(''), 1)
  const isThere = (content: unknown) => staying.some(words => words === content)
  const areWords = kept.every(content => typeof content === 'string' && content)
  const most = areWords ? places.filter(place => !keepsOwnPicture(place)).length : places.length
  while (kept.length > most && kept.some(isThere)) kept.splice(kept.findIndex(isThere), 1)
  return kept
}

/** What stands beside each other in another layout, each as a list under its heading. */
function sidesOf(slide: Fields): unknown[] | undefined {
  const { left, leftTitle, right, rightTitle, columns } = slide
  const layout = layoutNamed(textOf(slide, 40, 'layout'))
  const written =
    layout === 'comparison' && Array.isArray(columns)
      ? columns.filter(isRecord).map(({ heading, points }) => ({ heading, side: points }))
      : [
          { heading: leftTitle, side: left },
          { heading: rightTitle, side: right },
        ]
  if (layout !== 'comparison' && layout !== 'two-column') return undefined
  const sides = written.map(({ heading, side }) => {
    const points = isRecord(side) ? present(side, 'bullets', 'points', 'text') : side
    const head = textField(heading, 120).replaceAll('**', '')
    if (!head) return side
    return points && [`**${head}**`, ...listOf(points)]
  })
  return sides.every(Boolean) ? sides : undefined
}

/** Cards, figures and the like have several words each. */
function piecesOf(name: string, value: unknown): unknown[] {
  if (isContent({ [name]: value })) return [{ [name]: value }]
  const isOfRecords = Array.isArray(value) && value.every(entry => isRecord(entry) && !entry.sub)
  return isOfRecords ? value.flatMap(entry => Object.values(entry)) : [value]
}

const contentNames = ['chart', 'table', 'image', 'video', 'equation', 'bullets', 'text', 'caption', ...drawingKinds]

/** And not several things by their names, one of which may be "text". */
export function isContent(value: Fields): boolean {
  return (
    !!present(value, ...contentNames) &&
    Object.keys(value).every(name => [...contentNames, 'size', 'sizes'].includes(name))
  )
}

function byName(written: Fields, places: DesignPlace[]): unknown[] {
  const contents: unknown[] = places.map(() => undefined)
  for (const [name, value] of Object.entries(written)) {
    const wanted = bareLetters(name)
    const isFree = (i: number) => contents[i] === undefined
    const named = places.findIndex(({ prompt = '' }, i) => isFree(i) && bareLetters(prompt) === wanted)
    const at = named >= 0 ? named : places.findIndex((_, i) => isFree(i))
    if (at >= 0) contents[at] = value
    else contents.push(value)
  }
  return contents
}

function contentFor(written: unknown, place: DesignPlace | undefined, where: Place): ColumnContent {
  const isNothing = written === null || written === undefined || written === false
  if (isNothing || (typeof written !== 'object' && !asText(written).trim())) return {}
  if (isRecord(written) && Object.keys(written).length === 0) return {}
  const isId = place?.kind === 'picture' && /^@?[iv]\d+$/i.test(asText(written))
  const content = normalizeColumnContent(
    isId ? { [asText(written).match(/v/i) ? 'video' : 'image']: written } : underHeading(inOneText(written, place)),
    where,
  )
  const sizes = lineSizes(written)
  return sizes.some(Boolean) && sizes.length === content.bullets?.length ? { ...content, sizes } : content
}

/** Points that come with a heading stand under it. */
function underHeading(written: unknown): unknown {
  if (!isRecord(written)) return written
  const text = textOf(written, 200, 'title', 'heading')
  const sub = listOf(present(written, 'bullets', 'points', 'items'))
  return text && sub.length > 0 && sub.every(point => typeof point === 'string') ? [{ text, sub }] : written
}

/** An empty line among others parts them, which no list can say. */
function inOneText(written: unknown, place: DesignPlace | undefined): unknown {
  const isParted = Array.isArray(written) && written.slice(1, -1).some(line => line === '')
  const areLines = isParted && written.every(line => typeof line === 'string')
  return areLines && place?.kind === 'text' ? written.join('\n') : written
}

/** Single lines of a list may ask for larger letters. */
function lineSizes(written: unknown): (number | undefined)[] {
  const lines = isRecord(written) ? present(written, 'sizes', 'bullets') : written
  const sizeOf = (line: unknown) => letterSize(isRecord(line) ? line : { size: line })
  return Array.isArray(lines) ? lines.map(line => (typeof line === 'string' ? undefined : sizeOf(line))) : []
}

/** Letters may be larger than the design has them: in one place, or on the whole slide. */
function inSize(content: ColumnContent, ...written: Fields[]): ColumnContent {
  const size = written.map(letterSize).find(Boolean)
  if (size && content.table) return { ...content, table: { size, ...content.table } }
  return size && (content.text || content.bullets) ? { ...content, size } : content
}

function withoutEmptyEnd(contents: PlaceContent[]): PlaceContent[] {
  return contents.slice(0, contents.findLastIndex(content => !isEmpty(content)) + 1)
}
