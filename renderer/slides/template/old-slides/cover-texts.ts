/*
 * Reads the texts of a cover into lines with their looks and the space above them, then groups
 * these into parts that tell a title, an occasion, a speaker or a house. writtenOn resolves each
 * line's look from its runs, the place it inherits from and the theme. coverTexts drops house
 * marks, gives up on slides that don't look like a cover, and picks the title by size before
 * partsOf sorts the rest. The title is passed on as the very same Line object, because partsOf
 * finds it by identity.
 */
import { namesHouse, speaks } from '../../../../shared/slides/names'
import { event, isMeeting, isOfOneDay } from '../../../../shared/slides/old-talk'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { CoverFact, CoverPart, CoverText, FrameBox, TemplatePart } from '../../../../shared/slides/template'
import { sum } from '../../layouts/pieces/geometry'
import { nodeBox, slideMapping } from '../drawing/placement'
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
} from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import { child, children, descendants, firstOf, flag, type Node, rootOf, share, whole } from '../nodes'
import { placeholderOf, smallestBox } from '../placeholders'
import { atFoot } from './example-slide'
import { isHouseMark, spokenBy } from './old-words'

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
export function coverTexts({ xml, rels }: TemplatePart, layout: TemplateLayout): CoverText[] | undefined {
  const context = { ...layout.context, rels }
  const tree = child(rootOf(xml), 'cSld', 'spTree')
  // An emblem may be an embedded file.
  if (!tree || ['tbl', 'chart'].some(name => descendants(tree, name).length > 0)) return undefined
  const all = children(tree, 'sp').flatMap(shape => writtenOn(shape, layout, context) ?? [])
  // House marks go before lines are counted and sizes compared, so they can't be the title or fill
  // up the 3 to 14 lines.
  const written = all.filter(
    ({ box, lines }) => !isHouseMark(lines.map(({ text }) => text).join(' '), box, context.page),
  )
  const isList = descendants(tree, 'txBody').some(body => descendants(body, 'buChar').length > 1)
  const lines = written.flatMap(text => text.lines)
  if (isList || lines.length < 3 || lines.length > 14) return undefined
  // Just one title place confines the search to its lines; with none or several, every text
  // competes. Neither list can be empty here, as writtenOn returns no text without lines.
  const own = written.filter(({ isTitle }) => isTitle)
  const largest = Math.max(...(own.length === 1 ? own : written).flatMap(text => text.lines.map(sizeOfLine)))
  const title = (own.length === 1 ? own : written)
    .flatMap(text => text.lines)
    .find(line => sizeOfLine(line) === largest)
  const texts = written.map(({ box, lines }) => ({ box, parts: partsOf(lines, title) }))
  // Where the title has a text for itself, there are places for the rest.
  const beside = texts.find(({ parts }) => parts.some(tellsOf('title')))?.parts ?? []
  // A part with the title tells nothing else, so this needs a second part in the same text. If it
  // is there, all texts are returned, not just that one.
  return beside.some(tellsOf('speaker', 'occasion')) ? texts : undefined
}

const tellsOf =
  (...facts: CoverFact[]) =>
  ({ tells }: CoverPart) =>
    facts.some(fact => tells.includes(fact))

const sizeOfLine = ({ look }: Line) => look.size ?? 0

function writtenOn(shape: Element, layout: TemplateLayout, context: PartContext): Written | undefined {
  const place = placeholderOf(shape)
  if (atFoot.test(place?.type ?? '')) return undefined
  const inherited = place && layout.near(place)
  const body = child(shape, 'txBody')
  const settings = child(body, 'bodyPr')
  const own = nodeBox(shape, slideMapping(context.k))
  // The slide's own box is narrowed by its insets, while an inherited one is taken as it comes.
  const box = own ? insideInsets(own, [settings], context, smallestBox) : inherited
  if (!box || own?.rot) return undefined
  const usual = inherited?.size ?? 18 * 12700 * context.k
  const lines: Line[] = []
  // Both carry over from paragraph to paragraph until a line with words takes them.
  let free = 0
  let isApart = false
  for (const paragraph of children(body, 'p')) {
    // These settings are the paragraph's and hide those of the body, which the anchor needs after
    // the loop.
    const [settings, end] = [child(paragraph, 'pPr'), child(paragraph, 'endParaRPr')]
    const rows = rowsOf(paragraph)
    for (const [i, { runs, ended }] of rows.entries()) {
      const spoken = runs.filter(run => textOf(run).trim())
      // Longest run first, so that its colour and face win. Bold and italic ask this run alone:
      // one bold word doesn't make a line bold.
      const looks = spoken.toSorted((a, b) => textOf(b).length - textOf(a).length).map(run => child(run, 'rPr'))
      // The largest run sets the size. An empty row takes that of its break or of the paragraph's
      // end, and 0 falls through to the usual size.
      const size =
        Math.max(0, ...looks.map(look => sizeOf(look, context) ?? 0)) ||
        (looks.length === 0 && sizeOf(ended ?? end, context)) ||
        usual
      const spcBef = child(settings, 'spcBef')
      const points = whole(child(spcBef, 'spcPts'), 'val')
      // Points come in hundredths, hence 127 rather than 12700: 600 is 6 points. A percentage
      // counts in line heights of 1.2, so half at size 20 gives 12.
      const before =
        points === undefined ? share(child(spcBef, 'spcPct'), 'val') * 1.2 * size : points * 127 * context.k
      // Blank runs can be larger than the words and still push the row down: a blank of 30 beside
      // words of 20 adds 12.
      const tallest = Math.max(size, ...runs.map(run => sizeOf(child(run, 'rPr'), context) ?? 0))
      // Nothing counts above the first line, and a paragraph's space counts for its first row
      // only.
      free += lines.length > 0 ? (i === 0 ? before : 0) + 1.2 * (tallest - size) : 0
      if (looks.length === 0) {
        free += lines.length > 0 ? 1.2 * size : 0
        isApart = lines.length > 0
        continue
      }
      const face = (script: 'latin' | 'ea') =>
        firstOf(looks, look => faceOf(look, script, context)) ??
        inherited?.face?.[script] ??
        context.theme.minor[script]
      lines.push({
        text: runs.map(textOf).join('').replace(/\s+/g, ' ').trim(),
        look: {
          size,
          color: firstOf(looks, look => colorOf(look, context)) ?? inherited?.color ?? pageColors(context).text,
          bold: firstOf(looks.slice(0, 1), boldOf) ?? inherited?.bold,
          italic: firstOf(looks.slice(0, 1), look => flag(look, 'i')) ?? inherited?.italic,
          caps: firstOf(looks, capsOf) ?? inherited?.caps,
          align: alignOf(settings) ?? (context.textStyles ? inherited?.align : undefined) ?? 'l',
          face: { latin: face('latin'), ea: face('ea') },
        },
        above: free,
        isApart,
      })
      free = 0
      isApart = false
    }
  }
  const anchor = anchorOf(settings) ?? inherited?.anchor ?? 'top'
  return lines.length > 0
    ? { box: { ...box, anchor }, lines, isTitle: titleTypes.includes(place?.type ?? '') }
    : undefined
}

/** The runs between its line breaks, each with the look of the break that ends them. */
function rowsOf(paragraph: Element): { runs: Element[]; ended?: Node }[] {
  // One row is there from the start, so a paragraph without runs still counts as an empty line, as
  // does what follows a last break.
  const rows: { runs: Element[]; ended?: Node }[] = [{ runs: [] }]
  for (const piece of children(paragraph, 'r', 'fld', 'br')) {
    const last = rows.at(-1)
    if (piece.localName !== 'br') last?.runs.push(piece)
    else {
      if (last) last.ended = child(piece, 'rPr')
      rows.push({ runs: [] })
    }
  }
  return rows
}

/** Lines that look alike and follow each other. */
function partsOf(lines: Line[], title: Line | undefined): CoverPart[] {
  const groups: Line[][] = []
  for (const line of lines) {
    const before = groups.at(-1)
    const isSame = before?.[0] && !line.isApart && isAlike(before[0], line)
    if (isSame) before.push(line)
    else groups.push([line])
  }
  const parts: CoverPart[] = []
  for (const group of groups) {
    const [first, ...others] = group
    if (!first) continue
    // Lines right under a speaker are taken for the house if nothing else fits, but a free line
    // ends that.
    const isOfSpeaker = !first.isApart && !!parts.at(-1)?.tells.includes('speaker')
    const told = group.map(({ text }, i) => factIn(text, isOfSpeaker || i > 0))
    const tells = group.some(line => line === title) ? ['title' as const] : [...new Set(told)]
    // The mean gap within the part: 6 and 10 above its second and third line give 8. A single line
    // gives 0.
    const between = sum(others.map(({ above }) => above)) / Math.max(1, others.length)
    parts.push({ tells, look: first.look, above: first.above, between, count: group.length })
  }
  return parts
}

/**
 * Unset and false are the same for bold and italic, but size and colour must match exactly.
 */
const isAlike = ({ look: one }: Line, { look: other }: Line) =>
  one.size === other.size && one.color === other.color && !one.bold === !other.bold && !one.italic === !other.italic

/**
 * The first match wins, so a line with both a meeting and a house is an occasion.
 */
function factIn(line: string, isOfSpeaker: boolean): CoverFact {
  if (isOfOneDay(line) || isMeeting(line) || event.test(line)) return 'occasion'
  if (namesHouse(line)) return 'house'
  if (speaks(line) || spokenBy.test(line)) return 'speaker'
  return isOfSpeaker ? 'house' : 'more'
}
