// A PDF doesn't say where its figures are. A caption tells that there is one: what the page shows from there to the next text.

import type { PageBox, PdfFigure } from '../../../../shared/slides/jobs'
import {
  type Area,
  around,
  common,
  heightOf,
  isMostlyIn,
  overlapOf,
  type Span,
  sharedPart,
  spanAround,
  widthOf,
} from './boxes'
import { type Caption, findCaptions } from './captions'
import type { PageContent } from './drawings'
import { findBodyTextLines, findFurniture, findTextColumns, sizeOfText } from './running-text'
import { codeFonts, type PdfTextLine } from './text-lines'

export interface FoundFigure extends Pick<PdfFigure, 'page' | 'kind' | 'label' | 'caption' | 'box'> {
  /** How far its edges may move outwards before they meet the words around it. */
  room: PageBox
  /** In degrees. The boxes are those of the page turned so. */
  rotation: number
  isDoubtful: boolean
}

export interface Search {
  figures: FoundFigure[]
  /** Captions without anything that they could name. */
  missed: Pick<PdfFigure, 'page' | 'label'>[]
}

/** A page without its head and foot. */
interface Page extends PageContent {
  number: number
  bodySize: number
  columns: Span[]
  captions: Caption[]
  /** Running text and captions: there a figure ends. */
  text: PdfTextLine[]
}

type Side = 'over' | 'under'

interface Content {
  area: Area
  isDrawn: boolean
}

/** What the captions of a page that were already looked at name. */
type Taken = Map<Caption, Area>

/** The figures and tables of a PDF, page by page and from the top down. */
export function findFigures(contents: ReadonlyMap<number, PageContent>): Search {
  const pages = readPages(contents)
  const all = pages.flatMap(page => page.captions.map(caption => ({ caption, page })))
  const usual = { figure: usualSide(all, 'figure'), table: usualSide(all, 'table') }
  const found = new Map<string, { caption: Caption; page: Page; content: Content }>()
  for (const page of pages) {
    const taken: Taken = new Map()
    // Rules tell where a table ends, and so where the figure over or under it does.
    for (const caption of page.captions.toSorted((a, b) => b.kind.localeCompare(a.kind))) {
      const content = contentOf(caption, page, usual[caption.kind], taken)
      if (!content) continue
      taken.set(caption, content.area)
      // A sentence may begin like the caption, and names only words.
      const before = found.get(caption.key)
      if (!before || (content.isDrawn && !before.content.isDrawn)) found.set(caption.key, { caption, page, content })
    }
  }
  const order = [...contents.keys()]
  const figures = [...found.values()]
    .map(({ caption, page, content }) => figureOf(caption, content, page))
    .sort((a, b) => order.indexOf(a.page) - order.indexOf(b.page) || a.box[1] - b.box[1])
  const missed = all.filter(({ caption }) => !found.has(caption.key))
  return { figures, missed: missed.map(({ caption: { label }, page: { number } }) => ({ label, page: number })) }
}

function readPages(contents: ReadonlyMap<number, PageContent>): Page[] {
  const all = [...contents.values()]
  const isFurniture = findFurniture(all)
  const said = all.flatMap(page => page.lines.filter(line => !isFurniture(line, page)))
  const code = codeFonts(said)
  const bodySize = sizeOfText(said.filter(({ font }) => !code.has(font)))
  return [...contents].flatMap(([number, content]) => {
    const lines = content.lines.filter(line => !isFurniture(line, content))
    const captions = findCaptions(lines, content.drawings, bodySize)
    if (content.isScan || captions.length === 0) return []
    const own = captions.flatMap(caption => caption.lines)
    const columns = findTextColumns({ ...content, lines }, bodySize)
    const rest = lines.filter(line => !own.includes(line) && !code.has(line.font))
    const isGround = (drawing: Area) =>
      widthOf(drawing) > 0.95 * content.w || own.some(line => isMostlyIn(line, drawing))
    const drawings = content.drawings.filter(drawing => !isFurniture(drawing, content) && !isGround(drawing))
    const turned = content.turned.filter(words => !isFurniture(words, content))
    const text = [...own, ...findBodyTextLines(rest, columns, bodySize)]
    return { ...content, number, bodySize, lines, drawings, turned, columns, captions, text }
  })
}

/** Where the captions of a paper stand, by those that leave no choice. */
function usualSide(all: readonly { caption: Caption; page: Page }[], kind: Caption['kind']): Side {
  const own = all.filter(({ caption }) => caption.kind === kind)
  const lead = own.reduce((sum, { caption, page }) => {
    const [over, under] = (['over', 'under'] as const).map(side => Boolean(contentOn(side, caption, page)?.isDrawn))
    return sum + Number(over) - Number(under)
  }, 0)
  return lead > 0 || (lead === 0 && kind === 'figure') ? 'over' : 'under'
}

function contentOf(caption: Caption, page: Page, usual: Side, taken: Taken): Content | undefined {
  const found = [usual, usual === 'over' ? ('under' as const) : ('over' as const)].flatMap(
    side => contentOn(side, caption, page, taken) ?? [],
  )
  return found.find(({ isDrawn }) => isDrawn) ?? found[0]
}

/** The rules of a table are equally long. What stands between them are its cells, even whole sentences. */
function ruledTable(caption: Caption, { drawings, captions, bodySize }: Page, gapTo: (one: Area) => number) {
  const rules = wholeRules(drawings).filter(rule => overlapOf(rule, caption) > 0 && gapTo(rule) > -2)
  const [first] = rules.sort((a, b) => gapTo(a) - gapTo(b))
  if (!first || gapTo(first) > 4 * bodySize) return undefined
  const isAlike = ({ x0, x1 }: Area) => Math.abs(x0 - first.x0) < 3 && Math.abs(x1 - first.x1) < 3
  const next = captions.filter(other => gapTo(other) > 0 && overlapOf(other, first) > 0).map(gapTo)
  const area = around(rules.filter(rule => isAlike(rule) && gapTo(rule) < Math.min(...next)))
  return heightOf(area) > 2 * bodySize ? area : undefined
}

/** Some programs draw a rule cell by cell. */
function wholeRules(drawings: readonly Area[]): Area[] {
  const rules: Area[] = []
  const thin = drawings.filter(drawing => heightOf(drawing) < 3)
  for (const rule of thin.toSorted((a, b) => Math.round(a.y0) - Math.round(b.y0) || a.x0 - b.x0)) {
    const last = rules.at(-1)
    if (last && Math.abs(last.y0 - rule.y0) < 1 && rule.x0 - last.x1 < 3) rules[rules.length - 1] = around([last, rule])
    else rules.push(rule)
  }
  return rules
}

/** What stands on one side of a caption, up to the next text. */
function contentOn(side: Side, caption: Caption, page: Page, taken: Taken = new Map()): Content | undefined {
  const { bodySize, columns, h } = page
  const gapTo = ({ y0, y1 }: Area) => (side === 'over' ? caption.y0 - y1 : y0 - caption.y1)
  const endOf = (area: Area) => gapTo(area) + heightOf(area)
  const text = page.text.filter(line => !caption.lines.includes(line) && gapTo(line) > -1)
  const walls = [...text, ...[...taken.values()].filter(area => gapTo(area) > -1)]
  const roomIn = (range: Span, between: readonly Area[] = walls) =>
    Math.min(h, ...between.filter(wall => overlapOf(wall, range) > 0.1 * widthOf(wall)).map(gapTo))

  // A figure may be as wide as the columns beside its own that have no text at this height.
  const middle = (caption.x0 + caption.x1) / 2
  const isOwn = (column: Span) =>
    (column.x0 <= middle && middle <= column.x1) || overlapOf(column, caption) > 0.2 * widthOf(column)
  const own = spanAround([caption, ...columns.filter(isOwn)])
  // A table may begin right below a figure as wide as the page: its caption names nothing up there.
  const isOfOtherSide = (area?: Area) => area !== undefined && endOf(area) < 0
  const others = page.captions.filter(other => other !== caption && !isOfOtherSide(taken.get(other)))
  const isNamedAlone = (column: Span) =>
    others.some(
      other =>
        overlapOf(other, column) > 0 && gapTo(other) < roomIn(own) + 5 * bodySize && gapTo(other) > -5 * bodySize,
    )
  /** A figure that goes on beside the caption is another's. */
  const goesOn = (column: Span) =>
    page.drawings.some(one => overlapOf(one, column) > 0 && gapTo(one) < -bodySize && endOf(one) > bodySize)
  const free = columns.filter(
    column => roomIn(column) >= roomIn(own) - 2 * bodySize && !isNamedAlone(column) && !goesOn(column),
  )
  const height = roomIn(own, text)
  const isHeading = (line: PdfTextLine) => caption.kind === 'table' && line.size > 1.15 * bodySize
  const names = page.lines.filter(line => !page.text.includes(line) && !isHeading(line))
  const beside = [...page.drawings, ...page.turned, ...names].filter(
    thing => gapTo(thing) > -0.4 * bodySize && endOf(thing) < height + 2,
  )
  const range = withinNeighbours(spanAround([own, ...free]), caption, others, bodySize, beside)
  const room = roomIn(range)
  const isInRoom = (thing: Area) =>
    gapTo(thing) > -0.4 * bodySize && endOf(thing) < room + 2 && sharedPart(thing, range) > 0.5

  const table = caption.kind === 'table' ? ruledTable(caption, page, gapTo) : undefined
  const drawings = page.drawings.filter(isInRoom)
  const words = [...names, ...page.turned].filter(isInRoom)
  const pictures = caption.kind === 'figure' ? drawings.filter(drawing => heightOf(drawing) > bodySize) : []
  const rest = [...drawings, ...words].sort((a, b) => gapTo(a) - gapTo(b))
  // A diagram has white between its parts, and rows stand close.
  const parts = pictures.length > 0 ? joined(pictures, gapTo, 0.15 * h) : joined(rest, gapTo, 0.035 * h)
  if (!table && parts.length === 0) return undefined
  let area = table ?? around(parts)
  const reachOf = (thing: Area) => (page.turned.includes(thing) ? 2 : 0.7) * bodySize // the name of an axis stands apart
  const frames = [...new Set(pictures.flatMap(({ frame }) => frame ?? []))]
  const isNamed = (thing: Area) =>
    gapTo(thing) < gapTo(area) || touches(thing, area, reachOf(thing)) || frames.some(frame => isMostlyIn(thing, frame))
  for (const thing of rest) if (isNamed(thing)) area = around([area, thing])
  const isDrawn = table !== undefined || pictures.length > 0 || drawings.length > 1
  return heightOf(area) < 2 * bodySize ? undefined : { area, isDrawn }
}

/** From the caption on, until there is too much white. */
function joined(things: readonly Area[], gapTo: (thing: Area) => number, most: number): Area[] {
  let end = 0
  const sorted = things.toSorted((a, b) => gapTo(a) - gapTo(b))
  const last = sorted.findIndex(thing => {
    const isApart = gapTo(thing) - end > most
    if (!isApart) end = Math.max(end, gapTo(thing) + heightOf(thing))
    return isApart
  })
  return last < 0 ? sorted : sorted.slice(0, last)
}

const touches = (one: Area, other: Area, reach: number) =>
  overlapOf(one, other) > -reach && one.y0 < other.y1 + reach && one.y1 > other.y0 - reach

/** Captions side by side share the page between them. `things` are what stands at the height of their figures. */
function withinNeighbours(
  { x0, x1 }: Span,
  caption: Caption,
  others: readonly Caption[],
  bodySize: number,
  things: readonly Area[],
): Span {
  const range = { x0: x0 - 12, x1: x1 + 12 }
  for (const other of others) {
    if (Math.abs(other.y0 - caption.y0) > 5 * bodySize) continue
    if (other.x1 <= caption.x0) range.x0 = Math.max(range.x0, borderIn({ x0: other.x1, x1: caption.x0 }, things))
    if (other.x0 >= caption.x1) range.x1 = Math.min(range.x1, borderIn({ x0: caption.x1, x1: other.x0 }, things))
  }
  return range
}

/** A long caption beside a short one reaches nearer to the other's figure: the widest white parts them. */
function borderIn({ x0, x1 }: Span, things: readonly Span[]): number {
  let white = { x0, x1: x0 }
  let end = x0
  const between = things.filter(thing => thing.x1 > x0 && thing.x0 < x1 && (thing.x0 > x0 || thing.x1 < x1))
  for (const thing of [...between.toSorted((a, b) => a.x0 - b.x0), { x0: x1, x1 }]) {
    if (thing.x0 - end > widthOf(white)) white = { x0: end, x1: thing.x0 }
    end = Math.max(end, thing.x1)
  }
  return widthOf(white) > 0 ? (white.x0 + white.x1) / 2 : (x0 + x1) / 2
}

function figureOf({ kind, label, text }: Caption, { area, isDrawn }: Content, page: Page): FoundFigure {
  const { number, rotation } = page
  const { x0, y0, x1, y1 } = area
  const padded = { x0: x0 - 3, y0: y0 - 2, x1: x1 + 3, y1: y1 + 2 }
  const room = roomAround(padded, page)
  const isCut = page.text.some(line => touches(line, area, 0))
  return {
    ...{ page: number, kind, label, caption: text, rotation },
    box: fractionsOf(common(padded, room), page),
    room: fractionsOf(room, page),
    isDoubtful: isCut || (kind === 'figure' && !isDrawn),
  }
}

function roomAround(area: Area, { lines, w, h }: Page): Area {
  const room = {
    x0: Math.max(0, area.x0 - 16),
    x1: Math.min(w, area.x1 + 16),
    y0: Math.max(0, area.y0 - 16),
    y1: Math.min(h, area.y1 + 16),
  }
  for (const line of lines) {
    if (overlapOf(line, area) > 0) {
      if (line.y1 < area.y0 + 3) room.y0 = Math.max(room.y0, Math.min(area.y0, line.y1))
      if (line.y0 > area.y1 - 3) room.y1 = Math.min(room.y1, Math.max(area.y1, line.y0))
    } else if (line.y1 > area.y0 && line.y0 < area.y1) {
      if (line.x1 <= area.x0) room.x0 = Math.max(room.x0, line.x1)
      else if (line.x0 >= area.x1) room.x1 = Math.min(room.x1, line.x0)
    }
  }
  return room
}

function fractionsOf({ x0, y0, x1, y1 }: Area, { w, h }: Page): PageBox {
  return [x0 / w, y0 / h, x1 / w, y1 / h].map(side => Math.min(1, Math.max(0, side))) as PageBox
}
