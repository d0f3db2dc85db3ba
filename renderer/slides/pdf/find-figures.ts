// A PDF doesn't say where its figures are. A caption tells that there is one; what the page draws beside it, how far it goes.

import type { PageBox, PdfFigure } from '../../../shared/slides/jobs'
import { findBodyTextLines, findTextColumns, lengthOf } from './body-text'
import { type Area, around, heightOf, overlapOf, type Span, sharedPart, spanAround, widthOf } from './boxes'
import { type Caption, findCaptions, numberIn } from './captions'
import type { PageContent } from './drawings'
import { findFurniture } from './furniture'
import { findPieces, type Piece } from './pieces'
import { bodyTextSize, codeFonts, type PageText, type PdfTextLine } from './text-lines'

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
  codeFonts: ReadonlySet<string>
  plainFonts: ReadonlySet<string>
  columns: Span[]
  captions: Caption[]
  /** Lines at which a figure or table ends: running text and captions. */
  borders: Set<PdfTextLine>
  pieces: Piece[]
}

export interface Book {
  bodySize: number
  codeFonts: ReadonlySet<string>
  /** Those of pages without figures. */
  plainFonts: ReadonlySet<string>
  isFurniture: ReturnType<typeof findFurniture>
}

export function readPage(content: PageContent, { bodySize, codeFonts, plainFonts, isFurniture }: Book): Page {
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
    codeFonts,
  )
  const borders = new Set([...paragraphs, ...captionLines])
  const pieces = findPieces({ ...text, borders, captionLines, bodySize })
  // What stands in a picture or a frame is no running text.
  for (const { drawn, lines } of pieces) for (const line of lines) if (drawn) borders.delete(line)
  return { ...text, bodySize, codeFonts, plainFonts, columns, captions, borders, pieces }
}

type SideName = 'over' | 'under' | 'beside'

interface Found extends Record<SideName, Side | null> {
  number: number
  page: Page
  caption: Caption
}

interface Side {
  area: Area
  /** The drawn piece next to the caption. */
  core: number | null
  /** From the caption to that piece. */
  gap: number
  drawn: boolean
  /** Only words, but in the letters of code, or in rows and columns. */
  isListing?: boolean
}

/** The figures and tables of a PDF, page by page and from the top down. */
export function findFigures(pages: ReadonlyMap<number, PageContent>): Search {
  const book = readBook([...pages.values()])
  const all = [...pages].flatMap(([number, content]): Found[] => {
    if (content.isScan || !hasCaptions(content, book)) return []
    const page = readPage(content, book)
    return page.captions.map(caption => ({
      number,
      page,
      caption,
      over: lookFrom(caption, 'over', page),
      under: lookFrom(caption, 'under', page),
      beside: lookFrom(caption, 'beside', page),
    }))
  })
  const usual = { figure: usualSide(all, 'figure'), table: usualSide(all, 'table') }
  const chosen = new Map(all.map(found => [found, sideOf(found, usual, all)]))
  const coreOf = (found: Found) => found[chosen.get(found) ?? 'over']?.core
  const seen = new Set<string>()
  const figures: FoundFigure[] = []
  for (const found of all) {
    const { caption, page, number } = found
    const name = chosen.get(found)
    const others = all.filter(other => other !== found && other.page === page)
    const taken = new Set(others.map(coreOf).filter(core => core !== undefined && core !== coreOf(found)))
    const side = name && lookFrom(caption, name, page, taken)
    // A label that comes again names something only where there is a picture.
    if (!side || (seen.has(caption.key) && !side.drawn)) continue
    seen.add(caption.key)
    figures.push({
      page: number,
      kind: caption.kind,
      label: caption.label,
      caption: caption.text,
      box: fractionsOf(side.area, page),
      room: fractionsOf(roomAround(side.area, page), page),
      rotation: page.rotation,
      isDoubtful: side.core !== null && others.some(other => coreOf(other) === side.core),
    })
  }
  const order = [...pages.keys()]
  figures.sort((a, b) => order.indexOf(a.page) - order.indexOf(b.page) || a.box[1] - b.box[1])
  const missed = all.filter(
    ({ caption, number }) =>
      !seen.has(caption.key) &&
      // Its caption in a second language.
      !figures.some(
        ({ page, kind, label }) =>
          page === number && kind === caption.kind && numberIn(label) === numberIn(caption.label),
      ),
  )
  return { figures, missed: missed.map(({ caption: { label }, number }) => ({ label, page: number })) }
}

/** What belongs to a caption on one side of it. `taken`: pieces that belong to other captions. */
function lookFrom(caption: Caption, side: SideName, page: Page, taken: ReadonlySet<unknown> = new Set()): Side | null {
  if (side === 'over') return contentOver(caption, page, taken)
  if (side === 'beside') return contentBeside(caption, page)
  const upsideDown = flipped(page)
  const content = contentOver(upsideDown.captions[page.captions.indexOf(caption)] ?? caption, upsideDown, taken)
  return content && { ...content, area: flip(content.area, page.h) }
}

function readBook(texts: readonly PageContent[]): Book {
  const lines = texts.flatMap(({ lines }) => lines)
  const bodySize = bodyTextSize(lines)
  const plain = texts.filter(text => !hasCaptions(text, { bodySize }))
  return {
    bodySize,
    codeFonts: codeFonts(lines),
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

function sideOf(found: Found, usual: Record<Caption['kind'], Usual>, all: readonly Found[]): SideName | undefined {
  const { caption, page, beside } = found
  const { side, isSure } = usual[caption.kind]
  const otherSide = side === 'over' ? 'under' : 'over'
  const [own, other] = [found[side], found[otherSide]]
  const nearest = Math.min(...[own, other].map(next => (next?.drawn ? next.gap : Number.POSITIVE_INFINITY)))
  if (beside && beside.gap < 0.5 * nearest && nearest > 4 * page.bodySize) return 'beside'
  const isTaken = all.some(
    next => next !== found && next.page === page && other?.core === next[usual[next.caption.kind].side]?.core,
  )
  if (!other || isTaken) return own ? side : undefined
  if (!own) return other.drawn || other.isListing ? otherSide : undefined
  if (!own.drawn && !own.isListing && caption.kind === 'table' && (other.drawn || other.isListing)) return otherSide
  if (!other.drawn || (isSure && (own.drawn || caption.kind === 'figure'))) return side
  return !own.drawn || other.gap + 8 < 0.6 * own.gap ? otherSide : side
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
export function contentOver(caption: Caption, page: Page, taken: ReadonlySet<unknown> = new Set()): Side | null {
  const limits = limitsOf(caption, page)
  const own = { ...page, pieces: page.pieces.filter(piece => overlapOf(piece, limits) > 0.5 * widthOf(piece)) }
  return scan(caption, own, caption, true, taken) ?? scan(caption, own, reachOf(caption, page), false, taken)
}

/** In magazines a caption stands at the left or right of its picture. */
function contentBeside(caption: Caption, page: Page): Side | null {
  const gapTo = (piece: Area) => -overlapOf(caption, piece)
  const level = page.pieces.filter(
    piece => piece.drawn && piece.y0 < caption.y1 && piece.y1 > caption.y0 && heightOf(piece) > 4 * page.bodySize,
  )
  const nearest = level
    .filter(piece => gapTo(piece) > 0 && gapTo(piece) < 0.07 * page.w)
    .sort((a, b) => gapTo(a) - gapTo(b))[0]
  if (!nearest) return null
  const isBetween = (line: Area) =>
    overlapOf(line, nearest) <= 0 &&
    line.y0 < nearest.y1 &&
    line.y1 > nearest.y0 &&
    gapTo(line) > 0 &&
    gapTo(line) < gapTo(nearest)
  return [...page.borders].some(isBetween)
    ? null
    : { area: padded(nearest), core: nearest.id, gap: gapTo(nearest), drawn: true }
}

function scan(caption: Caption, page: Page, reach: Span, drawnOnly: boolean, taken: ReadonlySet<unknown>): Side | null {
  const borders = [...page.borders].filter(line => !caption.lines.includes(line))
  const near = [...page.pieces, ...borders]
    .filter(({ y0, y1 }) => y0 < caption.y0 - 1 && y1 < caption.y0 + 4)
    .sort((a, b) => b.y1 - a.y1)
  const words: Piece[] = []
  let [box, range, top]: [Area | null, Span, number] = [null, reach, caption.y0]
  let [gap, core]: [number, number | null] = [0, null]
  for (const piece of near) {
    if (overlapOf(piece, range) <= 2) continue
    if (
      !('drawn' in piece) ||
      taken.has(piece.id) ||
      top - piece.y1 > roomOver(piece, caption, page, top === caption.y0)
    )
      break
    if (piece.drawn) {
      if (
        box &&
        (isPanel(piece, page) || box.y0 - piece.y1 > (caption.kind === 'table' ? 2.5 * page.bodySize : 0.12 * page.h))
      )
        break
      if (!box) [gap, core] = [caption.y0 - piece.y1, piece.id]
      box = around([box ?? piece, piece])
    } else if (box && isSentence(piece, page)) break
    else words.push(piece)
    top = Math.min(top, piece.y0)
    if (box || !drawnOnly) range = spanAround([range, box ?? piece])
  }
  if (!box) {
    if (drawnOnly || words.length === 0) return null
    const rows = around(likeFirst(words, caption, page))
    const area = caption.kind === 'table' ? withSides(rows, caption, page, taken) : rows
    if (heightOf(area) < 0.012 * page.h) return null
    const isCode = words.slice(0, 3).every(({ lines: [line] }) => line && page.codeFonts.has(line.font))
    const isText = ({ lines: [line] }: Piece) => borders.some(({ font }) => font === line?.font)
    if (caption.kind === 'figure' && words.slice(0, 3).some(line => isSentence(line, page) && isText(line))) return null
    return {
      area: padded(area),
      core,
      gap: caption.y0 - area.y1,
      drawn: false,
      isListing: isCode || (caption.kind === 'table' && isGrid(words)),
    }
  }
  const below = page.pieces.filter(({ drawn, y1 }) => !drawn && y1 < caption.y0 + 4)
  const withWords = (area: Area) =>
    around([area, ...below.filter(line => line.y1 > area.y0 && sharedPart(line, area) > 0.5)])
  box = withWords(withSides(withWords(box), caption, page, taken))
  for (const line of words) {
    if (line.y1 > box.y0) continue
    if (!isLabel(line, box, caption, page, words)) break
    box = around([box, line])
  }
  return { area: padded(box), core, gap, drawn: true }
}

/** How much white may lie under a piece before it belongs to something else. */
function roomOver({ drawn, lines }: Piece, { kind }: Caption, { h, bodySize }: Page, isFirst: boolean): number {
  if (!drawn) return isFirst ? 0.06 * h : 4 * (lines[0]?.size ?? bodySize)
  if (isFirst) return 0.2 * h
  return kind === 'table' ? 2 * bodySize : 0.1 * h
}

/** Running text on a ground of its own, such as code. */
function isPanel({ lines, ...piece }: Piece, { codeFonts }: Page): boolean {
  const rows = new Set(lines.map(({ base }) => Math.round(base)))
  const isCode = lines.filter(({ font }) => codeFonts.has(font)).length > 0.7 * lines.length
  return rows.size * (lines[0]?.size ?? 0) > (isCode ? 0.4 : 0.55) * heightOf(piece)
}

/** Whether words stand in rows and columns. */
function isGrid(words: readonly Piece[]): boolean {
  const rows = new Map<number, number>()
  for (const {
    lines: [line],
  } of words) {
    if (line) rows.set(Math.round(line.base), (rows.get(Math.round(line.base)) ?? 0) + 1 + line.wideGaps)
  }
  return [...rows.values()].filter(cells => cells > 1).length > 1
}

/** Words right over a figure belong to it: its title, or the notes of a table. */
function isLabel(
  { lines: [line], ...piece }: Piece,
  box: Area,
  { kind }: Caption,
  page: Page,
  words: readonly Piece[],
): boolean {
  if (!line) return false
  const gap = (box.y0 - piece.y1) / line.size
  if (kind === 'table' && line.size < 0.93 * page.bodySize) return gap < 1.2
  const isWithin = piece.x0 > box.x0 - 12 && piece.x1 < box.x1 + 12
  if (!isWithin || isSentence({ lines: [line] }, page)) return false
  if (!page.plainFonts.has(line.font)) return gap < 4
  // In the letters of the text: a title in the middle, or the names of columns.
  const isTitle =
    Math.abs(piece.x0 + piece.x1 - box.x0 - box.x1) < 12 &&
    line.size < 1.1 * page.bodySize &&
    !page.codeFonts.has(line.font) &&
    ![...page.borders].some(({ font }) => font === line.font)
  const isName = words.some(other => other.lines[0] !== line && Math.abs((other.lines[0]?.base ?? 0) - line.base) < 1)
  return gap < (isTitle ? 4 : isName && !page.codeFonts.has(line.font) ? 1.5 : 0.6)
}

/** A single line of running text, which no other beside it gives away. */
function isSentence({ lines: [line] }: Pick<Piece, 'lines'>, { columns, bodySize, codeFonts }: Page): boolean {
  if (!line || lengthOf(line) < 25 || codeFonts.has(line.font) || Math.abs(line.size - bodySize) > 0.05 * bodySize)
    return false
  return !/^\(?\w\)/.test(line.text) && columns.some(({ x0 }) => line.x0 > x0 - 2 && line.x0 < x0 + 2.5 * bodySize)
}

/** Words alone are a figure as long as they look alike, and a table as long as its rows keep their step. */
function likeFirst(words: Piece[], { kind }: Caption, page: Page): Piece[] {
  const { bodySize, codeFonts } = page
  if (kind === 'table') return inStep(words, page)
  const first = words[0]?.lines[0]
  const end = words.findIndex(
    ({ lines: [line] }) =>
      line && (line.size > 1.15 * bodySize || (first && !codeFonts.has(line.font) && codeFonts.has(first.font))),
  )
  return end > 0 ? words.slice(0, end) : words
}

function inStep(words: Piece[], page: Page): Piece[] {
  const steps: number[] = []
  for (const [i, piece] of words.entries()) {
    const { y1, lines } = piece
    const step = (words[i - 1]?.y1 ?? y1) - y1
    if (step < 0.5 * (lines[0]?.size ?? 0)) continue
    const usual = steps.toSorted((a, b) => a - b)[Math.floor(steps.length / 2)]
    if (usual && step > (isSentence(piece, page) ? 1.4 : 2.6) * usual) return words.slice(0, i)
    steps.push(step)
  }
  return words
}

/** What stands beside it at the same height, such as a legend or the next panel. */
function withSides(start: Area, caption: Caption, page: Page, taken: ReadonlySet<unknown>): Area {
  let box = start
  const limits = limitsOf(caption, page)
  const rest = new Set(page.pieces.filter(({ id }) => !taken.has(id)))
  const walls = [...page.borders, ...page.pieces.filter(({ id }) => taken.has(id))]
  const middle = (area: Span) => Math.abs((area.x0 + area.x1 - caption.x0 - caption.x1) / 2)
  for (let grown = true; grown; ) {
    grown = false
    for (const piece of rest) {
      const height = Math.min(piece.y1, box.y1) - Math.max(piece.y0, box.y0)
      if (height < 0.5 * Math.min(piece.y1 - piece.y0, box.y1 - box.y0) || overlapOf(piece, box) < -0.3 * page.w)
        continue
      const wider = around([box, piece])
      if (overlapOf(piece, box) < -60 && middle(wider) > middle(box)) continue // a panel far off, if the caption stands between
      rest.delete(piece)
      if (wider.x0 < limits.x0 || wider.x1 > limits.x1 || wider.y1 > caption.y0 + 4) continue
      if (walls.some(line => overlapOf(line, wider) > 1 && line.y1 > wider.y0 + 1 && line.y0 < wider.y1 - 1)) continue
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
