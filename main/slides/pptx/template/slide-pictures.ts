// Most pictures that return on a finished deck's slides are its house's. Others are a customer's, whom it was made for, or
// show who gave it. What the file doesn't tell, its reader is asked.
import { ellipsize } from '../../../../shared/basics/values'
import { elementPattern } from '../../../../shared/office/write-xml'
import type { Box } from '../../../../shared/slides/elements'
import { isDescribedAsStamp, isInLogoPlace, manySlides, wholePage } from '../../../../shared/slides/old-pictures'
import {
  pageLike,
  type TemplateDesign,
  type TemplatePart,
  type TemplateParts,
} from '../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../shared/slides/template-designs'
import { HousePictures, isPhotograph, type ReadSlide, showsLogo } from './designs/house-pictures'
import { type Leaf, leavesOf, treeOf } from './designs/leaves'
import { isSeenThrough } from './drawings'

export interface SlidePictures {
  /**
   * What the model is told of, in the order of their numbers. `onCover`: what the one there shows, as far as the file says.
   * `thing`: what the company makes, of which it shows this picture on several slides, so that new ones may as well.
   */
  told: { part: string; where?: string; onCover?: string; thing?: string }[]
  /** Small ones on the cover or the last page: each may be a face or a code, which its pixels tell. */
  small: string[]
  /** What was stamped on the slides. */
  stamps: string[]
}

/** Those of what the company makes, which new slides may show: their paths by the names that the model is told. */
export const picturesToShow = ({ told }: SlidePictures): Record<string, string> =>
  Object.fromEntries(told.flatMap(({ part, thing }, i) => (thing ? [[nameOfPicture(i), part]] : [])))

export const nameOfPicture = (i: number) => `p${i + 1}`

/** As many as the logos of those who pay for a house's work, and its own. */
const mostTold = 12

/** Of the page: a partner's is no larger in a row with others. */
const mostOfLogo = 0.04

interface Shown {
  part: string
  /** The numbers of its slides. */
  on: number[]
  leaf: Leaf
  comesAlong: boolean
  /** Without it, a page after the cover would have a hole, unless one sees through it. */
  isPartOfPage?: boolean
  /** What is written right under it, where it is smaller. */
  caption?: string
  /** A dish or a house, which other slides have in small. */
  isLargeSomewhere?: boolean
  isThing?: boolean
}

export function picturesOnSlides(
  slides: TemplateParts['slides'],
  sheets: TemplateDesign[],
  { size, media, without }: Pick<TemplateParts, 'size' | 'media'> & { without: string[] },
): SlidePictures {
  const read = slides.map(slide => ({ slide, leaves: leavesOf(treeOf(slide.xml)) }))
  const shown = [...shownOn(read, sheets, size), ...secondLogos(slides, sheets, size)].filter(
    ({ part }) => !without.includes(part),
  )
  const page = { w: size.cx, h: size.cy }
  const often = slides.length / 2
  const isOuter = ({ on }: Shown) => on.some(i => i === 0 || i === slides.length - 1)
  const shareOf = ({ leaf: { box } }: Shown) => (box.w * box.h) / page.w / page.h
  const stamps = shown.filter(
    one =>
      isDescribedAsStamp(one.leaf.said) ||
      (one.leaf.isAslant && one.on.length > 2 && one.on.length >= often && one.leaf.box.w > 0.3 * page.w),
  )
  const others = shown.filter(one => !stamps.includes(one))
  const told = others
    .filter(
      one =>
        one.comesAlong &&
        (!one.isPartOfPage || isSeenThrough(media[one.part])) &&
        (one.on.length >= Math.max(2, often) || isOuter(one)) &&
        (shareOf(one) < wholePage || (one.on.length > 1 && isSeenThrough(media[one.part]))),
    )
    .toSorted((one, other) => other.on.length - one.on.length)
    .slice(0, mostTold)
  const things = others.filter(one => one.isThing && !told.includes(one)).slice(0, mostTold)
  return {
    told: [...told, ...things].map(one => {
      const shows = one.caption ?? (shareOf(one) > 0.1 ? nameOf(one.leaf) : undefined)
      return {
        part: one.part,
        ...(told.includes(one) && { where: whereIs(one, slides.length, size) }),
        ...(shows && one.on.includes(0) && { onCover: shows }),
        ...(one.isThing && { thing: nameOf(one.leaf) }),
      }
    }),
    small: others
      .filter(
        one =>
          isOuter(one) &&
          !one.isLargeSomewhere &&
          one.on.length < Math.max(2, often) &&
          shareOf(one) < 0.1 &&
          isInside(one.leaf.box, page),
      )
      .map(({ part }) => part),
    stamps: stamps.map(({ part }) => part),
  }
}

/**
 * Says of those that a design has a place for: there, the model's own is shown instead. Of several people whom one names,
 * the portraits may stay.
 */
export function besideReplaced(
  { told, small, ...others }: SlidePictures,
  designs: NamedDesign[],
  slides: TemplateParts['slides'],
): SlidePictures {
  const shownIn = ({ slide: part, isUntold }: NamedDesign, places: DesignPlace[]) => {
    const slide = slides.find(one => one.part === part)
    const leaves = slide && places.length > 0 && !isUntold ? leavesOf(treeOf(slide.xml)) : []
    return places.flatMap(({ order }) => slide?.rels[leaves[order]?.picture ?? ''] ?? [])
  }
  const replaced = designs.flatMap(one =>
    shownIn(
      one,
      one.places.filter(({ kind }) => kind === 'picture'),
    ),
  )
  const people = designs.flatMap(one => {
    const portraits = one.places.filter(({ person }) => person)
    return portraits.length > 1 ? shownIn(one, portraits) : []
  })
  const isOnlyThere = (part: string) => slides.filter(({ rels }) => Object.values(rels).includes(part)).length === 1
  const own = designs.flatMap(({ slide, places }) => (slide ? places.flatMap(one => one.housePicture ?? []) : []))
  const whereIn = (part: string, where: string) => {
    if (own.includes(part) && isOnlyThere(part)) return undefined
    return replaced.includes(part) ? `${where}, except where yours takes its place` : where
  }
  return {
    ...others,
    small: small.filter(part => !people.includes(part)),
    told: told.map(one => ({ ...one, where: one.where && whereIn(one.part, one.where) })),
  }
}

function shownOn(read: ReadSlide[], sheets: TemplateDesign[], size: TemplateParts['size']): Shown[] {
  const last = read.length - 1
  const house = new HousePictures(read, size, sheets, last)
  const shown = new Map<string, Shown>()
  for (const [i, { slide, leaves }] of read.entries())
    for (const leaf of leaves) {
      const part = slide.rels[leaf.picture ?? '']
      if (!part || leaf.kind !== 'picture' || house.isOnSheet(part)) continue
      const page = { w: size.cx, h: size.cy }
      const [isSmall, isGuest] = [house.isSmall(leaf), showsLogo(slide, sheets, page)]
      const one = shown.get(part) ?? { part, on: [], leaf, comesAlong: false }
      shown.set(part, one)
      const share = (leaf.box.w * leaf.box.h) / page.w / page.h
      // A metafile is drawn anew for each preview, and has no picture that could stand elsewhere.
      one.isThing ||= share > mostOfLogo && !/\.[ew]mf/i.test(part) && house.isThingOfHouse(leaf, i)
      one.isLargeSomewhere ||= share > 0.15
      if (leaf.isPlaced) continue
      if (one.on.length === 0) one.leaf = leaf
      if (!one.on.includes(i)) one.on.push(i)
      one.isPartOfPage ||= i > 0 && !!house.partOfPage(leaf, i)
      one.caption ??= captionOf(leaf, leaves, page)
      const isOfOnePage = i === 0 ? isSmall || isPhotograph(part) : i === last && isSmall
      one.comesAlong ||= house.has(leaf, i) || (isOfOnePage && !(read.length > manySlides && isGuest))
    }
  return [...shown.values()].filter(({ on, isThing }) => on.length > 0 || isThing)
}

function captionOf({ box: { x, y, w, h } }: Leaf, leaves: Leaf[], page: { w: number; h: number }): string | undefined {
  const isUnder = ({ words, box }: Leaf) =>
    /\p{L}/u.test(words) &&
    words.length < 60 &&
    Math.abs(box.y - y - h) < 0.03 * page.h &&
    Math.abs(box.x - x) < 0.02 * page.w &&
    box.h < 0.1 * page.h &&
    box.w < w + 0.04 * page.w
  return w < 0.8 * page.w ? leaves.find(isUnder)?.words : undefined
}

/** A house has one logo on its layouts. Where most slides get two from there, one may be a customer's. */
function secondLogos(slides: TemplateParts['slides'], sheets: TemplateDesign[], size: TemplateParts['size']): Shown[] {
  const page = { w: size.cx, h: size.cy }
  const logos = (sheet: TemplatePart) =>
    leavesOf(treeOf(sheet.xml)).flatMap(leaf => {
      const part = leaf.isPlaced ? undefined : sheet.rels[leaf.picture ?? '']
      return part && isInLogoPlace(leaf.box, page) ? { part, leaf } : []
    })
  const known = new Map(
    sheets.flatMap(({ master, layouts }) => {
      const common = logos(master)
      return layouts.map(layout => [layout.part, [...common, ...logos(layout)]] as const)
    }),
  )
  const under = slides.map(({ layout }) => known.get(layout) ?? [])
  const count = under.filter(all => new Set(all.map(({ part }) => part)).size > 1).length
  // Fewer slides are examples, and all that they show is the house's.
  if (slides.length < 5 || count < slides.length / 2) return []
  const found = new Map(under.flat().map(({ part, leaf }) => [part, leaf]))
  return [...found].map(([part, leaf]) => {
    const on = under.flatMap((all, i) => (all.some(one => one.part === part) ? i : []))
    return { part, on, leaf, comesAlong: true }
  })
}

const isInside = ({ x, y, w, h }: Box, page: { w: number; h: number }) =>
  x > 0.01 * page.w && y > 0.01 * page.h && x + w < 0.99 * page.w && y + h < 0.99 * page.h

/** In points of our page. */
function whereIs({ on, caption, leaf }: Shown, count: number, { cx, cy }: TemplateParts['size']): string {
  const scale = pageLike({ cx, cy }).w / cx
  const { x: left, y: top, w, h } = leaf.box
  const [x, y] = [left + w / 2, top + h / 2].map(at => Math.round(at * scale))
  const named = nameOf(leaf)
  const name = named ? `${JSON.stringify(named)} ` : ''
  // New decks have these pages in any case, and seldom what only a few others show.
  const ends = [on[0] === 0 && 'cover', on.at(-1) === count - 1 && 'last page'].filter(Boolean)
  const isOnEnds = on.length === 1 || (on.length < count / 2 && !caption && ends.length > 0)
  const place = isOnEnds ? `on the ${ends.join(' and the ')}` : `on ${on.length} slides`
  return `${name}at ${x}, ${y} ${place}${caption ? `, where they say ${JSON.stringify(caption)} under it` : ''}`
}

/** Unless it is that of its file. */
const nameOf = ({ told }: Leaf) => (told && !/[\\/]|\.\w+$/.test(told) ? ellipsize(told, 40) : undefined)

const holdsPicture = elementPattern('p:pic|p:sp')

/** Shapes are known by their order. */
export const emptyShape = (shape: string) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="0" name=""/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>${elementPattern('a:xfrm').exec(shape)?.[0] ?? ''}</p:spPr></p:sp>`

/** With a shape goes what it is filled with, unless words stand on it. */
export function withoutPictures<Part extends TemplatePart>(
  part: Part,
  gone: ReadonlySet<string>,
  instead = (_shape: string) => '',
): Part {
  const ids = Object.entries(part.rels).flatMap(([id, target]) => (gone.has(target) ? id : []))
  if (ids.length === 0) return part
  const isGone = (shape: string) => !/<a:t>[^<]/.test(shape) && ids.some(id => shape.includes(` r:embed="${id}"`))
  return { ...part, xml: part.xml.replace(holdsPicture, shape => (isGone(shape) ? instead(shape) : shape)) }
}
