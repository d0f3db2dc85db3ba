/*
 * Reads the texts on an old cover and tells which of their lines are the title, an occasion, a
 * speaker or a house, with their looks and distances. Shapes become measured lines, a title is
 * picked among these by size, and then lines that look alike are joined to parts. The title has to
 * be picked before that, as it is later found again as the very same object. The parts are handed
 * out only where the title shares its text with other facts, or where a picture stands between the
 * remaining texts. A separate check judges from words alone whether a slide opens a talk.
 */
import type { Box } from '../../../../../shared/slides/elements'
import { namesHouse, speaks } from '../../../../../shared/slides/names'
import { event, isMeeting, isOfOneDay } from '../../../../../shared/slides/old-talk'
import { footTypes, titleTypes } from '../../../../../shared/slides/own-layouts'
import type { TemplatePart } from '../../../../../shared/slides/template'
import type { CoverFact, CoverPart, CoverText, FrameBox } from '../../../../../shared/slides/template-frames'
import { bottomOf, rightOf, sum } from '../../../layouts/pieces/geometry'
import { nodeBox, slideMapping } from '../../drawing/placement'
import {
  alignOf,
  anchorOf,
  boldOf,
  capsOf,
  colorOf,
  faceOf,
  insideInsets,
  pageColors,
  sizeOf,
  textOf,
} from '../../drawing/text'
import type { PartContext } from '../../drawing/theme'
import type { TemplateLayout } from '../../layouts'
import { child, children, descendants, firstOf, flag, type Node, rootOfSlide, share, whole } from '../../nodes'
import { placeholderOf, smallestBox } from '../../placeholders'
import type { ExampleSlide } from '../example-slide'
import { isHouseMark, spokenBy } from './old-words'

/**
 * One row as it is typed, so a paragraph with a line break in it gives two.
 */
interface Line {
  text: string
  look: CoverPart['look']
  /** Free above it, within the text. */
  above: number
  /** After a free line. */
  isApart: boolean
}

interface Written {
  box: FrameBox
  lines: Line[]
  isTitle: boolean
}

/**
 * What people wrote on their cover by hand, where a single text has several looks, as a title, an occasion and a speaker
 * do. None where places tell all.
 */
export function coverTexts(slide: TemplatePart, layout: TemplateLayout): CoverText[] | undefined {
  // The shapes are the slide's own, so its relations take the place of the layout's.
  const context = { ...layout.context, rels: slide.rels }
  const tree = child(rootOfSlide(slide), 'cSld', 'spTree')
  // An emblem may be an embedded file.
  if (!tree || ['tbl', 'chart'].some(name => descendants(tree, name).length > 0)) return undefined
  // Shapes within groups aren't read here, while tables, charts and bullets are looked for at any
  // depth.
  const all = children(tree, 'sp').flatMap(shape => writtenOn(shape, layout, context) ?? [])
  const written = all.filter(
    ({ box, lines }) => !isHouseMark(lines.map(({ text }) => text).join(' '), box, context.page),
  )
  const isList = descendants(tree, 'txBody').some(body => descendants(body, 'buChar').length > 1)
  const lines = written.flatMap(text => text.lines)
  if (isList || lines.length < 3 || lines.length > 14) return undefined
  // A title's placeholder decides only if there is exactly one with words in it. With none or
  // several, the largest line of the whole cover is the title.
  const own = written.filter(({ isTitle }) => isTitle)
  // There is always a line to measure here: a text without lines has been dropped, and fewer than
  // three lines in all have ended the search.
  const largest = Math.max(...(own.length === 1 ? own : written).flatMap(text => text.lines.map(sizeOfLine)))
  const title = (own.length === 1 ? own : written)
    .flatMap(text => text.lines)
    .find(line => sizeOfLine(line) === largest)
  const texts = written.map(({ box, lines }) => ({ box, parts: partsOf(lines, title) }))
  // Where the title has a text for itself, there are places for the rest.
  const beside = texts.find(({ parts }) => parts.some(tellsOf('title')))?.parts ?? []
  // Boxes of the texts that have nothing of the title in them.
  const others = texts.flatMap(({ box, parts }) => (parts.some(tellsOf('title')) ? [] : box))
  // What is nearly as large as the title goes on with it, and names nobody.
  const isSmall = ({ look }: CoverPart) => (look.size ?? 0) < 0.75 * largest
  // With a title of 40, a line of 24 below it counts if it tells of a speaker or an occasion, but
  // one of 30 doesn't, as it isn't less than 0.75 * 40.
  const isMixed = beside.filter(isSmall).some(tellsOf('speaker', 'occasion'))
  return isMixed || (own.length === 1 && areParted(others, tree, context)) ? texts : undefined
}

/** An emblem stands between them: one place for all would lie on that. */
function areParted(texts: Box[], tree: Element, { k }: PartContext): boolean {
  return children(tree, 'pic')
    .flatMap(picture => nodeBox(picture, slideMapping(k)) ?? [])
    .some(({ x, y, w, h }) => {
      // Only texts that reach beyond the picture on both sides are in its column.
      const inColumn = texts.filter(text => text.x < x && rightOf(text) > x + w)
      // They may overlap the picture by 12. For one from 200 down to 260, a text that ends at 210
      // is above it and one that begins at 250 is below it.
      return inColumn.some(text => bottomOf(text) <= y + 12) && inColumn.some(text => text.y >= y + h - 12)
    })
}

/** However much it says of its occasion and its speakers, in a few texts. */
export function opensTalk({ xml }: TemplatePart, { pieces }: ExampleSlide): boolean {
  // Lines follow each other without a space.
  const texts = pieces.flatMap(({ words }) => words.map(({ text }) => text.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')))
  // Bullets are counted over the whole slide here, not within one text as for the cover's texts.
  const isList = (xml.match(/<a:buChar\b/g) ?? []).length > 1
  return !isList && texts.length <= 6 && texts.join('').length <= 450 && texts.some(isOfOneDay)
}

const tellsOf =
  (...facts: CoverFact[]) =>
  ({ tells }: CoverPart) =>
    facts.some(fact => tells.includes(fact))

const sizeOfLine = ({ look }: Line) => look.size ?? 0

/**
 * Nothing comes back for a footer's place, a turned shape, a text without words, or a shape that
 * has no box of its own and none from the layout. Insets are taken off only from a box of its own;
 * the layout's is used as it stands.
 */
function writtenOn(shape: Element, layout: TemplateLayout, context: PartContext): Written | undefined {
  const place = placeholderOf(shape)
  if (footTypes.includes(place?.type ?? '')) return undefined
  const inherited = place && layout.near(place)
  const body = child(shape, 'txBody')
  const settings = child(body, 'bodyPr')
  const own = nodeBox(shape, slideMapping(context.k))
  const box = own ? insideInsets(own, [settings], context, smallestBox) : inherited
  const lines = linesIn(body, inherited, context)
  if (!box || own?.rot || lines.length === 0) return undefined
  const anchor = anchorOf(settings) ?? inherited?.anchor ?? 'top'
  return { box: { ...box, anchor }, lines, isTitle: titleTypes.includes(place?.type ?? '') }
}

function linesIn(body: Node, inherited: FrameBox | undefined, context: PartContext): Line[] {
  // Without a size from the layout it is 18 points, at 12700 units of the file each, scaled to the
  // page by `k`.
  const usual = inherited?.size ?? 18 * 12700 * context.k
  const lines: Line[] = []
  // Both of these gather what blank rows leave until the next row with words takes it and resets
  // them.
  let above = 0
  let isApart = false
  for (const paragraph of children(body, 'p')) {
    const settings = child(paragraph, 'pPr')
    for (const [i, { runs, end }] of rowsOf(paragraph).entries()) {
      const looks = looksOf(runs)
      const sizes = (looks.length > 0 ? looks : [end]).map(look => sizeOf(look, context) ?? 0)
      // Where no size is given, the largest is 0, and the usual one stands in.
      const size = Math.max(...sizes) || usual
      const isFirst = lines.length === 0
      // Blank rows before the first words don't count, so the first line has 0 above it. Only the
      // first row of a paragraph has the paragraph's space before it.
      if (!isFirst) above += (i === 0 ? spaceBefore(settings, size, context) : 0) + furtherHeight(runs, size, context)
      if (looks.length > 0) {
        const text = runs.map(textOf).join('').replace(/\s+/g, ' ').trim()
        lines.push({ text, look: lookOf(looks, size, settings, inherited, context), above, isApart })
        above = 0
        isApart = false
      } else if (!isFirst) {
        // An empty row of 20 adds 24. If the next paragraph has 6 before it, its line is 30 below
        // the last one and stands apart.
        above += 1.2 * size
        isApart = true
      }
    }
  }
  return lines
}

/** The runs between its line breaks, each with the look of what ends them. */
function rowsOf(paragraph: Element): { runs: Element[]; end: Node }[] {
  // A row that ends with a break takes the look of that break, and the last row that of the
  // paragraph's end. This gives blank rows their height. Two breaks in a row leave an empty row
  // between them.
  const end = child(paragraph, 'endParaRPr')
  const rows: { runs: Element[]; end: Node }[] = [{ runs: [], end }]
  for (const piece of children(paragraph, 'r', 'fld', 'br')) {
    const last = rows.at(-1)
    if (piece.localName !== 'br') last?.runs.push(piece)
    else {
      if (last) last.end = child(piece, 'rPr') ?? end
      rows.push({ runs: [], end })
    }
  }
  return rows
}

/** That of most of its letters comes first. */
function looksOf(runs: Element[]): Node[] {
  // Runs of blanks have no say in the look.
  const spoken = runs.filter(run => textOf(run).trim())
  return spoken.toSorted((a, b) => textOf(b).length - textOf(a).length).map(run => child(run, 'rPr'))
}

function spaceBefore(settings: Node, size: number, { k }: PartContext): number {
  const space = child(settings, 'spcBef')
  const points = whole(child(space, 'spcPts'), 'val')
  // Points are given in hundredths, each 127 units of the file: 600 make 6 points. A percentage is
  // taken of a line's height, 1.2 times its size.
  return points === undefined ? share(child(space, 'spcPct'), 'val') * 1.2 * size : points * 127 * k
}

/** A blank in larger letters makes its line higher. */
function furtherHeight(runs: Element[], size: number, context: PartContext): number {
  // Beside words of 20, a blank of 30 adds 1.2 * 10 = 12.
  return 1.2 * (Math.max(size, ...runs.map(run => sizeOf(child(run, 'rPr'), context) ?? 0)) - size)
}

function lookOf(
  looks: Node[],
  size: number,
  settings: Node,
  inherited: FrameBox | undefined,
  context: PartContext,
): Line['look'] {
  // Bold and italic are asked of the run with most letters alone. Colour, face and capitals come
  // from the first run in that order that states them, so a short run can fill in what the longest
  // leaves open.
  const [first] = looks
  const face = (script: 'latin' | 'ea') =>
    firstOf(looks, look => faceOf(look, script, context)) ?? inherited?.face?.[script] ?? context.theme.minor[script]
  // The layout's alignment counts only if the context has text styles; otherwise a line without
  // its own stands at the left.
  return {
    size,
    color: firstOf(looks, look => colorOf(look, context)) ?? inherited?.color ?? pageColors(context).text,
    bold: boldOf(first) ?? inherited?.bold,
    italic: flag(first, 'i') ?? inherited?.italic,
    caps: firstOf(looks, capsOf) ?? inherited?.caps,
    align: alignOf(settings) ?? (context.textStyles ? inherited?.align : undefined) ?? 'l',
    face: { latin: face('latin'), ea: face('ea') },
  }
}

/** Lines that look alike and follow each other. */
function partsOf(lines: Line[], title: Line | undefined): CoverPart[] {
  const groups: Line[][] = []
  for (const line of lines) {
    const before = groups.at(-1)
    // A line is compared with the first of its group, and a free line always begins a new one.
    const isSame = before?.[0] && !line.isApart && isAlike(before[0], line)
    if (isSame) before.push(line)
    else groups.push([line])
  }
  const parts: CoverPart[] = []
  for (const group of groups) {
    const [first, ...others] = group
    if (!first) continue
    // What follows a speaker without a free line belongs to them, even in another look.
    const isOfSpeaker = !first.isApart && !!parts.at(-1)?.tells.includes('speaker')
    // A line that tells nothing by itself is then the speaker's house, as is such a line further
    // down in its group; elsewhere it is just more.
    const told = group.map(({ text }, i) => factIn(text, isOfSpeaker || i > 0))
    // The title's group tells of the title alone, whatever its words would say.
    const tells = group.some(line => line === title) ? ['title' as const] : [...new Set(told)]
    // The mean of the gaps within the group: 4 and 8 give 6, and a single line gives 0. The gap
    // above the group is kept apart from it.
    const between = sum(others.map(({ above }) => above)) / Math.max(1, others.length)
    parts.push({ tells, look: first.look, above: first.above, between, count: group.length })
  }
  return parts
}

/**
 * Not set and false are the same here. Faces, capitals and alignment may differ within a group.
 */
const isAlike = ({ look: one }: Line, { look: other }: Line) =>
  one.size === other.size && one.color === other.color && !one.bold === !other.bold && !one.italic === !other.italic

/**
 * The order decides where a line tells of several things: a speaker's name beside the day of the
 * talk makes an occasion.
 */
function factIn(line: string, isOfSpeaker: boolean): CoverFact {
  if (isOfOneDay(line) || isMeeting(line) || event.test(line)) return 'occasion'
  if (namesHouse(line)) return 'house'
  if (speaks(line) || spokenBy.test(line)) return 'speaker'
  return isOfSpeaker ? 'house' : 'more'
}
