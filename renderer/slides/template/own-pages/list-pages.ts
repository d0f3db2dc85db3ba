import { oneLine } from '../../../../shared/basics/values'
import type { Box } from '../../../../shared/slides/elements'
import { hasChinese } from '../../../../shared/slides/fonts'
import { footTypes, titleTypes } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { PagePlace, TemplatePage } from '../../../../shared/slides/template-pages'
import { areaOf, areBeside, bottomOf, boxOf, overlapOf, spanOf } from '../../layouts/pieces/geometry'
import { saidBy } from '../drawing/text'
import { isLettering, isOfTalk } from '../example-slide'
import { layoutsOf } from '../layouts'
import { attribute, descendants, placeholderMark, placeholderOf } from '../nodes'
import { isNumbered } from '../sheet'
import { isAtFoot, wordBox } from '../word-box'
import { inheritanceOf } from './inherited'
import { isDiagram, type OpenPage, openPage, shapesIn } from './page-tree'
import { readLines } from './write-lines'

/** What new slides can be made of: the slides that people have drawn, and the layouts on which they only write. */
export function listPages(template: TemplateParts): TemplatePage[] {
  const { slides } = template
  const drawn = slides.filter(({ xml }, i) => i === 0 || isDrawnOn(xml))
  const nameOf = (part: string) => `slide ${slides.findIndex(one => one.part === part) + 1}`
  const ofSlides = drawn
    .flatMap(({ part, layout }) => readPage(template, { name: nameOf(part), part, layout }) ?? [])
    .filter(({ places }, i, all) => all.findIndex(other => isAlike(other.places, places)) === i)
  // On a finished deck, layouts that nobody writes on are those that a program came with, and so they are without styles.
  const hasStyles = template.master.xml.includes('<p:txStyles')
  const isFinished = !hasStyles || (slides.length > 3 && drawn.length > slides.length / 2)
  const ofLayouts = layoutPages(template).flatMap(layout => {
    const empty = readPage(template, layout)
    const written = slides
      .filter(one => one.layout === layout.part && !isDrawnOn(one.xml))
      // The plainest slide tells best how its people write.
      .toSorted((one, other) => one.xml.length - other.xml.length)
      .map(({ part }) => readPage(template, { ...layout, part }))
      .find(page => page && kindsOn(page) === kindsOn(empty))
    return written ?? (isFinished ? undefined : empty) ?? []
  })
  return [...ofSlides, ...ofLayouts].filter(({ places }) => places.length > 1)
}

const kindsOn = (page: TemplatePage | undefined) => page?.places.map(({ kind }) => kind).join()

/** The slide has more on it than words in the places of its layout, or is there to be filled. */
const isDrawnOn = (xml: string) => {
  const shapes = xml.match(/<p:(?:sp|pic|graphicFrame|cxnSp)>/g)?.length ?? 0
  const places = xml.match(/<p:ph\b/g)?.length ?? 0
  return shapes > places || !/<a:t>[^<]*\p{L}/u.test(xml)
}

/** Of several with the same name, the one that slides use. */
function layoutPages(template: TemplateParts): Omit<TemplatePage, 'places'>[] {
  const names = new Set<string>()
  const all = layoutsOf(template)
  const used = all.filter(({ part }) => template.slides.some(({ layout }) => layout === part))
  const known = used.length > 0 ? used : all
  const grounds = known.map(({ context }) => JSON.stringify(context.ground))
  const least = Math.min(...known.map(({ under }) => under.length))
  // Among the others, a page on another ground, or without the company's marks, would stand out.
  const fitting = all.filter(
    ({ context, under }) => grounds.includes(JSON.stringify(context.ground)) && under.length >= least,
  )
  return [...new Set([...used, ...fitting])].flatMap(({ part, xml, name: written }) => {
    const name = oneLine(written)
    const isUpright = /<a:bodyPr\b[^<>]*\svert="/.test(xml)
    if (!name || names.has(name) || isUpright) return []
    names.add(name)
    return { name, part, layout: part }
  })
}

const isAlike = (one: PagePlace[], other: PagePlace[]) =>
  one.length === other.length &&
  one.every(({ kind, box: { x, y, w } }, i) => {
    const { kind: same, box } = other[i] as PagePlace
    return kind === same && Math.abs(box.x - x) + Math.abs(box.y - y) + Math.abs(box.w - w) < 12
  })

function readPage(template: TemplateParts, named: Omit<TemplatePage, 'places'>): TemplatePage | undefined {
  const page = openPage(template, named)
  if (!page || isDiagram(page)) return undefined
  const found = shapesIn(page.tree).flatMap((shape, order) => placeOf(shape, order, page) ?? [])
  const title = found.find(({ isTitle }) => isTitle) ?? largestOnTop(found)
  // Somebody has typed the heading and all the rest into one place.
  if (title && title.says.length > 200) return undefined
  const places = inReadingOrder(found.filter(one => one !== title))
  return { ...named, places: title ? [{ ...title, kind: 'title' }, ...places] : places }
}

interface FoundPlace extends PagePlace {
  size: number
  isTitle: boolean
}

function placeOf(shape: Element, order: number, page: OpenPage): FoundPlace | undefined {
  const mark = placeholderOf(shape)
  const { box: placed } = inheritanceOf(shape, page)
  if (!placed || (mark && footTypes.includes(mark.type))) return undefined
  const box = boxOf(placed)
  const place = { order, box, says: '', letters: 0, size: 0, isTitle: false }
  if (shape.localName === 'graphicFrame') return { ...place, kind: descendants(shape, 'tbl')[0] ? 'table' : 'chart' }
  const isTiny = areaOf(box) < 0.004 * areaOf(page.context.page)
  if (shape.localName === 'pic') return !isTiny && isOfTalk(shape, page) ? { ...place, kind: 'picture' } : undefined
  if (mark && ['pic', 'clipArt', 'media'].includes(mark.type)) return { ...place, kind: 'picture' }
  if (mark && ['chart', 'tbl'].includes(mark.type)) return { ...place, kind: mark.type === 'tbl' ? 'table' : 'chart' }
  const says = saidBy(shape)
  // An empty one on a slide was left out there.
  if ((!says && !(page.isEmpty && mark)) || isNumbered(shape) || isLettering(shape, page)) return undefined
  const words: FrameBox = wordBox(shape, page) ?? box
  const { size = 18 } = words
  const isFoot = !mark && isAtFoot(words, page.context.page)
  const { lines, point, below } = readLines(shape, page)
  const isHeaded = !page.isEmpty && !lines[0]?.look.mark && !!(point?.look.mark ?? below)
  const isTitle = titleTypes.includes(mark?.type ?? '')
  // What a program writes on layouts tells only how to write there.
  const isPrompt = page.isEmpty && !!mark && attribute(placeholderMark(shape), 'hasCustomPrompt') !== '1'
  return {
    ...place,
    kind: 'text',
    says: isPrompt ? '' : says,
    letters: lettersIn(words, says, isPrompt, isTitle),
    size,
    isTitle,
    ...(isFoot && { isFoot }),
    ...(words.h < 2.4 * size && { isLine: true }),
    ...(isHeaded && { hasDetails: true }),
  }
}

/** How many letters a place has room for. As many as stand there now fit in any case. */
export function lettersIn(place: FrameBox, says: string, isPrompt: boolean, isTitle: boolean): number {
  const { w, h, caps } = place
  const size = Math.min(place.size ?? 18, isTitle ? 36 : Infinity)
  const width = (hasChinese(says) ? 1 : caps ? 0.7 : 0.5) * size
  const lines = Math.max(1, Math.floor(h / (1.2 * size)))
  // Titles and lists need air.
  const filled = isTitle ? Math.ceil(lines / 2) : lines > 2 ? 0.6 * lines : lines
  const most = Math.max(Math.floor(w / width - 2) * filled, isPrompt ? 1 : says.length)
  return most < 20 ? Math.round(most) : Math.round(most / 10) * 10
}

/** The title of a page without a place for one: the highest of its large words, and no number or single letter. */
function largestOnTop(places: FoundPlace[]): FoundPlace | undefined {
  const isSign = (says: string) => /^(?:\p{L}|\P{L}+)$/u.test(says)
  const texts = places.filter(({ kind, isFoot, says }) => kind === 'text' && !isFoot && !isSign(says))
  const largest = Math.max(...texts.map(({ size }) => size))
  const [first] = texts.filter(({ size }) => size >= 0.6 * largest).toSorted((one, other) => one.box.y - other.box.y)
  // Where several words are as large, none of them is the title.
  const isAlone = texts.every(one => one === first || one.size !== first?.size || one.box.w !== first.box.w)
  return isAlone ? first : undefined
}

/** Line by line, but a heading comes with what it is for, and the foot at the end. */
function inReadingOrder(places: FoundPlace[]): FoundPlace[] {
  const body = places.filter(({ isFoot }) => !isFoot).toSorted((one, other) => one.box.y - other.box.y)
  const parts: FoundPlace[][] = []
  for (const place of body) {
    const own = parts.find(part => part.some(one => isHeadOf(one, place)))
    if (own) own.push(place)
    else parts.push([place])
  }
  const foot = places.filter(({ isFoot }) => isFoot)
  const rows: FoundPlace[][][] = []
  const wholeOf = (part: FoundPlace[]) => spanOf(part.map(({ box }) => box)) as Box
  for (const part of parts) {
    const row = rows.find(row => row.some(one => areBeside(wholeOf(one), wholeOf(part))))
    if (row) row.push(part)
    else rows.push([part])
  }
  const across = ([first]: FoundPlace[]) => first?.box.x ?? 0
  const inOrder = rows.flatMap(row => row.toSorted((one, other) => across(one) - across(other)))
  return [...inOrder.flat(), ...foot]
}

/** Right over it, and something else than one more of the same. */
function isHeadOf({ box, size }: FoundPlace, below: FoundPlace): boolean {
  const gap = below.box.y - bottomOf(box)
  const isOther = size !== below.size || Math.abs(box.h - below.box.h) > 4
  return (
    isOther && Math.abs(gap) < 30 && overlapOf({ ...box, y: 0, h: 1 }, { ...below.box, y: 0, h: 1 }).w > 0.5 * box.w
  )
}
