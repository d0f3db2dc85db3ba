// A PDF doesn't say where its figures are. A caption tells that there is one; what the page draws beside it, how far it goes.

import type { PageBox, PdfFigure } from '../../../shared/slides/jobs'
import { findBodyTextLines, findTextColumns } from './body-text'
import {
  type Area,
  areaOf,
  around,
  common,
  heightOf,
  overlapOf,
  type Span,
  sharedPart,
  spanAround,
  widthOf,
} from './boxes'
import { type Caption, findCaptions } from './captions'
import type { PageContent } from './drawings'
import { findFurniture } from './furniture'
import { findPieces, type Piece } from './pieces'
import { bodyFonts, bodyTextSize, type PageText, type PdfTextLine } from './text-lines'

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

export interface Page extends PageContent {
  bodySize: number
  fonts: ReadonlySet<string>
  plainFonts: ReadonlySet<string>
  columns: Span[]
  captions: Caption[]
  /** Lines at which a figure or table ends: running text and captions. */
  borders: Set<PdfTextLine>
  pieces: Piece[]
}

export interface Book {
  bodySize: number
  fonts: ReadonlySet<string>
  /** Those of pages without figures. */
  plainFonts: ReadonlySet<string>
  isFurniture: ReturnType<typeof findFurniture>
}

export function readPage(content: PageContent, { bodySize, fonts, plainFonts, isFurniture }: Book): Page {
  const lines = content.lines.filter(line => !isFurniture(line, content))
  const drawings = content.drawings.filter(drawing => !isFurniture(drawing, content))
  // On a page that lies on its side, the head and foot stand at the sides.
  const turned = content.turned.filter(
    ({ x0, x1 }) => content.w < content.h || (x0 > 0.1 * content.w && x1 < 0.9 * content.w),
  )
  const text = { ...content, lines, drawings, turned }
  const columns = findTextColumns(text, bodySize)
  const captions = findCaptions(lines, bodySize, drawings)
  const captionLines = new Set(captions.flatMap(caption => caption.lines))
  const paragraphs = findBodyTextLines(
    lines.filter(line => !captionLines.has(line)),
    columns,
    bodySize,
    fonts,
  )
  const borders = new Set([...paragraphs, ...captionLines])
  const pieces = findPieces({ ...text, borders, captionLines, bodySize })
  // What stands in a picture or a frame is no running text.
  for (const { drawn, lines } of pieces) for (const line of lines) if (drawn) borders.delete(line)
  return { ...text, bodySize, fonts, plainFonts, columns, captions, borders, pieces }
}

interface Found {
  number: number
  page: Page
  caption: Caption
  over: Side | null
  under: Side | null
}

interface Side {
  area: Area
  /** From the caption to what is drawn. */
  gap: number
  drawn: boolean
}

/** The figures and tables of a PDF, page by page. */
export function findFigures(pages: ReadonlyMap<number, PageContent>): Search {
  const book = readBook([...pages.values()])
  const all = [...pages].flatMap(([number, content]): Found[] => {
    if (content.isScan || !hasCaptions(content, book)) return []
    const page = readPage(content, book)
    const upsideDown = flipped(page)
    return page.captions.map((caption, i) => {
      const under = contentOver(upsideDown.captions[i] as Caption, upsideDown)
      return {
        number,
        page,
        caption,
        over: contentOver(caption, page),
        under: under && { ...under, area: flip(under.area, page.h) },
      }
    })
  })
  const usual = { figure: usualSide(all, 'figure'), table: usualSide(all, 'table') }
  const sides = new Map(all.map(found => [found, sideOf(found, usual, all)]))
  const seen = new Set<string>()
  const figures = all.flatMap(found => {
    const { caption, page, number } = found
    const side = sides.get(found)
    // A label that comes again names something only where there is a picture.
    if (!side || (seen.has(caption.key) && !side.drawn)) return []
    seen.add(caption.key)
    const others = all.filter(other => other !== found && other.page === page).map(other => sides.get(other)?.area)
    return {
      page: number,
      kind: caption.kind,
      label: caption.label,
      caption: caption.text,
      box: fractionsOf(side.area, page),
      room: fractionsOf(roomAround(side.area, page), page),
      rotation: page.rotation,
      isDoubtful: others.some(other => other && areaOf(common(other, side.area)) > 0.1 * areaOf(side.area)),
    }
  })
  const missed = all.filter(({ caption }) => !seen.has(caption.key))
  const order = [...pages.keys()]
  figures.sort((a, b) => order.indexOf(a.page) - order.indexOf(b.page) || a.box[1] - b.box[1])
  return { figures, missed: missed.map(({ caption: { label }, number }) => ({ label, page: number })) }
}

function readBook(texts: readonly PageContent[]): Book {
  const lines = texts.flatMap(({ lines }) => lines)
  const bodySize = bodyTextSize(lines)
  const plain = texts.filter(text => !hasCaptions(text, { bodySize }))
  return {
    bodySize,
    fonts: bodyFonts(lines, bodySize),
    plainFonts: new Set(plain.flatMap(text => text.lines.map(({ font }) => font))),
    isFurniture: findFurniture(texts),
  }
}

const hasCaptions = ({ lines }: PageText, { bodySize }: Pick<Book, 'bodySize'>) =>
  findCaptions(lines, bodySize, []).length > 0

function roomAround(area: Area, { lines, w, h }: Page): Area {
  const room = {
    x0: Math.max(0, area.x0 - 16),
    x1: Math.min(w, area.x1 + 16),
    y0: Math.max(0, area.y0 - 16),
    y1: Math.min(h, area.y1 + 16),
  }
  for (const line of lines) {
    if (overlapOf(line, area) > 0) {
      if (line.base < area.y0 + 3) room.y0 = Math.max(room.y0, Math.min(area.y0, line.y1))
      if (line.y0 > area.y1 - 3) room.y1 = Math.min(room.y1, Math.max(area.y1, line.y0))
    } else if (line.y1 > area.y0 && line.y0 < area.y1) {
      if (line.x1 <= area.x0) room.x0 = Math.max(room.x0, line.x1)
      else room.x1 = Math.min(room.x1, line.x0)
    }
  }
  return room
}

interface Usual {
  side: 'over' | 'under'
  isSure: boolean
}

/** Where the captions of a paper stand: over what they name, or under it. */
function usualSide(all: Found[], kind: Caption['kind']): Usual {
  const [overs, unders] = (['over', 'under'] as const).map(
    side =>
      all.filter(
        found => found.caption.kind === kind && found[side]?.drawn && !found[side === 'over' ? 'under' : 'over']?.drawn,
      ).length,
  ) as [number, number]
  const side = overs === unders ? (kind === 'figure' ? 'over' : 'under') : overs > unders ? 'over' : 'under'
  return { side, isSure: Math.max(overs, unders) > 4 * Math.min(overs, unders) }
}

function sideOf(found: Found, usual: Record<Caption['kind'], Usual>, all: readonly Found[]): Side | null {
  const { side, isSure } = usual[found.caption.kind]
  const [own, other] = [found[side], found[side === 'over' ? 'under' : 'over']]
  const isTaken = all.some(next => {
    const theirs = next !== found && next.page === found.page && next[usual[next.caption.kind].side]
    return !!other && !!theirs && theirs.drawn && areaOf(common(theirs.area, other.area)) > 0.5 * areaOf(other.area)
  })
  if (!other?.drawn || isTaken) return own
  if (!own) return other
  if (isSure && (own.drawn || found.caption.kind === 'figure')) return own
  return !own.drawn || other.gap + 8 < 0.6 * own.gap ? other : own
}

const flip = <A extends Area>(area: A, h: number): A => ({ ...area, y0: h - area.y1, y1: h - area.y0 })

function flipped(page: Page): Page {
  const lines = new Map(page.lines.map(line => [line, flip(line, page.h)]))
  const turned = (line: PdfTextLine) => lines.get(line) ?? line
  return {
    ...page,
    lines: [...lines.values()],
    borders: new Set([...page.borders].map(turned)),
    captions: page.captions.map(caption => ({ ...flip(caption, page.h), lines: caption.lines.map(turned) })),
    pieces: page.pieces.map(piece => flip(piece, page.h)),
  }
}

/** What belongs to the caption over it: from the caption up, until running text or white room ends it. */
export function contentOver(caption: Caption, page: Page): Side | null {
  return scan(caption, page, caption, true) ?? scan(caption, page, reachOf(caption, page), false)
}

function scan(caption: Caption, page: Page, reach: Span, drawnOnly: boolean): Side | null {
  const borders = [...page.borders].filter(line => !caption.lines.includes(line))
  const near = [...page.pieces, ...borders]
    .filter(({ y0, y1 }) => y0 < caption.y0 - 1 && y1 < caption.y0 + 4)
    .sort((a, b) => b.y1 - a.y1)
  const words: Piece[] = []
  let [box, range, top]: [Area | null, Span, number] = [null, reach, caption.y0]
  let gap = 0
  for (const piece of near) {
    if (overlapOf(piece, range) <= 2) continue
    if (!('drawn' in piece) || top - piece.y1 > roomOver(piece, caption, page, top === caption.y0)) break
    if (piece.drawn) {
      if (
        box &&
        (isPanel(piece) || box.y0 - piece.y1 > (caption.kind === 'table' ? 2.5 * page.bodySize : 0.12 * page.h))
      )
        break
      gap ||= caption.y0 - piece.y1
      box = around([box ?? piece, piece])
    } else words.push(piece)
    top = Math.min(top, piece.y0)
    if (box || !drawnOnly) range = spanAround([range, box ?? piece])
  }
  if (!box) {
    if (drawnOnly || words.length === 0) return null
    const area = around(likeFirst(words, caption, page))
    return heightOf(area) < 0.012 * page.h ? null : { area: padded(area), gap: caption.y0 - area.y1, drawn: false }
  }
  const below = page.pieces.filter(({ drawn, y1 }) => !drawn && y1 < caption.y0 + 4)
  const withWords = (area: Area) =>
    around([area, ...below.filter(line => line.y1 > area.y0 && sharedPart(line, area) > 0.5)])
  box = withWords(withSides(withWords(box), caption, page))
  for (const line of words) {
    if (line.y1 > box.y0) continue
    if (!isLabel(line, box, caption, page)) break
    box = around([box, line])
  }
  return { area: padded(box), gap, drawn: true }
}

/** How much white may lie under a piece before it belongs to something else. */
function roomOver({ drawn, lines }: Piece, { kind }: Caption, { h, bodySize }: Page, isFirst: boolean): number {
  if (!drawn) return (isFirst ? 5 : 3) * (lines[0]?.size ?? bodySize)
  if (isFirst) return 0.2 * h
  return kind === 'table' ? 2 * bodySize : 0.1 * h
}

/** Running text on a ground of its own, such as code. */
function isPanel(piece: Piece): boolean {
  const rows = new Set(piece.lines.map(({ base }) => Math.round(base)))
  return rows.size * (piece.lines[0]?.size ?? 0) > 0.55 * heightOf(piece)
}

/** Words right over a figure belong to it: its title, or the notes of a table. */
function isLabel({ lines: [line], ...piece }: Piece, box: Area, { kind }: Caption, page: Page): boolean {
  if (!line) return false
  const gap = (box.y0 - piece.y1) / line.size
  if (kind === 'table' && line.size < 0.93 * page.bodySize) return gap < 1.2
  const isWithin = piece.x0 > box.x0 - 12 && piece.x1 < box.x1 + 12
  return isWithin && gap < (page.plainFonts.has(line.font) ? 0.6 : 2.5)
}

/** Words alone are a figure as long as they look alike. */
function likeFirst(words: Piece[], { kind }: Caption, { bodySize, fonts }: Page): Piece[] {
  const first = words[0]?.lines[0]
  const end = words.findIndex(
    ({ lines: [line] }) =>
      line &&
      (line.size > 1.15 * bodySize || (kind === 'figure' && first && fonts.has(line.font) && !fonts.has(first.font))),
  )
  return end > 0 ? words.slice(0, end) : words
}

/** What stands beside it at the same height, such as a legend or the next panel. */
function withSides(start: Area, caption: Caption, page: Page): Area {
  let box = start
  const rest = new Set(page.pieces)
  for (let grown = true; grown; ) {
    grown = false
    for (const piece of rest) {
      const height = Math.min(piece.y1, box.y1) - Math.max(piece.y0, box.y0)
      if (height < 0.5 * Math.min(piece.y1 - piece.y0, box.y1 - box.y0) || overlapOf(piece, box) < -60) continue
      const wider = around([box, piece])
      const limits = limitsOf(caption, page)
      rest.delete(piece)
      if (wider.x0 < limits.x0 || wider.x1 > limits.x1 || wider.y1 > caption.y0 + 4) continue
      if (
        [...page.borders].some(line => overlapOf(line, wider) > 1 && line.y1 > wider.y0 + 1 && line.y0 < wider.y1 - 1)
      )
        continue
      if (wider.x0 < box.x0 || wider.x1 > box.x1 || wider.y0 < box.y0 || wider.y1 > box.y1) grown = true
      box = wider
    }
  }
  return box
}

/** Captions side by side share the page between them. */
function limitsOf(caption: Caption, { captions, w }: Page): Span {
  const limits = { x0: 0, x1: w }
  for (const other of captions) {
    if (other === caption || Math.abs(other.y0 - caption.y0) > 60) continue
    if (other.x1 <= caption.x0) limits.x0 = Math.max(limits.x0, (other.x1 + caption.x0) / 2)
    if (other.x0 >= caption.x1) limits.x1 = Math.min(limits.x1, (other.x0 + caption.x1) / 2)
  }
  return limits
}

/** The caption's columns. */
function reachOf(caption: Caption, page: Page): Span {
  const isOwn = (column: Span) => overlapOf(caption, column) > Math.min(0.2 * widthOf(column), 0.5 * widthOf(caption))
  const { x0, x1 } = spanAround([caption, ...page.columns.filter(isOwn)])
  const limits = limitsOf(caption, page)
  return { x0: Math.max(x0, limits.x0), x1: Math.min(x1, limits.x1) }
}

const padded = ({ x0, y0, x1, y1 }: Area): Area => ({ x0: x0 - 3, y0: y0 - 2, x1: x1 + 3, y1: y1 + 2 })

function fractionsOf({ x0, y0, x1, y1 }: Area, { w, h }: Page): PageBox {
  return [x0 / w, y0 / h, x1 / w, y1 / h].map(side => Math.min(1, Math.max(0, side))) as PageBox
}
