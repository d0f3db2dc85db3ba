import { childOf, elementsOf } from '../../../../../shared/office/xml'
import { barsByLine, type DrawnNumbers, drawnNumbersIn, showsCount } from '../../../../../shared/slides/drawn-numbers'
import { showsShare } from '../../../../../shared/slides/drawn-rings'
import type { Box } from '../../../../../shared/slides/elements'
import { isOfficeIcon, showsOrnament } from '../../../../../shared/slides/old-pictures'
import { isStamp } from '../../../../../shared/slides/old-talk'
import { runsLeftwards } from '../../../../../shared/slides/paragraphs'
import type { TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { type DesignPlaceKind, keepsOwnPicture, type NamedDesign } from '../../../../../shared/slides/template-designs'
import { isLabelInDrawing } from '../drawing-labels'
import { handwriting } from './handwriting'
import { HousePictures, type ReadSlide } from './house-pictures'
import { isOnMost, type Leaf, leavesOf, treeOf } from './leaves'
import { officeAddresses } from './office-addresses'
import { iconsOfOldWords } from './old-icons'
import { isOfOneSize, isOnOwnPlate, isOrnament } from './ornaments'
import type { OwnSlides } from './own-slides'
import { inParts } from './parts-alike'
import {
  extentOf,
  isLongLine,
  lettersIn,
  lineOf,
  mostInTitle,
  type ReadPlace,
  withPlainNumbers,
  withSmallOnes,
} from './places'
import { withPeople } from './portraits'
import { isUnstyled } from './read-designs'
import { inReadingOrder } from './reading-order'
import { roundChartOn } from './round-charts'
import {
  houseWords,
  isCountedLine,
  isInMargin,
  isOftenAtFoot,
  isPageNumber,
  isRunningHead,
  isSignOfPart,
  isTabOfPart,
} from './standing-words'
import { unknownSigns } from './unknown-signs'

const most = 14

/** More of them, unlike each other, are the labels of a drawing or the cells of a table that somebody typed by hand. */
const mostPlaces = 15

/**
 * A finished deck may have all its looks on its slides, and layouts that are next to empty, or whose words have no look.
 * Its slides are then the designs: the model says what takes the place of their words.
 */
export function readSlideDesigns({ sheets, read, size }: OwnSlides): NamedDesign[] {
  if (!sheets.every(isUnstyled) && !isDrawnOnSlides(sheets, read)) return []
  return designsOn(read, size, sheets)
    .slice(0, most)
    .map(design => inParts(design, read, size))
    .map(design => (design.parts || design.places.length <= mostPlaces ? design : { ...design, isUntold: true }))
}

/**
 * Those alike are named once. `last`: the number of the last slide, where what lies at the edges frames the page, too, and
 * slides count each for itself.
 */
export function designsOn(
  read: ReadSlide[],
  size: TemplateParts['size'],
  sheets: TemplateDesign[],
  last = 0,
): NamedDesign[] {
  const pictures = new HousePictures(read, size, sheets, last)
  const house = houseWords(
    read.map(({ leaves }) => leaves),
    size,
  )
  const onAll = new Set(sheets.flatMap(wordsOnAll))
  const isPadded = read.some(({ leaves }, i) =>
    leaves.some(leaf => leaf.words.startsWith('0') && isPageNumber(leaf, i, read)),
  )
  const seen = new Set<string>()
  return read.flatMap(({ slide, leaves }, i): NamedDesign[] => {
    const others = read.flatMap(other => (other.slide === slide ? [] : [other.leaves]))
    const isKnown = (leaf: Leaf) =>
      leaf.picture === undefined ||
      pictures.has(leaf, i) ||
      (isRepeated(leaf) &&
        (isOnOwnPlate(leaf, leaves) || (!isBesideOthers(leaf) && pictures.isThingOfHouse(leaf, i)))) ||
      (last > 0 && isOrnament(leaf, leaves, slide.rels))
    // Among what a slide says, as over a column, it is a word like others.
    const isOuter = i === 0 || i === read.length - 1
    const offices = i === read.length - 1 ? officeAddresses(leaves) : []
    const isKept = (leaf: Leaf) =>
      leaf.kind === 'words'
        ? offices.includes(leaf) ||
          (house.has(leaf.words) && (isOuter || isInMargin(leaf, size))) ||
          (onAll.has(leaf.words) && isInMargin(leaf, size)) ||
          (isOuter && (pictures.isInLogo(leaf, i) || isLabelInDrawing(leaf, leaves, others, size)))
        : ['drawn', 'picture'].includes(leaf.kind) && isKnown(leaf)
    const isRepeated = (leaf: Leaf) => pictures.isSmall(leaf) && pictures.timesOf(leaf, i) > 1
    const isBesideOthers = (leaf: Leaf) =>
      leaves.some(one => one.kind === 'picture' && !isRepeated(one) && isOfOneSize(leaf, one))
    // Beside another picture of its size, one would leave a hole.
    const isInRow = (leaf: Leaf) =>
      leaves.some(one => one.kind === 'picture' && !isKept(one) && !isRepeated(one) && isOfOneSize(leaf, one))
    const isStamped = (leaf: Leaf) =>
      leaf.kind === 'picture'
        ? isRepeated(leaf) && !isInRow(leaf) && !isOfficeIcon(leaf.told)
        : leaf.isAslant && isStamp(leaf.words)
    // What stood at the foot of the old talk, and words on its photographs.
    const isGone = (leaf: Leaf) =>
      // New slides fill the layout's places there themselves.
      (leaf.isAtFoot && leaf.isPlaced) ||
      isSignOfPart(leaf, leaves, others) ||
      (!isKept(leaf) &&
        ((last > 0 && isRunningHead(leaf, others, size)) ||
          isTabOfPart(leaf, others, size) ||
          leaf.isAtFoot ||
          (isInMargin(leaf, size) && isCountedLine(leaf, others)) ||
          isStamped(leaf) ||
          (leaf.kind === 'words' && !isKnown(leaf))))
    const written = handwriting(leaves, others, size)
    const signs = [...iconsOfOldWords(leaves, others, size), ...unknownSigns(leaves, slide.rels, size, last > 0)]
    const isSaid = (order: number) =>
      written.includes(order) || (!!leaves[order] && pictures.isInLogo(leaves[order], i))
    const icons = signs.filter(order => !isSaid(order))
    // Pasted by mistake, and too small for anybody to see.
    const isSpeck = ({ kind, isPlaced, box }: Leaf) =>
      kind === 'picture' && !isPlaced && Math.max(box.w, box.h) < 0.01 * size.cx
    const gone = leaves.flatMap((leaf, order) =>
      isGone(leaf) || isSpeck(leaf) || icons.includes(order) || written.includes(order) ? order : [],
    )
    const number = leaves.findIndex(leaf => isPageNumber(leaf, i, read))
    const isLargeAndTold = ({ kind, told, box }: Leaf) =>
      kind === 'picture' && !!told && box.w * box.h > 0.1 * size.cx * size.cy
    // Amid the talk, another may stand in its place.
    const staysAsItIs = (leaf: Leaf) => isKept(leaf) && (isOuter || !isLargeAndTold(leaf) || showsOrnament(leaf.told))
    const found = leaves.flatMap((leaf, order) =>
      staysAsItIs(leaf) || gone.includes(order) || order === number
        ? []
        : placeOf(leaf, order, size, isKept(leaf) ? slide.rels[leaf.picture ?? ''] : pictures.partOfPage(leaf, i)),
    )
    const roundChart = roundChartOn(slide)
    const places = withPlainNumbers(withPeople(found, size)).map(place =>
      place.kind === 'chart' && roundChart ? { ...place, roundChart, extent: extentOf(place.box, size) } : place,
    )
    const largest = titleAmong(places, size)
    const title = largest && !last && isHeadOfPart(largest, places, size) ? titleOver(largest, places, size) : largest
    const isLeftwards = runsLeftwards(leaves.map(({ words }) => words).join(' '))
    const below = places.filter(place => place !== title && !keepsOwnPicture(place))
    const drawn = drawnNumbersIn(
      leaves,
      places.map(({ order }) => order),
    )
    // What stands on each page, as the company's name at its foot, is no part of what this one says.
    const onEach = below.filter(({ order }) => {
      const leaf = leaves[order]
      return !!leaf && (isOftenAtFoot(leaf, others, size) || isOnMost(leaf, others, size))
    })
    const said = below.filter(place => !onEach.includes(place))
    const inOrder = downBars(inReadingOrder(said, isLeftwards), drawn)
    const rest = [
      ...inOrder,
      ...inReadingOrder(onEach, isLeftwards),
      ...places.filter(({ housePicture }) => housePicture),
      ...inOrder.flatMap(({ order }) => places.filter(({ person }) => person?.order === order)),
    ]
    const look = JSON.stringify(
      rest.map(({ kind, box }) => [kind, ...Object.values(box).map(at => Math.round(at / 3e5))]),
    )
    if (!largest || rest.length > 24 || (!last && seen.has(look))) return []
    seen.add(look)
    const all = title ? [{ ...title, kind: 'title' as const, letters: lettersOfTitle(title) }, ...rest] : rest
    const isShown = (leaf: Leaf, order: number) => isLargeAndTold(leaf) && ![...gone, ...orderOf(all)].includes(order)
    const shows = leaves.flatMap((leaf, order) =>
      isShown(leaf, order) ? { said: leaf.told, picture: slide.rels[leaf.picture ?? ''] ?? '' } : [],
    )
    const says = leaves.flatMap(leaf => (leaf.kind === 'words' && isKept(leaf) ? leaf.words : []))
    const hasRoomForTitle = !title && leaves.every(({ box }) => box.y > 0.15 * size.cy)
    return [
      {
        name: `slide ${i + 1}`,
        part: slide.layout,
        slide: slide.part,
        ...(gone.length > 0 && { gone }),
        ...(icons.length > 0 && { oldIcons: icons, ...(areLines(icons, leaves) && { hasLineIcons: true }) }),
        ...(hasRoomForTitle && { hasRoomForTitle }),
        ...(drawn && { drawn }),
        ...(shows.length > 0 && { shows }),
        ...(says.length > 0 && { says }),
        ...((showsPalette(leaves) || showsOtherNumbers(leaves, drawn)) && { isUntold: true }),
        places: withSmallOnes(all, size).map(({ box: _, size: __, isOwn: ___, ...place }) => place),
        ...(number >= 0 && { number: { order: number, isPadded } }),
      },
    ]
  })
}

const orderOf = (places: ReadPlace[]) => places.map(({ order }) => order)

/** A cover or a last page that hides what its master writes on each page may have it again. */
const wordsOnAll = ({ master }: TemplateDesign) =>
  leavesOf(treeOf(master.xml)).flatMap(({ words, isPlaced }) => (words && !isPlaced ? words : []))

/** Numbers stand further left or right at the ends of bars below each other, and are read downwards. */
function downBars(places: ReadPlace[], { bars = [], isStack, isUpright }: Partial<DrawnNumbers> = {}): ReadPlace[] {
  return (isStack || isUpright ? [] : barsByLine(bars)).reduce((all, line) => {
    const down = line.flatMap(bar => all.find(({ order }) => order === bar.place) ?? [])
    const rest = down.values()
    return all.map(place => (down.includes(place) ? (rest.next().value ?? place) : place))
  }, places)
}

/** The house's colours with their codes are for who draws its slides: a talk in all of them at once would be too much. */
const showsPalette = (leaves: Leaf[]) => leaves.filter(({ words }) => /#[\dA-F]{6}\b/i.test(words)).length >= 3

/** Most of their strokes are. */
function areLines(icons: number[], leaves: Leaf[]): boolean {
  const isLine = ({ kind, fill, paint }: Leaf) => kind === 'drawn' && !fill && !/(grad|patt|blip)Fill/.test(paint)
  return icons.filter(order => leaves[order] && isLine(leaves[order])).length > icons.length / 2
}

/** What nobody knows how to draw for new ones. */
const showsOtherNumbers = (leaves: Leaf[], { counted, rings, hasOthers }: Partial<DrawnNumbers> = {}) =>
  !!hasOthers || (!counted && showsCount(leaves)) || (!rings && showsShare(leaves))

/** New ones may be as long as the company's own was there. */
function lettersOfTitle({ letters, prompt = '' }: ReadPlace): number {
  const { length } = prompt
  return Math.max(Math.min(letters, mostInTitle), length > 40 ? 10 * Math.floor(length / 10) : length)
}

/** What fills none of its places. */
export const countDrawn = (xml: string) =>
  elementsOf(treeOf(xml)).filter(
    shape =>
      /^p:(sp|pic|cxnSp|grpSp)$/.test(shape.name) && !elementsOf(shape).some(head => childOf(head, 'p:nvPr', 'p:ph')),
  ).length

/** Nearly nothing is drawn on the layouts that the slides are bound to, and much on the slides. */
function isDrawnOnSlides(sheets: TemplateDesign[], read: ReadSlide[]): boolean {
  if (read.length < 4) return false
  const drawnUnder = read.map(({ slide }) => {
    const sheet = sheets.find(({ layouts }) => layouts.some(({ part }) => part === slide.layout))
    const layout = sheet?.layouts.find(({ part }) => part === slide.layout)
    return sheet && layout ? countDrawn(sheet.master.xml) + countDrawn(layout.xml) : 0
  })
  const drawn = read.map(({ leaves }) => leaves.filter(({ kind }) => kind === 'drawn' || kind === 'picture').length)
  const middle = (counts: number[]) => counts.toSorted((a, b) => a - b)[Math.floor(counts.length / 2)] ?? 0
  return middle(drawnUnder) === 0 && middle(drawn) >= 2
}

function placeOf(
  { kind, box, words, lines, size, isTitle, isPlaced, isOneOfTitles, isRound, told, endsApart }: Leaf,
  order: number,
  page: TemplateParts['size'],
  housePicture: string | undefined,
): ReadPlace[] {
  if (kind === 'drawn') return []
  const count = (signs: RegExp) => words.match(signs)?.length ?? 0
  const isNumber = words.length <= 8 && count(/\d/g) > 0 && count(/\d/g) >= count(/\p{L}/gu)
  const kinds: Record<string, DesignPlaceKind> = {
    words: isTitle ? 'title' : isNumber && size >= 1600 ? 'figure' : 'text',
  }
  const known = kinds[kind] ?? (kind as DesignPlaceKind)
  const room = isRound ? withinRound(box, lines, size) : box
  const letters = lettersIn(known === 'figure' ? lineOf(room, size) : room, size, words)
  return [
    {
      kind: known,
      order,
      // Which words stay on one line says nothing of new ones.
      prompt: kind === 'words' ? lines.replaceAll('\u00a0', ' ') : undefined,
      letters,
      ...(known === 'text' && endsApart && { endsApart }),
      ...(known === 'text' && isLongLine(box, size, letters) && { isLine: true }),
      ...(kind === 'picture' && { extent: extentOf(box, page), ...(isRound && { isRound }) }),
      ...(housePicture
        ? { housePicture, prompt: told || undefined }
        : kind !== 'words' && box.w * box.h > 0.08 * page.cx * page.cy && { isNeeded: true }),
      ...(isPlaced && !isTitle && !isOneOfTitles && { isOfLayout: true }),
      box,
      size,
      isOwn: true,
    },
  ]
}

/** On a disc, a label has as many lines as the old one. */
function withinRound(box: Box, lines: string, size: number): Box {
  const [inside, em] = [0.7, size * 127]
  return { ...box, w: inside * box.w, h: Math.min(inside * box.h, 1.25 * em * lines.split('\n').length) }
}

/** Of several parts alike, the first begins with the largest words that a slide without a title has. */
function isHeadOfPart(title: ReadPlace, places: ReadPlace[], { cx, cy }: TemplateParts['size']): boolean {
  const isAlike = ({ kind, size, box }: ReadPlace) =>
    kind === 'text' &&
    size === title.size &&
    Math.abs(box.w - title.box.w) < 0.02 * cx &&
    Math.abs(box.h - title.box.h) < 0.02 * cy
  return title.kind !== 'title' && places.some(other => other !== title && isAlike(other))
}

/** What heads the parts may be larger than the title over them. */
function titleOver(head: ReadPlace, places: ReadPlace[], size: TemplateParts['size']): ReadPlace | undefined {
  const isOver = ({ kind, box, size: own }: ReadPlace) =>
    kind === 'text' && own > 0.4 * head.size && box.y + box.h < head.box.y + 0.02 * size.cy
  const title = titleAmong(places.filter(isOver), size)
  return title && !isHeadOfPart(title, places, size) ? title : undefined
}

/** The largest words that aren't a number, in the upper part if there are any. */
function titleAmong(places: ReadPlace[], { cy }: TemplateParts['size']): ReadPlace | undefined {
  const own = places.find(({ kind }) => kind === 'title')
  if (own) return own
  const likely = places.filter(({ kind, prompt = '' }) => kind === 'text' && /\p{L}{2}/u.test(prompt))
  const upper = likely.filter(({ box }) => box.y + box.h / 2 < 0.25 * cy && box.h > 0.03 * cy)
  const largest = (among: ReadPlace[]) => among.toSorted((one, other) => other.size - one.size)[0]
  const [above, all] = [largest(upper), largest(likely)]
  return above && all && all.size < 1.5 * above.size ? above : all
}
