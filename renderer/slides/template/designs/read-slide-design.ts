/*
 * Reads one of the template's own slides as a design, with its old content moved or cleared to
 * make way for new. The steps share a single tree and change it one after another, so their order
 * counts, and the leaves are read again after shapes have moved. Places, unused shapes and
 * corrections are all known by their order among those leaves. The result holds the looks and
 * boxes found in the end, and `filled`, which goes back to the same tree for each set of words and
 * pictures.
 */
import {
  type Box,
  type ImageElement,
  inPlace,
  type RectElement,
  type SlideElement,
} from '../../../../shared/slides/elements'
import { slideAt, type TemplateParts } from '../../../../shared/slides/template'
import type { DesignFrame, FieldFit, NamedDesign, PlaceLook } from '../../../../shared/slides/template-designs'
import { bottomOf, overlapOf } from '../../layouts/pieces/geometry'
import { readBackground } from '../drawing/background'
import { slideMapping, unturned } from '../drawing/placement'
import { treeElements } from '../drawing/shapes'
import { type TemplateLayout, underlay } from '../layouts'
import { child, children, descendants, flag, rootOfSlide } from '../nodes'
import { standingAlone } from '../old-slides/slide-look'
import { datePlaces, type Placeholder, placeholderOf } from '../placeholders'
import { partUnlikeLines } from './broken-lines'
import { type Corrections, correct } from './correct-place'
import { centreInRings } from './in-rings'
import { showPlaces, withOwnBoxes } from './inherited-looks'
import { type Leaf, leavesOf } from './leaves'
import { lowerParts } from './lower-parts'
import { type Contents, isImage, withContents } from './new-contents'
import { drawNewIcons } from './new-icons'
import { drawNewNumbers } from './new-numbers'
import { withWords } from './new-words'
import { gapsIn, numberPlates, oldWordsIn } from './numbered-plates'
import { looksOnSlide } from './old-looks'
import { forgetProgress } from './old-progress'
import { inOneLook } from './partners-names'
import { pickPart } from './pick-part'
import { raiseTexts } from './raise-texts'
import { holdsPicture, showing } from './slide-pictures'
import { withoutBlankStart, withoutOwnLine } from './slide-words'
import { raiseSmallPrint } from './small-print'
import { scaleIn, spreadParts } from './spread-parts'
import { fieldsOf, keptOnField, settleInFields } from './words-in-fields'

/** A design that is drawn on one of the template's own slides. */
export interface SlideDesign {
  under: SlideElement[]
  /** What lies beneath when each place is filled. */
  behind: SlideElement[]
  places: PlaceLook[]
  number?: PlaceLook
  date?: PlaceLook
  footerAt?: Box
  lacksIcons: boolean
  /** Where icons stood that no new slide has, and nothing else does. */
  gaps: Box[]
  /** What stays there beside the places, by its order. */
  drawn: ReadonlyMap<number, Box>
  /** Where words stood that no new slide has. */
  oldWords: Box[]
  filled: NonNullable<DesignFrame['filled']>
}

/** `corrections`: of its places, before anything is read there. */
export function readSlideDesign(
  design: NamedDesign,
  layout: TemplateLayout,
  parts: TemplateParts,
  above: Placeholder[][],
  corrections: Corrections = new Map(),
): SlideDesign | undefined {
  const { media } = parts
  const slide = slideAt(parts, design.slide)
  const root = slide && rootOfSlide(slide)
  const cSld = child(root, 'cSld')
  const drawnTree = child(cSld, 'spTree')
  if (!slide || !root || !drawnTree) return undefined
  const tree = withOwnBoxes(drawnTree, above)
  // Relationship ids hold only within their own part, so the slide's must replace those of the
  // layout.
  const context = { ...layout.context, rels: slide.rels }
  const showsLayout = flag(root, 'showMasterSp') !== false
  // A slide that hides the shapes of its master loses the layout's drawings, but still takes the
  // layout's background if it has none.
  const ground = underlay(readBackground(cSld, context) ?? layout.bg, showsLayout ? layout.deco : [])
  const drawn = (node: Element, pictures: ImageElement[] = []) => {
    // Each new picture is entered under its own src, so that a shape can refer to it just as it
    // does to the slide's own relationships.
    const rels = { ...context.rels, ...Object.fromEntries(pictures.map(({ src }) => [src, src])) }
    showPlaces(node, above)
    return [...ground, ...treeElements(node, slideMapping(context.k), { ...context, rels })].map(showing(pictures))
  }
  const lookOf = looksOnSlide(layout, context, media, above)
  // Each of these moves some of them.
  const leavesNow = () => leavesOf(tree, slideMapping(context.k))
  pickPart(leavesNow(), design)
  raiseTexts(leavesNow(), design, context.k)
  // Kept from before the parts are spread, because numberPlates needs the leaves both as they were
  // and as they end up.
  const asDrawn = leavesNow()
  const spread = spreadParts(leavesNow(), design, context.k)
  // These are orders, not nodes, and are later used on freshly read leaves. A step that added or
  // dropped a leaf in between would make them point at other shapes.
  const unused = [...spread, ...forgetProgress(leavesNow())]
  lowerParts(leavesNow(), design, unused, context.k)
  centreInRings(leavesNow(), design, context.k)
  const moved = leavesNow()
  const nodes = moved.map(({ node }) => node)
  // Without a title the index is -1, which finds no node, so there is no heading either.
  const title = nodes[design.places.find(({ kind }) => kind === 'title')?.order ?? -1]
  const heading = title && lookOf({ node: title }, 'title').levels[0]
  const inkOfWords = (text: Leaf) => lookOf(text, 'text').levels[0]?.color
  // Counted before icons or plates are drawn: if the number of children is the same afterwards,
  // nothing took the place of the old icons.
  const { childElementCount } = tree
  // Plates are numbered only when no new icons were drawn. The orders that this leaves bare count
  // as gone from here on.
  const bare = drawNewIcons(tree, moved, unused, design, context)
    ? []
    : numberPlates(tree, { leaves: moved, before: asDrawn, unused }, design, { title: heading, inkOfWords }, context)
  const lacksIcons = !!design.oldIcons && !!design.parts && tree.childElementCount === childElementCount
  const gone = [...(design.gone ?? []), ...unused, ...bare]
  raiseSmallPrint(moved, design, heading?.size ?? 0, context.k)
  for (const { order, kind } of design.places) {
    const node = nodes[order]
    withoutBlankStart(node)
    withoutOwnLine(node)
    // What stands in a point has no mark of its own.
    if (node && kind !== 'title' && !lookOf({ node }, kind).levels[0]?.mark) partUnlikeLines(node)
  }
  if (design.stretches && design.stretches !== 'old') drawNewNumbers(nodes, design.stretches)
  // A shape inside a scaled group has its own measure, so the group's scale goes into the factor
  // along with k.
  for (const [order, correction] of corrections) {
    const node = nodes[order]
    if (node) correct(node, correction, context.k * scaleIn(node))
  }
  // Read after the last correction, since the fields, looks and gaps below take their boxes from
  // these leaves.
  const leaves = leavesNow()
  const orders = design.places.map(({ order }) => order)
  const inFields = settleInFields(leaves, orders)
  const fields = fieldsOf(leaves, orders, context.page)
  const { page, k } = context
  const old = { tree, leaves, orders, gone, fields, above, number: design.number?.order, page, k }
  // Draws the page with the text bodies removed from the shapes that get contents; `filled` makes
  // its copy with the words in them.
  const withoutWords = (contents: Contents, shade?: RectElement, fits?: (FieldFit | undefined)[]) =>
    drawn(
      withContents(old, contents, shape => child(shape, 'txBody')?.remove(), shade, fits),
      contents.filter(isImage),
    )
  const counted = leaves[design.number?.order ?? -1]
  const number = counted && lookOf(counted, 'number')
  const dated = leaves.find(({ node }, order) => !orders.includes(order) && showsDay(node))
  // Lives on between calls of `filled`, so that each copy gets an id of its own, ending in 1, 2
  // and so on, even for the same words.
  let count = 0
  return {
    number: number && { ...standingLoose(number), sample: design.number?.isPadded ? '0#' : '#' },
    date: dated && standingLoose(lookOf(dated, 'date')),
    lacksIcons,
    footerAt: leaves.find(({ node }) => placeholderOf(node)?.type === 'ftr')?.box,
    places: design.places
      .flatMap(({ kind, order }) => {
        const leaf = leaves[order]
        if (!leaf) return []
        const look = keptOnField(lookOf(leaf, kind), leaf, leaves, orders)
        return { ...look, ...(inFields.has(order) && { isInField: true }), field: fields.get(order) }
      })
      .map(upToNext)
      .map(withUnitOfOthers)
      .map(inOneLook),
    gaps: gapsIn(leaves, orders, [...(design.gone ?? []).filter(order => !unused.includes(order)), ...bare]),
    drawn: new Map(
      leaves.flatMap(({ box }, order) => (box && ![...orders, ...gone].includes(order) ? [[order, box]] : [])),
    ),
    oldWords: oldWordsIn(leaves, design.gone ?? []),
    under: withoutWords([]),
    behind: drawn(withoutText(tree, [...unused, ...bare])),
    // The lists run alongside the design's places: item i belongs to the shape at `orders[i]`.
    filled(words, pictures, shade, fits) {
      const held = pictures.map((picture, i) => {
        const { node } = leaves[orders[i] ?? -1] ?? {}
        // What is drawn there is in points of the page, and not of a group.
        const isFree = !picture?.src.startsWith(inPlace) || node?.parentElement === tree
        return holdsPicture(node) && isFree ? picture : undefined
      })
      // Words go before a picture, and a picture that its shape can't hold still marks the place
      // as covered. With words for the first place only, a picture held in the second and one not
      // held in the third, this gives the text, the picture and 'covered'.
      const contents = words.map((text, i) => text ?? held[i] ?? (pictures[i] && 'covered'))
      const copy = withContents(old, contents, (shape, text) => withWords(shape, text, context.k), shade, fits)
      // These two describe the group itself and are no shapes, so they can't stand alone in the
      // copy.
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

/** Its layout or master may be all that sets it to the right. */
const standingLoose = (look: PlaceLook): PlaceLook => ({
  ...look,
  box: { ...look.box, align: look.box.align === 'l' ? look.levels[0]?.align : look.box.align },
  isLoose: true,
})

/**
 * An empty place for a date doesn't count: there must be words in it.
 */
const showsDay = (node: Element) => {
  const place = placeholderOf(node)
  return !!place && datePlaces([place]).length > 0 && !!child(node, 'txBody')?.textContent?.trim()
}

/**
 * Works on a clone, as the tree is still needed by `filled`. The leaves are listed once before any
 * is removed, so the orders stay right; their boxes don't matter here, hence the plain mapping.
 */
function withoutText(tree: Element, unused: number[]): Element {
  const copy = tree.cloneNode(true) as Element
  const leaves = leavesOf(copy, box => ({ ...box, ...unturned }))
  for (const order of unused) leaves[order]?.node.remove()
  for (const words of descendants(copy, 'txBody')) words.remove()
  return copy
}

/** Many a box for words reaches far into the one below. They end above that; a picture may lie under all. */
function upToNext(look: PlaceLook, _: number, all: PlaceLook[]): PlaceLook {
  const { box, outer, kind } = look
  const isBelow = (next: Box) =>
    next.y > outer.y + 0.4 * outer.h &&
    next.y < bottomOf(outer) &&
    overlapOf({ ...next, y: outer.y }, outer).w > 0.3 * Math.min(next.w, outer.w)
  // Where a neighbour stands in a field, that field is the limit and not its words alone.
  const nexts = all.flatMap(one => (one === look ? [] : (one.field?.box ?? one.outer))).filter(isBelow)
  // Only words that start at the top can lose height without moving; centred or turned ones would
  // shift.
  const isFromTop = /^(text|content)$/.test(kind) && !box.turn && (box.anchor ?? 'top') === 'top'
  if (nexts.length === 0 || !isFromTop) return look
  // The nearest one below sets the limit. A box from 100 to 300 with another starting at 250 loses
  // 50; one starting at 150 would not count, as it is above the mark of 180.
  const less = bottomOf(outer) - Math.min(...nexts.map(({ y }) => y))
  return { ...look, box: { ...box, h: box.h - less }, outer: { ...outer, h: outer.h - less } }
}

/** An old figure without a unit says nothing of how large one would be there. */
function withUnitOfOthers(look: PlaceLook, _: number, all: PlaceLook[]): PlaceLook {
  // The same size in the first level is taken as the sign of figures that belong together. A unit
  // of its own is kept.
  const alike = all.find(one => one.unit && one.levels[0]?.size === look.levels[0]?.size)
  return alike ? { ...look, unit: look.unit ?? alike.unit } : look
}
