import {
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import type { DesignPlaceKind, NamedDesign, TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { frameOf, lettersIn, numberIn, type ReadPlace } from './places'
import { inReadingOrder } from './reading-order'

const most = 14

/**
 * A finished deck may have all its looks on its slides, and layouts that are next to empty. Its slides are then the
 * designs: the model says what takes the place of their words.
 */
export function readSlideDesigns(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): NamedDesign[] {
  const read = slides.map(slide => ({ slide, leaves: leavesOf(treeOf(slide.xml)) }))
  if (!isDrawnOnSlides(sheets, read)) return []
  const house = houseWords(read.map(({ leaves }) => leaves))
  const shown = read.flatMap(({ slide }) => Object.values(slide.rels))
  const isPadded = read.some(({ leaves }, i) =>
    leaves.some(leaf => leaf.words.startsWith('0') && isPageNumber(leaf, i, read)),
  )
  const seen = new Set<string>()
  return read
    .flatMap(({ slide, leaves }, i): NamedDesign[] => {
      const isKept = (leaf: Leaf) => {
        if (leaf.picture === undefined) return leaf.kind === 'drawn' || house.has(leaf.words)
        const part = slide.rels[leaf.picture] ?? ''
        return shown.filter(other => other === part).length > 1 || (i === 0 && isAtEdges(leaf.box, size))
      }
      const number = leaves.findIndex(leaf => isPageNumber(leaf, i, read))
      const places = leaves.flatMap((leaf, order) => (isKept(leaf) || order === number ? [] : placeOf(leaf, order)))
      const title = titleAmong(places, size)
      const rest = inReadingOrder(places.filter(place => place !== title))
      const look = JSON.stringify(
        rest.map(({ kind, box }) => [kind, ...Object.values(box).map(at => Math.round(at / 3e5))]),
      )
      if (!title || rest.length > 24 || seen.has(look)) return []
      seen.add(look)
      const all = [{ ...title, kind: 'title' as const }, ...rest]
      return [
        {
          name: `slide ${i + 1}`,
          part: slide.layout,
          slide: slide.part,
          places: all.map(({ kind, order, letters, prompt }) => ({ kind, order, letters, prompt })),
          ...(number >= 0 && { number: { order: number, isPadded } }),
        },
      ]
    })
    .slice(0, most)
}

interface Leaf {
  /** `drawn`: it says nothing. */
  kind: 'words' | 'picture' | 'chart' | 'table' | 'drawn'
  box: Box
  words: string
  size: number
  /** Relationship id of the picture in it. */
  picture?: string
}

const treeOf = (xml: string) => childOf(elementsOf(parseXml(xml))[0], 'p:cSld', 'p:spTree')

/** Shapes, pictures and the like in the order of the file, also those in groups. */
function leavesOf(tree: XmlElement | undefined, map = (box: Box) => box): Leaf[] {
  return elementsOf(tree).flatMap(element => {
    if (element.name === 'p:grpSp') return leavesOf(element, inGroup(element, map))
    return ['p:sp', 'p:pic', 'p:graphicFrame', 'p:cxnSp'].includes(element.name) ? leafOf(element, map) : []
  })
}

function leafOf(element: XmlElement, map: (box: Box) => Box): Leaf {
  const frame = childOf(element, 'p:xfrm') ?? childOf(element, 'p:spPr', 'a:xfrm')
  const box = map(frameOf(frame) ?? { x: 0, y: 0, w: 0, h: 0 })
  const body = childOf(element, 'p:txBody')
  const words = body ? textInside(body).trim() : ''
  const run = elementsOf(body).flatMap(paragraph => childOf(paragraph, 'a:r', 'a:rPr') ?? [])[0]
  const blip = childOf(element, 'p:blipFill', 'a:blip') ?? childOf(element, 'p:spPr', 'a:blipFill', 'a:blip')
  const picture = blip && attributeOf(blip.attributes, 'r:embed')
  const known = { box, words, size: numberIn(run, 'sz') || 1800 }
  if (element.name === 'p:graphicFrame') {
    const holdsTable = !!childOf(element, 'a:graphic', 'a:graphicData', 'a:tbl')
    return { ...known, kind: holdsTable ? 'table' : 'chart' }
  }
  if (words) return { ...known, kind: 'words' }
  return picture ? { ...known, kind: 'picture', picture } : { ...known, kind: 'drawn' }
}

/** A group's shapes lie in a space of its own. */
function inGroup(group: XmlElement, map: (box: Box) => Box): (box: Box) => Box {
  const frame = childOf(group, 'p:grpSpPr', 'a:xfrm')
  const [outer, inner] = [frameOf(frame), frameOf(frame, 'a:chOff', 'a:chExt')]
  if (!outer || !inner) return map
  const [wider, taller] = [inner.w ? outer.w / inner.w : 1, inner.h ? outer.h / inner.h : 1]
  return ({ x, y, w, h }) =>
    map({ x: outer.x + (x - inner.x) * wider, y: outer.y + (y - inner.y) * taller, w: w * wider, h: h * taller })
}

interface ReadSlide {
  slide: TemplateParts['slides'][number]
  leaves: Leaf[]
}

/** Typed by hand or not, it grows with the slides: at the same place, another has as many more as it comes later. */
function isPageNumber({ words, box }: Leaf, slide: number, read: ReadSlide[]): boolean {
  const isCount = (text: string) => /^\d{1,3}$/.test(text)
  const isNear = (other: Box) => Math.abs(other.x - box.x) < 4e4 && Math.abs(other.y - box.y) < 4e4
  const isLater = ({ leaves }: ReadSlide, i: number) =>
    i !== slide &&
    leaves.some(one => isCount(one.words) && isNear(one.box) && Number(one.words) - i === Number(words) - slide)
  return isCount(words) && read.filter(isLater).length >= 2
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

/** The company's name and the like stand on many slides. What has a number in it, or is the talk's own title, doesn't stay. */
function houseWords(slides: Leaf[][]): Set<string> {
  const counts = new Map<string, number>()
  for (const leaves of slides) {
    for (const words of new Set(leaves.map(leaf => leaf.words))) counts.set(words, (counts.get(words) ?? 0) + 1)
  }
  const largest = slides[0]?.toSorted((one, other) => other.size - one.size).slice(0, 2) ?? []
  const isOfTalk = (words: string) =>
    /\d/.test(words) || words.length > 40 || largest.some(leaf => leaf.words === words)
  return new Set([...counts].flatMap(([words, count]) => (words && count >= 3 && !isOfTalk(words) ? words : [])))
}

/** What fills the page or reaches over its corner frames it. */
function isAtEdges({ x, y, w, h }: Box, { cx, cy }: TemplateParts['size']): boolean {
  const edges = [x <= 0.01 * cx, y <= 0.01 * cy, x + w >= 0.99 * cx, y + h >= 0.99 * cy]
  return edges.filter(Boolean).length >= 2
}

function placeOf({ kind, box, words, size }: Leaf, order: number): ReadPlace[] {
  if (kind === 'drawn') return []
  const isNumber = /\d/.test(words) && words.length <= 8
  const kinds: Record<string, DesignPlaceKind> = { words: isNumber && size >= 1600 ? 'figure' : 'text' }
  return [
    {
      kind: kinds[kind] ?? (kind as DesignPlaceKind),
      order,
      prompt: kind === 'words' ? words : undefined,
      letters: lettersIn(box, size, words),
      box,
      size,
      isOwn: true,
    },
  ]
}

/** The largest words that aren't a number, in the upper part if there are any. */
function titleAmong(places: ReadPlace[], { cy }: TemplateParts['size']): ReadPlace | undefined {
  const likely = places.filter(({ kind, prompt = '' }) => kind === 'text' && /\p{L}{2}/u.test(prompt))
  const upper = likely.filter(({ box }) => box.y + box.h / 2 < 0.25 * cy && box.h > 0.03 * cy)
  const largest = (among: ReadPlace[]) => among.toSorted((one, other) => other.size - one.size)[0]
  const [above, all] = [largest(upper), largest(likely)]
  return above && all && all.size < 1.5 * above.size ? above : all
}
