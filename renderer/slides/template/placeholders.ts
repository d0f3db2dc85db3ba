import { bulletGlyph, isSignFont } from '../../../shared/office/bullet-glyph'
import { isOfficeBlue } from '../../../shared/slides/colors'
import type { Box, BulletMark, SlideElement, TextPlace } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import type { FrameBox, TemplateFaces } from '../../../shared/slides/template-frames'
import { areaOf, bottomOf, boxOf, limited, overlapOf, rightOf, seenBox, spanOf } from '../layouts/pieces/geometry'
import { houseField } from '../layouts/pieces/plates'
import { numbersAlone } from '../layouts/values/title-count'
import { colorChild } from './drawing/colors'
import { fillChild, pictureIn, shadowOfLetters } from './drawing/paint'
import { mappingAround, nodeBox, type Placement } from './drawing/placement'
import { roomInShape } from './drawing/room-in-shape'
import { shapeElement } from './drawing/shapes'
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
} from './drawing/text'
import type { PartContext } from './drawing/theme'
import { inkBelowHeads } from './ink-below-heads'
import {
  attribute,
  child,
  children,
  descendants,
  firstOf,
  flag,
  type Node,
  placeholderMark,
  rootOf,
  share,
  whole,
} from './nodes'

/** A shape that is a place for content. */
export interface Placeholder {
  type: string
  idx: string
  sp: Element
}

const bodyTypes = ['body', 'obj', 'subTitle']

export const smallestBox = { w: 20, h: 12 }

export function placeholderOf(sp: Element): Placeholder | undefined {
  const mark = placeholderMark(sp)
  return mark && { type: attribute(mark, 'type') ?? 'body', idx: attribute(mark, 'idx') ?? '', sp }
}

export function placeholdersOf(tree: Node): Placeholder[] {
  return children(tree, 'sp').flatMap(sp => placeholderOf(sp) ?? [])
}

/** The places for the number. Some houses have it in the one for the day, before which others are spare. */
export function numberPlaces(placeholders: Placeholder[]): Placeholder[] {
  return [...placeholders.filter(isDayCounted), ...placeholders.filter(({ type }) => type === 'sldNum')]
}

export function datePlaces(placeholders: Placeholder[]): Placeholder[] {
  return placeholders.filter(one => one.type === 'dt' && !isDayCounted(one))
}

const isDayCounted = ({ type, sp }: Placeholder) =>
  type === 'dt' && descendants(sp, 'fld').some(field => attribute(field, 'type') === 'slidenum')

/**
 * What a layout's placeholder leaves unsaid, the master's placeholder of its kind says, and then the master's style. `at`:
 * where it stands, if it is in a group.
 */
export function placeholderBox(
  { type, sp }: Placeholder,
  ofMaster: Placeholder[],
  context: PartContext,
  at?: Box & Partial<Placement>,
): FrameBox | undefined {
  const kind = titleTypes.includes(type) ? 'title' : bodyTypes.includes(type) ? 'body' : undefined
  const shapes = [sp, ofMaster.find(one => one.type === (kind ?? type))?.sp]
  const box = at ?? firstOf(shapes, shape => nodeBox(shape, mappingAround(shape, context.k)))
  if (!box) return undefined
  const bodies = shapes.map(shape => child(shape, 'txBody', 'bodyPr'))
  const levels = [
    ...shapes.map(shape => child(shape, 'txBody', 'lstStyle', 'lvl1pPr')),
    child(context.textStyles, `${kind ?? 'other'}Style`, 'lvl1pPr'),
  ]
  const paragraph = child(sp, 'txBody', 'p')
  const words = children(paragraph, 'r', 'fld')[0]
  // LibreOffice writes no styles: a title looks as the master's sample words do, anything else as its empty paragraph.
  const isUnstyled = kind === 'title' && !words && !context.textStyles
  const sample = isUnstyled ? child(shapes[1], 'txBody', 'p') : undefined
  const runs = [
    child(words, 'rPr'),
    ...levels.map(level => child(level, 'defRPr')),
    child(sample, 'r', 'rPr'),
    child(paragraph, 'endParaRPr'),
    child(shapes[1], 'txBody', 'p', 'r', 'rPr'),
  ]
  const color = firstOf(runs, run => colorOf(run, context))
  const outline = firstOf(shapes, shape => child(shape, 'spPr', 'prstGeom'))
  const inside = insideInsets(roomInShape(box, outline), bodies, context, smallestBox)
  return {
    ...asWordsRun(inside, bodies),
    ...(kind !== 'body' && box.rot && { turn: box.rot }),
    size: firstOf(runs, run => sizeOf(run, context)),
    color: kind === 'body' ? inkBelowHeads(color, context) : color,
    bold: firstOf(runs, boldOf),
    italic: firstOf(runs, run => flag(run, 'i')),
    pitch: firstOf(levels, level => share(child(level, 'lnSpc', 'spcPct'), 'val') || undefined),
    caps: firstOf(runs, capsOf),
    highlight: firstOf(runs, run => highlightOf(run, context)) || undefined,
    face: facesOf(runs, context),
    align: firstOf(bodies, isCentred) ? 'c' : (firstOf([child(sample ?? paragraph, 'pPr'), ...levels], alignOf) ?? 'l'),
    anchor: firstOf(bodies, anchorOf) ?? (kind === 'title' ? 'middle' : 'top'),
  }
}

/** Chinese or Japanese words may run from top to bottom in a narrow box: it is that of lines which are turned. */
export function asWordsRun(inside: Box, bodies: Node[]): Pick<FrameBox, keyof Box | 'turn' | 'downwards'> {
  const isDownwards = firstOf(bodies, body => attribute(body, 'vert')) === 'eaVert' && inside.h > inside.w
  return isDownwards ? { ...seenBox({ ...inside, turn: 90 }), turn: 90, downwards: true } : inside
}

/** The mark of points of which these say something, the nearest first. `usual` stands for what is none of its own. */
export function markFrom(
  levels: Node[],
  usual: string,
  pal: PartContext['pal'],
  relsOf: (sign: Node) => PartContext['rels'],
): BulletMark | undefined {
  const sign = signOf(levels)
  const face = firstOf(levels, level => attribute(child(level, 'buFont'), 'typeface')) ?? ''
  const char = attribute(sign, 'char') ?? ''
  const text = bulletGlyph(char, face)
  const size = firstOf(levels, level => child(level, 'buSzPct'))
  const scale = size ? limited(share(size, 'val'), 0.5, 1.2) : 1
  const part = pictureIn(sign, relsOf(sign))
  if (sign?.localName === 'buBlip' && part) return { text: usual, scale, picture: { part, src: '' } }
  const color = colorChild(
    firstOf(levels, level => children(level, 'buClr', 'buClrTx')[0]),
    pal,
  )?.c
  const chosen = isOfficeBlue(color) ? undefined : color
  if (text === '•' || !isSign.test(text)) return chosen ? { text: usual, scale: 1, color: chosen } : undefined
  return { text, scale, color: chosen, ...(isSignFont(face) && { sign: { char, font: face } }) }
}

const signOf = (levels: Node[]) =>
  firstOf(levels, level => children(level, 'buNone', 'buAutoNum', 'buChar', 'buBlip')[0])

/** Neither a letter nor what stands for a sign that got lost. */
const isSign = /^[^\p{L}\p{N}\p{C}\ufffd]$/u

/**
 * What points and sub-points inherit in a layout's place, the nearest first. Where the first level is for sentences, points
 * are the next one.
 */
function pointLevels(body: Placeholder | undefined, ofMaster: Placeholder[], { textStyles }: PartContext): Node[][] {
  const shapes = [body?.sp, ofMaster.find(({ type }) => type === 'body')?.sp]
  const [first = [], ...others] = [1, 2, 3].map(level => {
    const name = `lvl${level}pPr`
    return [...shapes.map(shape => child(shape, 'txBody', 'lstStyle', name)), child(textStyles, 'bodyStyle', name)]
  })
  const isForSentences = signOf(first)?.localName === 'buNone' && signOf(others[0] ?? [])?.localName === 'buChar'
  return isForSentences ? others : [first, ...others.slice(0, 1)]
}

/** The bullets of points and sub-points. None where these have no colour and are the usual ones, or numbers. */
export function marksOf(
  body: Placeholder | undefined,
  ofMaster: Placeholder[],
  context: PartContext,
  relsOfMaster: PartContext['rels'],
): (BulletMark | undefined)[] {
  const relsOf = (sign: Node) => (body?.sp.contains(sign ?? null) ? context.rels : relsOfMaster)
  return pointLevels(body, ofMaster, context).map((levels, i) =>
    markFrom(levels, i === 0 ? '•' : '–', context.pal, relsOf),
  )
}

/** From a bullet to the words after it, as a share of their size. */
export function bulletRoom(body: Placeholder | undefined, ofMaster: Placeholder[], context: PartContext): number {
  const [levels = []] = pointLevels(body, ofMaster, context)
  const hangs = -(firstOf(levels, level => whole(level, 'indent')) ?? 0) * context.k
  return hangs / (firstOf(levels, level => sizeOf(child(level, 'defRPr'), context)) ?? Infinity)
}

/** How a place is filled and outlined: in part the layout may say it, in part the master. */
export function plateOf(
  place: Placeholder,
  ofMaster: Placeholder[],
  context: PartContext,
  isFilled = true,
): SlideElement | undefined {
  const kind = titleTypes.includes(place.type) ? 'title' : place.type
  const shapes = [place.sp, ofMaster.find(({ type }) => type === kind)?.sp]
  const box = firstOf(shapes, shape => nodeBox(shape, mappingAround(shape, context.k)))
  const plate = place.sp.cloneNode(true) as Element
  const from = (read: (spPr: Node) => Node) => firstOf(shapes, shape => read(child(shape, 'spPr')))
  const said = [
    from(spPr => children(spPr, 'prstGeom', 'custGeom')[0]) ?? rootOf('<prstGeom prst="rect"/>'),
    from(spPr => (isFilled ? fillChild(spPr) : undefined)),
    from(spPr => child(spPr, 'ln')),
  ]
  child(plate, 'spPr')?.replaceChildren(...said.flatMap(node => node?.cloneNode(true) ?? []))
  const field = box && !box.rot && shapeElement(plate, box, context)
  return field ? { ...field, name: houseField } : undefined
}

/** The layout's placeholders for words, with what those on a slide inherit: other than sample words, these aren't. */
export function textPlacesOf(placeholders: Placeholder[], ofMaster: Placeholder[], context: PartContext): TextPlace[] {
  return placeholders.flatMap(placeholder => {
    const { type, idx, sp } = placeholder
    if (!titleTypes.includes(type) && !(bodyTypes.includes(type) && isLevel(placeholder))) return []
    const kind = titleTypes.includes(type) ? 'title' : 'body'
    const shapes = [sp, ofMaster.find(one => one.type === kind)?.sp]
    const place = firstOf(shapes, shape => nodeBox(shape, mappingAround(shape, context.k)))
    const levels = [
      ...shapes.map(shape => child(shape, 'txBody', 'lstStyle', 'lvl1pPr', 'defRPr')),
      child(context.textStyles, `${kind}Style`, 'lvl1pPr', 'defRPr'),
    ]
    const look = {
      box: place?.rot ? undefined : boxOfPlace(placeholder, ofMaster, context),
      align: firstOf(levels, level => alignOf(level?.parentElement ?? undefined)),
      size: firstOf(levels, level => sizeOf(level, context)),
      color: firstOf(levels, level => colorOf(level, context)),
      bold: firstOf(levels, boldOf) ?? false,
      highlight: firstOf(levels, level => highlightOf(level, context)) || undefined,
      casts: shadowOfLetters(levels, context),
      face: facesOf(levels, context),
    }
    return [{ type: attribute(placeholderMark(sp), 'type'), idx: idx || undefined, look }]
  })
}

/** As one block in the middle of the box, whatever its lines do. */
const isCentred = (settings: Node) => flag(settings, 'anchorCtr')

function facesOf(levels: Node[], context: PartContext): TemplateFaces {
  const face = (script: 'latin' | 'ea') => firstOf(levels, level => faceOf(level, script, context))
  return { latin: face('latin'), ea: face('ea') }
}

function boxOfPlace(placeholder: Placeholder, ofMaster: Placeholder[], context: PartContext): Box | undefined {
  const box = placeholderBox(placeholder, ofMaster, context)
  return box && boxOf(box)
}

export interface Places {
  title?: FrameBox
  /** All places for content as one. */
  body?: FrameBox
  sub?: FrameBox
  /** For the number of a section: its words are much larger than the title, or a number that its designer wrote there. */
  mark?: FrameBox
}

/** A remark below a title that has a column of its own beside the content. */
const isUnderSideTitle = (box: FrameBox, title: FrameBox, content: FrameBox) =>
  areaOf(box) < areaOf(content) &&
  Math.max(rightOf(title), rightOf(box)) <= content.x &&
  bottomOf(title) > content.y &&
  box.y >= bottomOf(title)

export function placesOf(
  placeholders: Placeholder[],
  page: Box,
  type: string,
  boxOf: (placeholder: Placeholder) => FrameBox | undefined,
): Places {
  const level = placeholders.filter(isLevel)
  const isSeen = (box: FrameBox) => isOnPage(box, page)
  const boxes = (...types: string[]) =>
    level.filter(({ type }) => types.includes(type)).flatMap(one => boxOf(one) ?? [])
  const [titles, places] = [boxes(...titleTypes), boxes('body', 'obj', 'tbl', 'chart').filter(isSeen)]
  const own = titles.find(isSeen)
  // Who hides the title beside the page has a place for large words do its work.
  const title = own ?? (titles.length > 0 ? places.toSorted((a, b) => (b.size ?? 0) - (a.size ?? 0))[0] : undefined)
  const said = level.map(one => ({ ...boxOf(one), isCount: places.length < 3 && saysNumber(one), words: saidIn(one) }))
  const saidAt = ({ x, y }: FrameBox) => said.find(one => x === one.x && y === one.y)
  const isMark = (box: FrameBox) => (box.size ?? 0) > 1.4 * (title?.size ?? 40) || !!saidAt(box)?.isCount
  const marks = places.filter(box => box !== title && isMark(box)).map(box => ({ ...box, words: saidAt(box)?.words }))
  const others = places.filter(box => box !== title && !isMark(box))
  const contents = others.filter(box => !title || !others.some(other => isUnderSideTitle(box, title, other)))
  const largest = Math.max(0, ...contents.map(areaOf))
  // A page for a title alone may have its topic over that, a line under it and a source at the foot.
  const isForTitle = type === 'titleOnly' && contents.every(({ h }) => h < 0.1 * page.h)
  return {
    title,
    // Small ones are for a source, a footnote or a line under the title.
    body: isForTitle ? undefined : spanOf(contents.filter(box => areaOf(box) >= 0.25 * largest)),
    sub: boxes('subTitle').find(isSeen),
    // Several are for figures.
    mark: marks.length === 1 ? marks[0] : undefined,
  }
}

const saidIn = ({ sp }: Placeholder) => linesIn(child(sp, 'txBody')).join('').trim()

/** "1", "02." or "Part 3". */
function saysNumber(place: Placeholder): boolean {
  const said = saidIn(place)
  return /^\p{Nd}{1,2}\.?$/u.test(said) || numbersAlone(said).some(({ before }) => !!before)
}

/** Only on a cover words may run downwards: points have to be level. */
function isLevel({ type, sp }: Placeholder): boolean {
  const direction = attribute(child(sp, 'txBody', 'bodyPr'), 'vert') ?? ''
  return !/vert|270/i.test(direction) || (direction === 'eaVert' && ['ctrTitle', 'subTitle'].includes(type))
}

/** Most of it is: what lies beside the page is never seen. */
export function isOnPage(box: FrameBox, page: Box): boolean {
  const seen = seenBox(box)
  return areaOf(overlapOf(seen, page)) > 0.5 * areaOf(seen)
}
