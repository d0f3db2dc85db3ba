import type { Box, ImageElement, RectElement, SlideElement } from '../../../../shared/slides/elements'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import type {
  DesignFrame,
  FieldFit,
  LevelLook,
  NamedDesign,
  PlaceLook,
} from '../../../../shared/slides/template-designs'
import { bottomOf, boxOf, overlapOf } from '../../layouts/pieces/geometry'
import { readBackground } from '../drawing/background'
import { colorChild } from '../drawing/colors'
import { shadowOfBareShape } from '../drawing/paint'
import { slideMapping, unturned } from '../drawing/placement'
import { treeElements } from '../drawing/shapes'
import { anchorOf, colorOf, highlightOf, linesIn, pageColors, textOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { type TemplateLayout, underlay } from '../layouts'
import { attribute, child, children, descendants, firstOf, flag, type Node, rootOfSlide, whole } from '../nodes'
import { standingAlone } from '../old-slides/slide-look'
import { type Placeholder, placeholderBox, placeholderOf } from '../placeholders'
import { type Corrections, correct } from './correct-place'
import { stressedLine } from './headed-lines'
import { inheritedFrom, showPlaces, withOwnBoxes } from './inherited-looks'
import { type Leaf, leavesOf } from './leaves'
import { startIn } from './line-starts'
import { lowerParts } from './lower-parts'
import { type Contents, isImage, withContents } from './new-contents'
import { drawNewNumbers } from './new-numbers'
import { gapsIn, numberPlates, oldWordsIn } from './numbered-plates'
import { oldPeople } from './old-people'
import { forgetProgress } from './old-progress'
import { clipOf, inDirection, readLevel } from './place-look'
import { raiseTexts } from './raise-texts'
import { holdsPicture, showing } from './slide-pictures'
import {
  asLevel,
  eachLineIn,
  hasLeads,
  hasOneParagraph,
  headsIn,
  isInStar,
  levelsIn,
  linesWithSpeaker,
  speakerUnder,
  spokenIn,
  subPointIn,
  underFigure,
  unitBeside,
  withoutBlankStart,
  withoutOwnLine,
  withWords,
} from './slide-words'
import { spreadParts } from './spread-parts'
import { fieldsOf, isSeen, settleInFields } from './words-in-fields'

/** A design that is drawn on one of the template's own slides. */
export interface SlideDesign {
  under: SlideElement[]
  /** What lies beneath when each place is filled. */
  behind: SlideElement[]
  places: PlaceLook[]
  number?: PlaceLook
  /** Where icons stood that no new slide has, and nothing else does. */
  gaps: Box[]
  /** And words. */
  oldWords: Box[]
  filled: NonNullable<DesignFrame['filled']>
}

/** `corrections`: of its places, before anything is read there. */
export function readSlideDesign(
  design: NamedDesign,
  layout: TemplateLayout,
  { slides, media }: TemplateParts,
  above: Placeholder[][],
  corrections: Corrections = new Map(),
): SlideDesign | undefined {
  const slide = slides.find(({ part }) => part === design.slide)
  const root = slide && rootOfSlide(slide)
  const cSld = child(root, 'cSld')
  const drawnTree = child(cSld, 'spTree')
  if (!slide || !root || !drawnTree) return undefined
  const tree = withOwnBoxes(drawnTree, above)
  const context = { ...layout.context, rels: slide.rels }
  const showsLayout = flag(root, 'showMasterSp') !== false
  const ground = underlay(readBackground(cSld, context) ?? layout.bg, showsLayout ? layout.deco : [])
  const drawn = (node: Element, pictures: ImageElement[] = []) => {
    const rels = { ...context.rels, ...Object.fromEntries(pictures.map(({ src }) => [src, src])) }
    showPlaces(node, above)
    return [...ground, ...treeElements(node, slideMapping(context.k), { ...context, rels })].map(showing(pictures))
  }
  raiseTexts(leavesOf(tree, slideMapping(context.k)), design, context.k)
  const spread = spreadParts(leavesOf(tree, slideMapping(context.k)), design, context.k)
  const unused = [...spread, ...forgetProgress(leavesOf(tree, slideMapping(context.k)))]
  lowerParts(leavesOf(tree, slideMapping(context.k)), design, context.k)
  const gone = [...(design.gone ?? []), ...unused]
  const moved = leavesOf(tree, slideMapping(context.k))
  const nodes = moved.map(({ node }) => node)
  const title = nodes[design.places.find(({ kind }) => kind === 'title')?.order ?? -1]
  const heading = title && lookOf({ node: title }, 'title', layout, context, media, above).levels[0]
  numberPlates(tree, moved, unused, design, heading, context)
  for (const { order } of design.places) {
    withoutBlankStart(nodes[order])
    withoutOwnLine(nodes[order])
  }
  if (design.stretches && design.stretches !== 'old') drawNewNumbers(nodes, design.stretches)
  for (const [order, correction] of corrections) correct(nodes[order], correction, context.k)
  const leaves = leavesOf(tree, slideMapping(context.k))
  const orders = design.places.map(({ order }) => order)
  const inFields = settleInFields(leaves, orders)
  const fields = fieldsOf(leaves, orders, context.page)
  const old = { tree, leaves, orders, gone, fields, number: design.number?.order, k: context.k }
  const withoutWords = (contents: Contents, shade?: RectElement, fits?: (FieldFit | undefined)[]) =>
    drawn(
      withContents(old, contents, shape => child(shape, 'txBody')?.remove(), shade, fits),
      contents.filter(isImage),
    )
  const counted = leaves[design.number?.order ?? -1]
  const number = counted && lookOf(counted, 'number', layout, context, media, above)
  let count = 0
  return {
    number: number && {
      ...number,
      // Its master may be all that sets it to the right.
      box: { ...number.box, align: number.box.align === 'l' ? number.levels[0]?.align : number.box.align },
      sample: design.number?.isPadded ? '0#' : '#',
      isLoose: true,
    },
    places: design.places
      .flatMap(({ kind, order }) => {
        const leaf = leaves[order]
        if (!leaf) return []
        const look = lookOf(leaf, kind, layout, context, media, above)
        return { ...look, ...(inFields.has(order) && { isInField: true }), field: fields.get(order) }
      })
      .map(upToNext)
      .map(withUnitOfOthers),
    gaps: gapsIn(leaves, orders, design.gone ?? []),
    oldWords: oldWordsIn(leaves, design.gone ?? []),
    under: withoutWords([]),
    behind: drawn(withoutText(tree, unused)),
    filled(words, pictures, shade, fits) {
      const held = pictures.map((picture, i) =>
        isImage(picture) && holdsPicture(leaves[orders[i] ?? -1]?.node) ? picture : undefined,
      )
      const contents = words.map((text, i) => text ?? held[i] ?? (pictures[i] && 'covered'))
      const copy = withContents(old, contents, (shape, text) => withWords(shape, text, context.k), shade, fits)
      const shapes = children(copy).filter(({ localName }) => !/^(nvGrpSpPr|grpSpPr)$/.test(localName))
      const bg = child(cSld, 'bg')
      return {
        under: withoutWords(contents, shade, fits),
        pictures: held.filter(picture => !!picture),
        copy: {
          // Designs with more and with fewer parts are drawn on the same one.
          id: `${slide.part} ${design.name} ${++count}`,
          slide: slide.part,
          xml: shapes.map(shape => standingAlone(shape, root)).join(''),
          ...(bg && { bg: standingAlone(bg, root) }),
          ...(!showsLayout && { instead: [] }),
        },
      }
    },
  }
}

function withoutText(tree: Element, unused: number[]): Element {
  const copy = tree.cloneNode(true) as Element
  const leaves = leavesOf(copy, box => ({ ...box, ...unturned }))
  for (const order of unused) leaves[order]?.node.remove()
  for (const words of descendants(copy, 'txBody')) words.remove()
  return copy
}

function lookOf(
  { node, box: outer }: Leaf,
  kind: PlaceLook['kind'],
  layout: TemplateLayout,
  context: PartContext,
  media: Record<string, string>,
  above: Placeholder[][],
): PlaceLook {
  const place = placeholderOf(node)
  const inherited = place && layout.near(place)
  const own = placeholderBox({ type: place?.type ?? '', idx: '', sp: node }, [], context) ?? inherited
  const seen = outer ?? inherited ?? context.page
  if (!own) return emptyLook(kind, seen)
  const settings = child(node, 'txBody', 'bodyPr')
  const isFree = attribute(settings, 'wrap') === 'none' && !own.turn && own.align === 'l'
  const isTitle = titleTypes.includes(place?.type ?? '')
  const styles = child(context.textStyles, isTitle ? 'titleStyle' : place ? 'bodyStyle' : 'otherStyle')
  const shapes = [node, ...(place ? inheritedFrom(place, above) : [])]
  const colorOfShape = colorChild(child(node, 'style', 'fontRef'), context.pal)?.c
  const usualColor = inherited?.color ?? colorOfShape ?? pageColors(context).text
  const lookOf = (words: Node, name = 'lvl1pPr') => {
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
  apartFromMark(node, lookOf(asLevel(node)), context.k)
  const headed = kind === 'title' ? undefined : headsIn(node)
  const others = headed ? undefined : underFigure(node)
  const under = others && lookOf(asLevel(node, others))
  const speaker = others && speakerUnder(node)
  const people = kind === 'title' ? undefined : oldPeople(node)
  const each = eachLineIn(node)?.map(line => lookOf(asLevel(node, line)))
  const stressed = kind === 'title' ? undefined : stressedLine(node)
  const subPoint = kind === 'title' ? undefined : subPointIn(node)
  // Words that don't wrap may go on to the page's edge.
  const free = { ...own, w: Math.max(own.w, context.page.w - own.x - 24) }
  // A figure may fill a star up to its corners, and not only the square that words have there.
  const wide = isFree ? free : isInStar(node) ? { ...own, x: own.x - 0.2 * own.w, w: 1.4 * own.w } : own
  const anchor = anchorOf(settings) ?? inherited?.anchor ?? own.anchor
  const levels = [
    lookOf(asLevel(node)),
    ...(subPoint ? [lookOf(asLevel(node, subPoint), `lvl${Math.min(9, subPoint.level + 1)}pPr`)] : []),
  ]
  const lines = kind === 'title' ? linesWithSpeaker(node) : 0
  // They went beyond their place on both sides.
  const more = anchor === 'middle' ? Math.max(0, 1.2 * lines * (levels[0]?.size ?? 0) - wide.h) / 2 : 0
  const spare = Math.min(more, wide.y - 8, context.page.h - bottomOf(wide) - 8)
  const box = { ...wide, ...(spare > 0 && { y: wide.y - spare, h: wide.h + 2 * spare }), anchor }
  const distances = kind === 'title' || headed || under ? undefined : distancesIn(node, lookOf)
  const body = child(node, 'txBody')
  // Breaks within a paragraph count where they part a title.
  const oldLines =
    kind === 'title'
      ? linesIn(body)
      : children(body, 'p').map(paragraph => children(paragraph, 'r').map(textOf).join(''))
  const ink = colorChild(child(spokenIn(node).run, 'rPr', 'solidFill'), context.pal)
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
    ...(kind !== 'title' && hasOneParagraph(node) && { hasOneParagraph: true }),
    ...(under && { next: speaker ? lowered(under, speaker.free) : under, isNext: others?.isOther }),
    ...(speaker && { last: lookOf(asLevel(node, speaker.below)) }),
    ...(headed && {
      headed: {
        head: lookOf(asLevel(node, headed.head)),
        text: lookOf(asLevel(node, headed.text)),
        rolesOf: headed.rolesOf,
      },
    }),
    ...(each && { each }),
    ...(stressed && { stressedLine: lookOf(asLevel(node, stressed)).color }),
    ...(people && { people: { ...people, looks: people.lines.map(line => lookOf(asLevel(node, line))) } }),
    highlight: highlightOf(child(spokenIn(node).run, 'rPr'), context) || undefined,
    // What is round or slanted has air of its own around its words.
    ...(isSeen(node) && own.w > 0.85 * seen.w && { air: lackingAir(settings, levels[0]?.size ?? 0, context.k) }),
  }
}

const lowered = (look: LevelLook, lines: number) => ({ ...look, before: look.before + 1.2 * lines * look.size })

/** Nothing where all its lines are as far from each other as the first says. */
function distancesIn(shape: Element, lookOf: (words: Node, name: string) => LevelLook): PlaceLook['distances'] {
  const lines = levelsIn(shape).map(({ level, ...spoken }) => ({
    level,
    look: lookOf(asLevel(shape, spoken), `lvl${level + 1}pPr`),
  }))
  const first = lines[0]
  const distances = lines.map(({ level, look }, i) => ({
    level: level > (first?.level ?? 0) ? (1 as const) : (0 as const),
    above: i > 0 ? (lines[i - 1]?.look.after ?? 0) + look.before : 0,
  }))
  const usual = first ? first.look.before + first.look.after : 0
  return distances.some(({ above }, i) => i > 0 && Math.abs(above - usual) > 0.5) ? distances : undefined
}

/** Many a box for words reaches far into the one below. They end above that; a picture may lie under all. */
function upToNext(look: PlaceLook, _: number, all: PlaceLook[]): PlaceLook {
  const { box, outer, kind } = look
  const isBelow = (next: Box) =>
    next.y > outer.y + 0.4 * outer.h &&
    next.y < bottomOf(outer) &&
    overlapOf({ ...next, y: outer.y }, outer).w > 0.5 * next.w
  const nexts = all.flatMap(one => (one === look ? [] : (one.field?.box ?? one.outer))).filter(isBelow)
  const isFromTop = /^(text|content)$/.test(kind) && !box.turn && (box.anchor ?? 'top') === 'top'
  if (nexts.length === 0 || !isFromTop) return look
  const less = bottomOf(outer) - Math.min(...nexts.map(({ y }) => y))
  return { ...look, box: { ...box, h: box.h - less }, outer: { ...outer, h: outer.h - less } }
}

/** An old figure without a unit says nothing of how large one would be there. */
function withUnitOfOthers(look: PlaceLook, _: number, all: PlaceLook[]): PlaceLook {
  const alike = all.find(one => one.unit && one.levels[0]?.size === look.levels[0]?.size)
  return alike ? { ...look, unit: look.unit ?? alike.unit } : look
}

/** Old words were short enough to keep off the edges of their box, though it asks for nothing of the kind. */
function lackingAir(settings: Node, size: number, k: number): number {
  const insets = ['lIns', 'rIns'].map(side => (whole(settings, side) ?? 91_440) * k)
  return Math.max(0, 0.6 * size - insets.reduce((sum, inset) => sum + inset, 0))
}

/** Where old points keep off their marks by spaces that were typed, new ones are indented. */
function apartFromMark(shape: Element, { mark, indent, markAt, size }: LevelLook, k: number): void {
  const settings = child(spokenIn(shape).paragraph, 'pPr')
  if (!mark || !settings || indent - markAt >= 0.4 * size) return
  const apart = Math.round((0.75 * size) / k)
  settings.setAttribute('marL', String(Math.round(markAt / k) + apart))
  settings.setAttribute('indent', String(-apart))
}

function emptyLook(kind: PlaceLook['kind'], box: Box): PlaceLook {
  return { kind, name: 'Text', mark: {}, box, outer: boxOf(box), levels: [], sample: '' }
}
