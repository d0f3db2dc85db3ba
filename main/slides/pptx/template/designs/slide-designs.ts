import { childOf, elementsOf } from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import { namesHouse, namesSpeaker, namesUndertaking } from '../../../../../shared/slides/names'
import {
  isGround,
  isNameOnly,
  manySlides,
  namesCustomer,
  showsOldTalk,
} from '../../../../../shared/slides/old-pictures'
import { runsLeftwards } from '../../../../../shared/slides/paragraphs'
import type { DesignPlaceKind, NamedDesign, TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { type Leaf, leavesOf, treeOf, withOneTitle } from './leaves'
import { iconsOfOldWords } from './old-icons'
import { lettersIn, type ReadPlace, withSmallOnes } from './places'
import { isUnstyled } from './read-designs'
import { inReadingOrder } from './reading-order'

const most = 14

/**
 * A finished deck may have all its looks on its slides, and layouts that are next to empty, or whose words have no look.
 * Its slides are then the designs: the model says what takes the place of their words.
 */
export function readSlideDesigns(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): NamedDesign[] {
  const read = slides.map(slide => ({ slide, leaves: withOneTitle(leavesOf(treeOf(slide.xml))) }))
  if (!sheets.every(isUnstyled) && !isDrawnOnSlides(sheets, read)) return []
  return designsOn(read, size, sheets).slice(0, most)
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
  const logos = logosOf(sheets)
  const house = houseWords(
    read.map(({ leaves }) => leaves),
    size,
  )
  const shown = read.flatMap(({ slide, leaves }) => [
    ...new Set(leaves.flatMap(({ picture }) => (picture === undefined ? [] : (slide.rels[picture] ?? [])))),
  ])
  const shareOf = ({ box }: Leaf) => (box.w * box.h) / size.cx / size.cy
  // On a few slides of a talk that was given is what these tell of, unless it lies behind all of them.
  const often = (leaf: Leaf) => (read.length > manySlides && shareOf(leaf) < 0.8 ? read.length / 2 : 2)
  const isPadded = read.some(({ leaves }, i) =>
    leaves.some(leaf => leaf.words.startsWith('0') && isPageNumber(leaf, i, read)),
  )
  const seen = new Set<string>()
  const behind = read.map(({ slide, leaves }) => {
    const whole = leaves.flatMap(leaf => (shareOf(leaf) >= 0.8 && leaf.picture) || [])
    return [...whole, groundPicture(slide.xml)].map(id => slide.rels[id])[0]
  })
  const isOnGround = (slide: number) => {
    const shown = behind.flatMap((picture, i) => (picture === behind[slide] ? i : []))
    return isGround(shown, read.length)
  }
  return read.flatMap(({ slide, leaves }, i): NamedDesign[] => {
    if (groundPicture(slide.xml) && !isOnGround(i)) return []
    const timesOf = ({ picture = '' }: Leaf) => shown.filter(other => other === slide.rels[picture]).length
    const isKnown = (leaf: Leaf) => {
      if (leaf.picture === undefined || (shareOf(leaf) < 0.08 && logos.some(logo => isSameLogo(logo, leaf))))
        return true
      if (shareOf(leaf) < 0.8 && showsOldTalk(leaf.said, shareOf(leaf) < 0.08)) return false
      if ([0, last].includes(i) && isAtEdges(leaf.box, size)) return true
      if (shareOf(leaf) >= 0.8 && !isOnGround(i)) return false
      return timesOf(leaf) >= often(leaf) || (i === 0 && timesOf(leaf) > 1 && isProduct(leaf, slide, leaves, size))
    }
    const isKept = (leaf: Leaf) =>
      leaf.kind === 'words' ? house.has(leaf.words) : ['drawn', 'picture'].includes(leaf.kind) && isKnown(leaf)
    const isStamp = (leaf: Leaf) => leaf.kind === 'picture' && shareOf(leaf) < 0.08 && timesOf(leaf) > 1
    // What stood at the foot of the old talk, and words on its photographs.
    const isGone = (leaf: Leaf) =>
      !isKept(leaf) &&
      (leaf.isAtFoot || isCountedLine(leaf, others) || isStamp(leaf) || (leaf.kind === 'words' && !isKnown(leaf)))
    const others = read.flatMap(other => (other.slide === slide ? [] : [other.leaves]))
    const icons = iconsOfOldWords(leaves, others, size)
    const gone = leaves.flatMap((leaf, order) => (isGone(leaf) || icons.includes(order) ? order : []))
    const number = leaves.findIndex(leaf => isPageNumber(leaf, i, read))
    const places = leaves.flatMap((leaf, order) =>
      isKept(leaf) || isGone(leaf) || order === number ? [] : placeOf(leaf, order, size),
    )
    const title = titleAmong(places, size)
    const rest = inReadingOrder(
      places.filter(place => place !== title),
      runsLeftwards(leaves.map(({ words }) => words).join(' ')),
    )
    const look = JSON.stringify(
      rest.map(({ kind, box }) => [kind, ...Object.values(box).map(at => Math.round(at / 3e5))]),
    )
    if (!title || rest.length > 24 || (!last && seen.has(look))) return []
    seen.add(look)
    const all = [{ ...title, kind: 'title' as const }, ...rest]
    return [
      {
        name: `slide ${i + 1}`,
        part: slide.layout,
        slide: slide.part,
        ...(gone.length > 0 && { gone }),
        places: withSmallOnes(all, size).map(({ box: _, size: __, isOwn: ___, ...place }) => place),
        ...(number >= 0 && { number: { order: number, isPadded } }),
      },
    ]
  })
}

/** Relationship id of the one in the slide's background. */
const groundPicture = (xml: string) => /<p:bg>.*?<a:blip\b[^<>]*\sr:embed="([^"]*)".*?<\/p:bg>/s.exec(xml)?.[1] ?? ''

/** The pictures that all slides have, if they are described with a name. */
function logosOf(sheets: TemplateDesign[]): Leaf[] {
  const parts = sheets.flatMap(({ master, layouts }) => [master, ...layouts])
  const pictures = parts.flatMap(({ xml }) => leavesOf(treeOf(xml)).filter(({ picture }) => picture))
  return pictures.filter(({ told }) => isNameOnly(told))
}

/** The cover often shows a larger one. */
function isSameLogo(logo: Leaf, { told, box: { w, h } }: Leaf): boolean {
  return told === logo.told && Math.abs((w * logo.box.h) / (h * logo.box.w) - 1) < 0.05
}

export interface ReadSlide {
  slide: TemplateParts['slides'][number]
  leaves: Leaf[]
}

/** Typed by hand or not, it grows with the slides: at the same place, another has as many more as it comes later. */
function isPageNumber({ words, box, isCounted }: Leaf, slide: number, read: ReadSlide[]): boolean {
  const isCount = (text: string) => /^\d{1,3}$/.test(text)
  const isNear = (other: Box) => Math.abs(other.x - box.x) < 4e4 && Math.abs(other.y - box.y) < 4e4
  const isLater = ({ leaves }: ReadSlide, i: number) =>
    i !== slide &&
    leaves.some(one => isCount(one.words) && isNear(one.box) && Number(one.words) - i === Number(words) - slide)
  return isCounted || (isCount(words) && read.filter(isLater).length >= 2)
}

/** "3   Our year": elsewhere, the same follows another number. */
function isCountedLine({ words, box }: Leaf, others: Leaf[][]): boolean {
  const after = (text: string) => /^\d{1,3}(\s*[|·•–—/-]?\s+\D.*)$/.exec(text)?.[1]
  const said = after(words)
  const isAlike = (other: Leaf) => other.words !== words && after(other.words) === said && other.box.y === box.y
  return !!said && others.filter(leaves => leaves.some(isAlike)).length >= 2
}

/** Nearly nothing is drawn on the layouts that the slides are bound to, and much on the slides. */
function isDrawnOnSlides(sheets: TemplateDesign[], read: ReadSlide[]): boolean {
  if (read.length < 4) return false
  const drawnOn = (xml: string) =>
    elementsOf(treeOf(xml)).filter(
      shape =>
        /^p:(sp|pic|cxnSp|grpSp)$/.test(shape.name) && !elementsOf(shape).some(head => childOf(head, 'p:nvPr', 'p:ph')),
    ).length
  const drawnUnder = read.map(({ slide }) => {
    const sheet = sheets.find(({ layouts }) => layouts.some(({ part }) => part === slide.layout))
    const layout = sheet?.layouts.find(({ part }) => part === slide.layout)
    return sheet && layout ? drawnOn(sheet.master.xml) + drawnOn(layout.xml) : 0
  })
  const drawn = read.map(({ leaves }) => leaves.filter(({ kind }) => kind === 'drawn' || kind === 'picture').length)
  const middle = (counts: number[]) => counts.toSorted((a, b) => a - b)[Math.floor(counts.length / 2)] ?? 0
  return middle(drawnUnder) === 0 && middle(drawn) >= 2
}

/**
 * The company's name stands in one place in the margin of many slides, and stays wherever it is. Any other line that
 * returns may be about the old talk, or name who gave it.
 */
function houseWords(slides: Leaf[][], { cy }: TemplateParts['size']): Set<string> {
  const counts = new Map<string, number>()
  for (const { words, box } of slides.flat()) {
    const middle = (box.y + box.h / 2) / cy
    const place = JSON.stringify([words, Math.round(box.x / 1e5), Math.round(box.y / 1e5)])
    if (words && (middle < 0.12 || middle > 0.88)) counts.set(place, (counts.get(place) ?? 0) + 1)
  }
  const often = [...counts].flatMap(([place, count]): string[] => (count >= 3 ? [JSON.parse(place)[0]] : []))
  const title = slides[0]?.toSorted((one, other) => other.size - one.size).find(({ kind }) => kind === 'words')?.words
  const isOfTalk = (words: string) => !!title && (words.includes(title) || title.includes(words))
  const onCover = slides[0]?.flatMap(({ words, box }) => (box.y > 0.2 * cy && box.y < 0.85 * cy ? words : [])) ?? []
  const isOfHouse = (words: string) => namesHouse(words) && !namesUndertaking(words) && !namesSpeaker(words, onCover)
  return new Set(often.filter(words => isOfHouse(words) && !isOfTalk(words)))
}

/**
 * Several of one size and one description are what the company shows of itself on its cover. Its products are cut out of
 * their pictures, which photographs of people aren't.
 */
function isProduct(
  { told, box, picture = '' }: Leaf,
  { rels }: ReadSlide['slide'],
  leaves: Leaf[],
  { cx, cy }: TemplateParts['size'],
): boolean {
  const isAlike = (other: Leaf) =>
    other.told === told && Math.abs(other.box.w - box.w) < 0.01 * cx && Math.abs(other.box.h - box.h) < 0.01 * cy
  const isOther = !told || namesCustomer(told) || /logo/i.test(told) || /\.jpe?g$/i.test(rels[picture] ?? '')
  return !isOther && box.h > 0.2 * cy && leaves.filter(isAlike).length > 2
}

/** What fills the page or reaches over its corner frames it. */
function isAtEdges({ x, y, w, h }: Box, { cx, cy }: TemplateParts['size']): boolean {
  const edges = [x <= 0.01 * cx, y <= 0.01 * cy, x + w >= 0.99 * cx, y + h >= 0.99 * cy]
  return edges.filter(Boolean).length >= 2
}

function placeOf({ kind, box, words, size, isTitle }: Leaf, order: number, page: TemplateParts['size']): ReadPlace[] {
  if (kind === 'drawn') return []
  const count = (signs: RegExp) => words.match(signs)?.length ?? 0
  const isNumber = words.length <= 8 && count(/\d/g) > 0 && count(/\d/g) >= count(/\p{L}/gu)
  const kinds: Record<string, DesignPlaceKind> = {
    words: isTitle ? 'title' : isNumber && size >= 1600 ? 'figure' : 'text',
  }
  return [
    {
      kind: kinds[kind] ?? (kind as DesignPlaceKind),
      order,
      prompt: kind === 'words' ? words : undefined,
      letters: lettersIn(box, size, words),
      ...(kind === 'picture' && { ratio: box.w / box.h }),
      ...(kind !== 'words' && box.w * box.h > 0.08 * page.cx * page.cy && { isNeeded: true }),
      box,
      size,
      isOwn: true,
    },
  ]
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
