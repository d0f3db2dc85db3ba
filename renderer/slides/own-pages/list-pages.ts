/*
 * Reads a template's slides and layouts into lists of places that can be filled: titles, texts,
 * pictures, tables and charts. Each page is opened as a tree, its shapes become places with a box
 * and a kind, and one of them is picked as the title and put first. The others follow in reading
 * order. What a shape doesn't say itself, such as its box or letter size, is looked up in the
 * placeholders it inherits from. Pages with nearly the same places are listed once.
 */
import { oneLine } from '../../../shared/basics/values'
import type { Box } from '../../../shared/slides/elements'
import { hasChinese } from '../../../shared/slides/fonts'
import type { JobPayload } from '../../../shared/slides/jobs'
import { footTypes, titleTypes } from '../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../shared/slides/template'
import type { PagePlace, TemplatePage } from '../../../shared/slides/template-pages'
import { inheritedFrom } from '../as-it-stands/inherited'
import { frameBox, mappingAround, nodeBox } from '../template/drawing/placement'
import { linesIn, sizeOf } from '../template/drawing/text'
import { attribute, child, descendants, firstOf, rootOfSlide } from '../template/nodes'
import { placeholderOf } from '../template/placeholders'
import { type OpenPage, openPage, shapesIn } from './page-tree'

/** What new slides can be made of: the slides that people have drawn, and the layouts on which they only write. */
export async function templatePages({ template }: JobPayload<'template:pages'>): Promise<TemplatePage[]> {
  return listPages(template)
}

export function listPages(template: TemplateParts): TemplatePage[] {
  const shown = timesShown(template)
  // The first slide counts as drawn, whatever is on it.
  const slides = template.slides.map(({ part, layout }, i) => ({
    page: readPage(template, { name: `slide ${i + 1}`, part, layout }, shown),
    isDrawn: i === 0 || isDrawnOn(template.slides[i]?.xml ?? ''),
  }))
  const drawn = slides.filter(({ isDrawn }) => isDrawn).flatMap(({ page }) => page ?? [])
  // With two or more drawn slides that are over half of all, the layouts are left out: 2 of 3 will
  // do, 1 of 1 won't.
  const isFinished = drawn.length > 1 && drawn.length > slides.length / 2
  const layouts = isFinished ? [] : layoutsOf(template).flatMap(one => readPage(template, one, shown) ?? [])
  // The first of several like pages stays. Drawn slides come before layouts, so a slide wins over
  // a layout that looks like it.
  return [...drawn, ...layouts].filter(
    ({ places }, i, all) => places.length > 0 && all.findIndex(other => isAlike(other.places, places)) === i,
  )
}

/** Its people have put more on it than words in the places of its layout. */
const isDrawnOn = (xml: string) => {
  // Three shapes with two placeholders among them count as drawn, two with two don't.
  const shapes = xml.match(/<p:(?:sp|pic|graphicFrame|cxnSp)>/g)?.length ?? 0
  const places = xml.match(/<p:ph\b/g)?.length ?? 0
  return shapes > places
}

function layoutsOf({ layouts, others }: TemplateParts): Omit<TemplatePage, 'places'>[] {
  const names = new Set<string>()
  // Names are shared across all masters: of two layouts with one name, the first is kept. A layout
  // without a name, or with a `vert` setting on any of its text bodies, is dropped.
  return [layouts, ...others.map(other => other.layouts)].flat().flatMap(layout => {
    const name = oneLine(attribute(child(rootOfSlide(layout), 'cSld'), 'name') ?? '')
    const isUpright = /<a:bodyPr\b[^<>]*\svert="/.test(layout.xml)
    if (!name || names.has(name) || isUpright) return []
    names.add(name)
    return { name, part: layout.part, layout: layout.part }
  })
}

/**
 * Compares place by place, so order matters. Heights may differ. Shifts of 5, 4 and 2 add up to 11
 * and are still alike.
 */
const isAlike = (one: PagePlace[], other: PagePlace[]) =>
  one.length === other.length &&
  one.every(({ kind, box: { x, y, w } }, i) => {
    // The lengths were compared first, so there is a place at `i`.
    const { kind: same, box } = other[i] as PagePlace
    return kind === same && Math.abs(box.x - x) + Math.abs(box.y - y) + Math.abs(box.w - w) < 12
  })

/** How many slides show each picture. */
function timesShown({ slides }: TemplateParts): Map<string, number> {
  const times = new Map<string, number>()
  // The set makes a picture that stands twice on one slide count once.
  for (const { rels } of slides)
    for (const part of new Set(Object.values(rels))) times.set(part, (times.get(part) ?? 0) + 1)
  return times
}

function readPage(
  template: TemplateParts,
  named: Omit<TemplatePage, 'places'>,
  shown: ReadonlyMap<string, number>,
): TemplatePage | undefined {
  const page = openPage(template, named, 1)
  if (!page) return undefined
  // `order` is the shape's index among all shapes of the page, so it has gaps where shapes are
  // left out.
  const found = shapesIn(page.tree).flatMap((shape, order) => placeOf(shape, order, page, shown) ?? [])
  // A title placeholder with words goes before any guess by size. Without either, the page has no
  // title and just its places.
  const title = found.find(({ isTitle }) => isTitle) ?? largestOnTop(found)
  const places = inReadingOrder(found.filter(one => one !== title)).map(asPlace)
  return { ...named, places: title ? [{ ...asPlace(title), kind: 'title' }, ...places] : places }
}

/**
 * These two serve to choose the title, and `asPlace` takes them off again.
 */
interface FoundPlace extends PagePlace {
  size: number
  isTitle: boolean
}

const asPlace = ({ size: _, isTitle: __, ...place }: FoundPlace): PagePlace => place

function placeOf(
  shape: Element,
  order: number,
  page: OpenPage,
  shown: ReadonlyMap<string, number>,
): FoundPlace | undefined {
  const mark = placeholderOf(shape)
  const box = boxOfShape(shape, page)
  if (!box || (mark && footTypes.includes(mark.type))) return undefined
  const place = { order, box, says: '', letters: 0, size: 0, isTitle: false }
  if (shape.localName === 'graphicFrame') {
    // Any frame without a table in it counts as a chart.
    const kind = descendants(shape, 'tbl')[0] ? 'table' : 'chart'
    return { ...place, kind }
  }
  const { context } = page
  if (shape.localName === 'pic') {
    const blip = child(shape, 'blipFill', 'blip')
    const part = context.rels[attribute(blip, 'r:embed') ?? ''] ?? ''
    // What recurs is the company's, and what fills the page lies under its words.
    const isOurs = (shown.get(part) ?? 0) < 2 && box.w * box.h < 0.5 * context.page.w * context.page.h
    return isOurs ? { ...place, kind: 'picture' } : undefined
  }
  // This comes before the words are read, as an empty place for a picture, table or chart is still
  // one to fill.
  if (mark && ['pic', 'clipArt', 'media'].includes(mark.type)) return { ...place, kind: 'picture' }
  if (mark && ['chart', 'tbl'].includes(mark.type)) return { ...place, kind: mark.type === 'tbl' ? 'table' : 'chart' }
  const says = linesIn(child(shape, 'txBody')).join('\n').trim()
  if (!says || descendants(shape, 'fld').some(field => attribute(field, 'type') === 'slidenum')) return undefined
  const size = sizeIn(shape, page)
  // On a page 540 high, the foot begins below 475. Small words there without a placeholder are
  // marked, and mere digits are dropped like a slide number.
  const isFoot = !mark && box.y > 0.88 * context.page.h && size <= 14
  if (isFoot && /^\d+$/.test(says)) return undefined
  const isTitle = titleTypes.includes(mark?.type ?? '')
  return {
    ...place,
    kind: 'text',
    says,
    letters: lettersIn(box, size, says),
    size,
    isTitle,
    ...(isFoot && { isFoot }),
  }
}

export function boxOfShape(shape: Element, { context, above }: OpenPage): Box | undefined {
  const mapping = mappingAround(shape, context.k)
  if (shape.localName === 'graphicFrame') return frameBox(shape, mapping)
  const place = placeholderOf(shape)
  // The shape's own box comes first, then those it inherits, since a placeholder may leave its
  // place to the layout.
  const found = firstOf([shape, ...(place ? inheritedFrom(place, above) : [])], one => nodeBox(one, mapping))
  return found && { x: found.x, y: found.y, w: found.w, h: found.h }
}

/** Of its largest letters. */
function sizeIn(shape: Element, { context, above }: OpenPage): number {
  // Sizes set on the runs win over all inherited ones.
  const own = descendants(shape, 'rPr').flatMap(run => sizeOf(run, context) ?? [])
  if (own.length > 0) return Math.max(...own)
  const place = placeholderOf(shape)
  const inherited = place ? inheritedFrom(place, above) : []
  const style = titleTypes.includes(place?.type ?? '') ? 'titleStyle' : place ? 'bodyStyle' : 'otherStyle'
  // From near to far: the shape's own list style, those it inherits, then the master's style for
  // its kind, and 18 if none has a size. Just the first level is looked at.
  const levels = [shape, ...inherited].map(one => child(one, 'txBody', 'lstStyle', 'lvl1pPr', 'defRPr'))
  return firstOf([...levels, child(context.textStyles, style, 'lvl1pPr', 'defRPr')], run => sizeOf(run, context)) ?? 18
}

/** As many as stand there now fit in any case. */
function lettersIn({ w, h }: Box, size: number, says: string): number {
  // A box of 400 by 100 at size 20 has 4 lines of 40 - 2 = 38 letters, 152 in all, which is
  // rounded to 150. Chinese letters count as twice as wide. Below 20 the number stays exact.
  const width = (hasChinese(says) ? 1 : 0.5) * size
  const lines = Math.max(1, Math.floor(h / (1.2 * size)))
  const fitting = Math.floor(Math.max(1, w / width - 2)) * lines
  const most = Math.max(fitting, says.length)
  return most < 20 ? most : Math.round(most / 10) * 10
}

/** Of a page without a place for one: the highest of its large words. */
function largestOnTop(places: FoundPlace[]): FoundPlace | undefined {
  const texts = places.filter(({ kind, isFoot }) => kind === 'text' && !isFoot)
  const largest = Math.max(...texts.map(({ size }) => size))
  // If the largest is 40, all from 24 up are candidates, and the one highest on the page is taken.
  // Without texts there is nothing to take.
  return texts.filter(({ size }) => size >= 0.6 * largest).toSorted((one, other) => one.box.y - other.box.y)[0]
}

/** Line by line. What stands at the foot comes last. */
function inReadingOrder(places: FoundPlace[]): FoundPlace[] {
  const rows: FoundPlace[][] = []
  const isFoot = (place: FoundPlace) => Number(!!place.isFoot)
  for (const place of places.toSorted((a, b) => isFoot(a) - isFoot(b) || a.box.y - b.box.y)) {
    const row = rows.at(-1)
    const [first] = row ?? []
    // Measured against the first of the row, not the last, so that a row can't creep down the
    // page. With a first one at 100 and 40 the lesser height, a place at 119 is beside it and one
    // at 120 begins a new row.
    const isBeside = first && first.box.y + 0.5 * Math.min(first.box.h, place.box.h) > place.box.y
    if (row && isBeside && isFoot(first) === isFoot(place)) row.push(place)
    else rows.push([place])
  }
  // Within a row they were still sorted by height, so they are put from left to right here.
  return rows.flatMap(row => row.toSorted((one, other) => one.box.x - other.box.x))
}
