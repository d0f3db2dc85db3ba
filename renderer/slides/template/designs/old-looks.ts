// How the words of a finished slide look, for new ones in their place.
import type { Box } from '../../../../shared/slides/elements'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { bottomOf, boxOf } from '../../layouts/pieces/geometry'
import { colorChild } from '../drawing/colors'
import { shadowOfBareShape } from '../drawing/paint'
import { anchorOf, colorOf, highlightOf, linesIn, pageColors, textOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import type { TemplateLayout } from '../layouts'
import { attribute, child, children, firstOf, type Node, whole } from '../nodes'
import { stressedIn, stressedInTitle } from '../old-slides/words/stressed-parts'
import { type Placeholder, placeholderBox, placeholderOf } from '../placeholders'
import { hasPlainLines, isFirstOverRest } from './filled-places'
import { stressedLine } from './headed-lines'
import { inheritedFrom } from './inherited-looks'
import type { Leaf } from './leaves'
import { startIn } from './line-starts'
import { oldPeople, withLooks } from './old-people'
import { clipOf, inDirection, readLevel } from './place-look'
import {
  asLevel,
  eachLineIn,
  hasBoldEnds,
  hasLeads,
  hasOneParagraph,
  headsIn,
  isInStar,
  levelsIn,
  linesWithSpeaker,
  speakerUnder,
  spokenIn,
  subPointIn,
  twoLooksIn,
  underFigure,
  unitBeside,
} from './slide-words'
import { isSeen } from './words-in-fields'

/** `context`: of the slide, `above`: the places of its layout and of its master. */
export const looksOnSlide =
  (layout: TemplateLayout, context: PartContext, media: Record<string, string>, above: Placeholder[][]) =>
  ({ node, box: outer }: Leaf, kind: PlaceLook['kind']): PlaceLook => {
    const place = placeholderOf(node)
    const inherited = place && layout.near(place)
    // A table or a chart has no words of its own.
    const at = child(node, 'spPr') && outer
    const own = placeholderBox({ type: place?.type ?? '', idx: '', sp: node }, [], context, at) ?? inherited
    // What is seen may be larger than where the words go: `seen` is the outline of the whole
    // shape, while `own` is the part of it for text. Without an outline, the layout's place stands
    // in for it, then the whole page.
    const seen = outer ?? inherited ?? context.page
    // A leaf with no place for words still gets a look, but one with no levels, so that
    // `levels[0]` may be undefined.
    if (!own) return emptyLook(kind, seen)
    const settings = child(node, 'txBody', 'bodyPr')
    // Only words that start at the left of an unturned box can go on to the right alone. Centred
    // ones would grow to both sides, so their box keeps its width.
    const isFree = attribute(settings, 'wrap') === 'none' && !own.turn && own.align === 'l'
    const isTitle = titleTypes.includes(place?.type ?? '')
    const styles = child(context.textStyles, isTitle ? 'titleStyle' : place ? 'bodyStyle' : 'otherStyle')
    // From the nearest to the farthest: the shape itself, then the places it inherits from. The
    // lookups below take the first answer, so the order decides which look wins.
    const shapes = [node, ...(place ? inheritedFrom(place, above) : [])]
    const colorOfShape = colorChild(child(node, 'style', 'fontRef'), context.pal)?.c
    const usualColor = inherited?.color ?? colorOfShape ?? pageColors(context).text
    // Each look below goes through here, so that single lines, heads and names all inherit in the
    // same way.
    const lookOf = (words: Node) => {
      // Levels count from 0 in a paragraph but from 1 in the names of list styles: `lvl="1"` reads
      // `lvl2pPr`, and a paragraph without a level reads `lvl1pPr`.
      const name = `lvl${(whole(words, 'lvl') ?? 0) + 1}pPr`
      // The master's style isn't in this list, as the colour is searched here without it. It is
      // only added at the end for `readLevel`. Within this function, `own` hides the box of the
      // same name.
      const own = [words, ...shapes.map(shape => child(shape, 'txBody', 'lstStyle', name))]
      const level = readLevel(
        [...own, child(styles, name)].map(level => ({ level, rels: context.rels })),
        context,
        media,
      )
      // A drawn shape's style goes before what the master says of all words outside its places.
      const color = firstOf(own, one => colorOf(child(one, 'defRPr'), context)) ?? colorOfShape ?? level.color
      return { ...level, color: color ?? usualColor, casts: level.casts ?? shadowOfBareShape(node, context) }
    }
    // This may write a new indent into the slide, so it has to come before `levels` and the other
    // looks are read; otherwise they would still have the old one.
    apartFromMark(node, lookOf(asLevel(node)), context.k)
    const headed = kind === 'title' ? undefined : headsIn(node)
    // Heads over texts and words under a figure exclude each other: the second is only looked for
    // where the first wasn't found.
    const others = headed ? undefined : underFigure(node)
    const under = others && lookOf(asLevel(node, others))
    const speaker = others && speakerUnder(node)
    const people = kind === 'title' ? undefined : oldPeople(node)
    const each = eachLineIn(node)
    const stressed = kind === 'title' ? undefined : stressedLine(node)
    const subPoint = kind === 'title' ? undefined : subPointIn(node)
    // Words that don't wrap may go on to the page's edge.
    const free = { ...own, w: Math.max(own.w, context.page.w - own.x - 24) }
    // A figure may fill a star up to its corners, and not only the square that words have there.
    const wide = isFree ? free : isInStar(node) ? { ...own, x: own.x - 0.2 * own.w, w: 1.4 * own.w } : own
    const anchor = anchorOf(settings) ?? inherited?.anchor ?? own.anchor
    // The first level is that of the main words, and a second is there only if the shape has a
    // point below them.
    const levels = [lookOf(asLevel(node)), ...(subPoint ? [lookOf(asLevel(node, subPoint))] : [])]
    const lines = kind === 'title' ? linesWithSpeaker(node) : 0
    // They went beyond their place on both sides.
    const more = anchor === 'middle' ? Math.max(0, 1.2 * lines * (levels[0]?.size ?? 0) - wide.h) / 2 : 0
    // Two lines of 40 points need 96. In a box 60 high they stick out by 18 on each side, so it
    // grows by 18 up and down, but no closer than 8 to the page's edges. A box that is already
    // closer gives a negative number and stays as it is.
    const spare = Math.min(more, wide.y - 8, context.page.h - bottomOf(wide) - 8)
    const box = { ...wide, ...(spare > 0 && { y: wide.y - spare, h: wide.h + 2 * spare }), anchor }
    // Distances between lines are only for plain lists: heads and words under a figure have looks
    // of their own for that.
    const distances = kind === 'title' || headed || under ? undefined : distancesIn(node, lookOf, each?.endsApart)
    const body = child(node, 'txBody')
    // Breaks within a paragraph count where they part a title.
    const oldLines =
      kind === 'title'
        ? linesIn(body)
        : children(body, 'p').map(paragraph => children(paragraph, 'r').map(textOf).join(''))
    const ink = colorChild(child(spokenIn(node).run, 'rPr', 'solidFill'), context.pal)
    // The empty look goes first, as what follows replaces its sample, box and levels. Its `outer`
    // stays, and still tells how large the shape is after `box` was widened or turned.
    return {
      ...emptyLook(kind, seen),
      ...(kind === 'picture' && { clip: clipOf(shapes, seen, context) }),
      sample: oldLines.join('\n').trim(),
      ...(ink && ink.a < 1 && { alpha: ink.a }),
      box: inDirection(box, attribute(settings, 'vert')),
      levels,
      unit: unitBeside(node),
      start: startIn(node, usualColor, context),
      ...(lines > 0 && { hasSpeaker: true }),
      ...(distances && { distances }),
      ...(kind !== 'title' && hasLeads(node) && { hasLeads: true }),
      ...(kind !== 'title' && { twoLooks: twoLooksIn(node, line => lookOf(asLevel(node, line))) }),
      ...(kind !== 'title' && hasBoldEnds(node) && { hasBoldEnds: true }),
      ...(kind !== 'title' && hasOneParagraph(node) && { hasOneParagraph: true }),
      ...(kind !== 'title' && hasPlainLines({ sp: node }) && { hasPlainLines: true }),
      ...(kind !== 'title' && isFirstOverRest([{ sp: node }]) && { isFirstOverRest: true }),
      ...(kind !== 'title' &&
        levelsIn(node).some(({ level }, _, [first]) => level > (first?.level ?? 0)) && { hasLinesBelow: true }),
      ...(under && { next: speaker ? lowered(under, speaker.free) : under, isNext: others?.isOther }),
      ...(speaker && { last: lookOf(asLevel(node, speaker.below)) }),
      ...(headed && {
        headed: {
          head: lookOf(asLevel(node, headed.head)),
          text: lookOf(asLevel(node, headed.text)),
          rolesOf: headed.rolesOf,
        },
      }),
      ...(each && { each: { ...each, looks: each.lines.map(line => lookOf(asLevel(node, line))) } }),
      ...(stressed && { stressedLine: lookOf(asLevel(node, stressed)).color }),
      stressed: (kind === 'title' ? stressedInTitle : stressedIn)(node, context),
      ...(people && {
        people: withLooks(
          people,
          people.lines.map(line => lookOf(asLevel(node, line))),
        ),
      }),
      highlight: highlightOf(child(spokenIn(node).run, 'rPr'), context) || undefined,
      // What is round or slanted has air of its own around its words.
      ...(isSeen(node) && own.w > 0.85 * seen.w && { air: lackingAir(settings, levels[0]?.size ?? 0, context.k) }),
    }
  }

/**
 * Room for the lines that were left free above: 2 of them at 20 points add 48 to the space before.
 */
const lowered = (look: LevelLook, lines: number) => ({ ...look, before: look.before + 1.2 * lines * look.size })

/** Nothing where all its lines are as far from each other as the first says. */
function distancesIn(shape: Element, lookOf: (words: Node) => LevelLook, endsApart = false): PlaceLook['distances'] {
  // Where the last line stands apart from the others, its distance would say nothing about theirs.
  const points = endsApart ? levelsIn(shape).slice(0, -1) : levelsIn(shape)
  const lines = points.map(({ level, ...spoken }) => ({
    level,
    look: lookOf(asLevel(shape, spoken)),
  }))
  const first = lines[0]
  // Only two depths are told apart, counted from the first line: levels 1, 2 and 3 become 0, 1 and
  // 1. Space after one line and before the next add up, and nothing is above the first.
  const distances = lines.map(({ level, look }, i) => ({
    level: level > (first?.level ?? 0) ? (1 as const) : (0 as const),
    above: i > 0 ? (lines[i - 1]?.look.after ?? 0) + look.before : 0,
  }))
  const usual = first ? first.look.before + first.look.after : 0
  // Half a point is within rounding. The first line is skipped, as its 0 would differ from nearly
  // any usual distance. No lines at all give undefined, too.
  return distances.some(({ above }, i) => i > 0 && Math.abs(above - usual) > 0.5) ? distances : undefined
}

/** Old words were short enough to keep off the edges of their box, though it asks for nothing of the kind. */
function lackingAir(settings: Node, size: number, k: number): number {
  // An inset that isn't written counts as 91440 EMU, a tenth of an inch, which is the format's
  // default and not zero.
  const insets = ['lIns', 'rIns'].map(side => (whole(settings, side) ?? 91_440) * k)
  // At 7.2 points on each side, words of 40 points lack 24 - 14.4 = 9.6, and those of 20 points
  // lack nothing.
  return Math.max(0, 0.6 * size - insets.reduce((sum, inset) => sum + inset, 0))
}

/** Where old points keep off their marks by spaces that were typed, new ones are indented. */
function apartFromMark(shape: Element, { mark, indent, markAt, size }: LevelLook, k: number): void {
  const settings = child(spokenIn(shape).paragraph, 'pPr')
  // Words that are at least 0.4 of their size away from the mark have a real indent, which is
  // kept.
  if (!mark || !settings || indent - markAt >= 0.4 * size) return
  const apart = Math.round((0.75 * size) / k)
  // The mark stays where it was, since the negative indent takes back just what the margin adds.
  // With a mark at 0 and words of 20 points, the words begin at 15.
  settings.setAttribute('marL', String(Math.round(markAt / k) + apart))
  settings.setAttribute('indent', String(-apart))
}

function emptyLook(kind: PlaceLook['kind'], box: Box): PlaceLook {
  return { kind, name: 'Text', mark: {}, box, outer: boxOf(box), levels: [], sample: '' }
}
