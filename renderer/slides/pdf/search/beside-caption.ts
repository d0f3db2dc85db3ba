// What belongs to a caption: what the page shows over it, under it or beside it.

import {
  type Area,
  areaOf,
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
import type { Caption } from './captions'
import { hasNext, isCode, isLabel, isNote, isPanel, isSentence, likeFirst } from './kinds-of-words'
import type { Page } from './page'
import type { Piece } from './pieces'
import { isGrid, rowsOf } from './rows'
import { lengthOf, type PdfTextLine } from './text-lines'

export type SideName = 'over' | 'under' | 'beside'

export interface Side {
  area: Area
  /** The drawn piece next to the caption. */
  core: number | null
  /** From the caption to that piece. */
  gap: number
  drawn: boolean
  /** Only words, but in the letters of code, or in rows and columns. */
  isListing?: boolean
  /** It may be running text, or only a part. */
  isVague?: boolean
}

/** What belongs to a caption on one side of it. `taken`: pieces that belong to other captions. */
export function lookFrom(
  caption: Caption,
  side: SideName,
  page: Page,
  taken: ReadonlySet<unknown> = new Set(),
): Side | null {
  if (side === 'over') return contentOver(caption, page, taken)
  if (side === 'beside') return contentBeside(caption, page)
  const upsideDown = flipped(page)
  const content = contentOver(upsideDown.captions[page.captions.indexOf(caption)] ?? caption, upsideDown, taken)
  return content && { ...content, area: flip(content.area, page.h) }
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
function contentOver(caption: Caption, whole: Page, taken: ReadonlySet<unknown>): Side | null {
  const limits = limitsOf(caption, whole)
  const isOwn = (piece: Area) => overlapOf(piece, limits) > 0.52 * widthOf(piece) // one that two captions share is neither's
  const page = { ...whole, pieces: whole.pieces.filter(isOwn) }
  const straight = walkUp(caption, page, caption, taken, false)
  if (straight.box) return drawnOver(straight, straight.box, caption, page, taken)
  const walk = walkUp(caption, page, reachOf(caption, page), taken, true)
  return walk.box ? drawnOver(walk, walk.box, caption, page, taken) : wordsOver(walk.words, caption, page, taken)
}

interface Walk extends Pick<Side, 'core' | 'gap'> {
  /** Around what is drawn. */
  box: Area | null
  /** All words on the way, the nearest first. */
  words: Piece[]
}

/** `widens`: words on the way lead further to the sides. */
function walkUp(caption: Caption, page: Page, reach: Span, taken: ReadonlySet<unknown>, widens: boolean): Walk {
  const near = [...page.pieces, ...bordersOf(caption, page)]
    .filter(({ y0, y1 }) => y0 < caption.y0 - 1 && y1 < caption.y0 + 4)
    .sort((a, b) => b.y1 - a.y1)
  const walk: Walk = { box: null, core: null, gap: 0, words: [] }
  let [range, top, rows] = [reach, caption.y0, caption.y0]
  for (const piece of near) {
    if (overlapOf(piece, range) <= (caption.kind === 'table' && 'drawn' in piece && piece.drawn ? 0 : 2)) continue
    if (!('drawn' in piece) || taken.has(piece.id)) break
    const isFirst = top === caption.y0
    const named =
      isFirst && !piece.drawn && near.find(other => 'drawn' in other && other.drawn && isUnder(piece, other))
    if (top - piece.y1 > roomOver(named && 'drawn' in named ? named : piece, caption, page, isFirst)) break
    const core = page.pieces.find(({ id }) => id === walk.core)
    if (walk.box && endsFigure(piece, { core, ...walk.box, y0: rows }, caption, page)) break
    if (piece.drawn) {
      if (!walk.box) Object.assign(walk, { core: piece.id, gap: caption.y0 - piece.y1 })
      walk.box = around([walk.box ?? piece, piece])
    } else walk.words.push(piece)
    top = Math.min(top, piece.y0)
    const isUnderCell = walk.words.some(cell => cell !== piece && Math.abs(cell.x0 - piece.x0) < 1)
    const isRow = caption.kind === 'table' && !piece.drawn && (isUnderCell || hasNext(piece, page))
    if (piece.drawn || (isRow && rows - piece.y1 < 2 * page.bodySize)) rows = top
    if (walk.box || widens) range = spanAround([range, walk.box ?? piece])
  }
  return walk
}

/** Right under it, as a name in a diagram. */
const isUnder = (piece: Piece, { y1, ...drawing }: Area) =>
  overlapOf(piece, drawing) > 0 && Math.abs(piece.y0 - y1) < (piece.lines[0]?.size ?? 0)

const bordersOf = ({ lines }: Caption, { borders }: Page) => [...borders].filter(line => !lines.includes(line))

/** What is drawn, with the words in it, beside it and right over it. */
function drawnOver(
  { words, core, gap }: Walk,
  drawn: Area,
  caption: Caption,
  page: Page,
  taken: ReadonlySet<unknown>,
): Side {
  const isHeading = ({ lines: [line], y1 }: Piece) =>
    caption.kind === 'table' && line && line.size > 1.15 * page.bodySize && y1 < drawn.y0 + 0.3 * line.size
  const below = page.pieces.filter(piece => !piece.drawn && piece.y1 < caption.y0 + 4 && !isHeading(piece))
  const isIn = (line: Area, area: Area) => line.y1 > area.y0 && sharedPart(line, area) > (line.y0 < area.y1 ? 0.2 : 0.5) // a label may stand over the edge
  /** Such as the name of an axis at its end. */
  const isAtCorner = ({ lines: [line], ...word }: Piece, area: Area) =>
    line !== undefined &&
    lengthOf(line) < 8 &&
    overlapOf(word, area) > -0.5 * line.size &&
    word.y0 < area.y1 + 0.3 * line.size &&
    word.y1 > area.y0
  const withWords = (area: Area) => around([area, ...below.filter(line => isIn(line, area) || isAtCorner(line, area))])
  let box = withWords(drawn)
  for (let round = 0; round < 2; round++) box = withWords(withSides(box, caption, page, taken))
  let under = box // the row that is looked at
  for (const [i, line] of words.entries()) {
    if (Math.abs(line.y1 - (words[i - 1]?.y1 ?? 0)) > 1) under = box
    const isRest = isNote(line, words, box, caption)
    if ((line.y0 + line.y1) / 2 > under.y0 && !isRest) continue
    if (!isRest && !isLabel(line, under, caption, page, words)) break
    box = around([box, line])
  }
  if (caption.kind === 'figure') for (const line of listingOver(box, below, page)) box = around([box, line])
  return {
    area: padded(caption.kind === 'table' ? withNote(box, page) : box),
    core,
    gap,
    drawn: true,
  }
}

/** The first lines of a listing beside a picture, where they stand higher than that. */
function listingOver(box: Area, words: readonly Piece[], page: Page): Piece[] {
  const isAlike = (one: Piece, other: Piece) =>
    one.lines[0]?.font === other.lines[0]?.font && Math.abs(one.x0 - other.x0) < 1
  const isFirst = (one: Piece) => Math.abs(one.y0 - box.y0) < 3 && isMostlyIn(one, box) && isCode(one, page)
  const listing = words.filter(isFirst).slice(0, 1)
  const beside = listing.length
  for (const line of words.toSorted((a, b) => b.y1 - a.y1)) {
    const last = listing.at(-1)
    if (last && isAlike(line, last) && Math.abs(last.y0 - line.y1) < 0.4 * (line.lines[0]?.size ?? 0))
      listing.push(line)
  }
  return listing.length - beside < 4 ? listing : [] // a long one has text of its own
}

const noteWord = /^(?:(?:Notes?|Sources?|Anmerkung|Quelle|Nota|Fuente|Fonte)\s*[.:—–]|[*†‡])/i

/** A note may be set like the text around it, or a little smaller. */
function withNote(table: Area, { lines, borders, captions, bodySize }: Page): Area {
  const note: PdfTextLine[] = []
  const near = lines.filter(
    line => overlapOf(line, table) > 0 && !captions.some(caption => caption.lines.includes(line)),
  )
  const last = near.find(line => line.y0 < table.y0 + 3 && isMostlyIn(line, table))
  for (const line of near.sort((a, b) => b.y1 - a.y1)) {
    const gap = ((note.at(-1) ?? table).y0 - line.y1) / line.size
    if (gap < -0.5) continue
    const isRest = last?.font === line.font && Math.abs(last.size - line.size) < 0.1 && gap < 0.4
    const isSmall = (borders.has(line) || isRest) && line.size < 0.95 * bodySize
    const reach = note.length > 0 ? 0.5 : noteWord.test(line.text) ? 1.5 : isSmall ? 0.7 : Number.NEGATIVE_INFINITY
    if (gap > reach) break
    note.push(line)
  }
  return around([table, ...note])
}

/** A listing, or a table without a line. */
function wordsOver(words: Piece[], caption: Caption, page: Page, taken: ReadonlySet<unknown>): Side | null {
  if (words.length === 0) return null
  const isTable = caption.kind === 'table'
  const rows = around(likeFirst(words, caption, page))
  const area = isTable ? withSides(rows, caption, page, taken) : rows
  const lines = words.flatMap(piece => piece.lines)
  const isRow = rowsOf(lines).length < 2 && heightOf(rows) < 1.3 * (lines[0]?.size ?? 0) // one between rules is higher
  if (heightOf(area) < 0.012 * page.h || (isTable && isRow && lines.length < 6)) return null
  const first = words.slice(0, 3)
  const isText = ({ lines: [line] }: Piece) => bordersOf(caption, page).some(({ font }) => font === line?.font)
  const isInside = (piece: Piece) => piece.y0 > area.y0 - 1 && piece.y1 < area.y1 + 1 && sharedPart(piece, area) > 0.9
  const inside = page.pieces.filter(isInside)
  const hasRows = isTable && isGrid(inside.flatMap(piece => piece.lines))
  if (!hasRows && first.some(line => isSentence(line, page) && isText(line))) return null
  const isListing = first.every(piece => isCode(piece, page)) || hasRows
  // What touches the text over it may be a part of that.
  const isCutOff = [...bordersOf(caption, page), ...(isTable ? [] : words)].some(
    line => overlapOf(line, area) > 0 && Math.abs(area.y0 - line.y1) < 0.5 * page.bodySize,
  )
  const isVague =
    isCutOff ||
    (isRow && heightOf(rows) < 2 * page.bodySize) ||
    (!isListing && (heightOf(area) < 2.5 * page.bodySize || inside.some(piece => isSentence(piece, page))))
  return { area: padded(area), core: null, gap: caption.y0 - area.y1, drawn: false, isListing, isVague }
}

/** Whether a piece over what has been found belongs to something else. */
function endsFigure(piece: Piece, { y0, core }: Area & { core?: Piece }, { kind }: Caption, page: Page): boolean {
  if (!piece.drawn) return isSentence(piece, page) && !(kind === 'table' && hasNext(piece, page))
  if (piece.y1 > y0 + 2) return false // it stands beside that
  const isTable = piece.isRuled && isGrid(piece.lines)
  const isPicture = piece.lines.length === 0 && heightOf(piece) > 5 * page.bodySize
  const isOther =
    kind === 'table'
      ? (isPicture && core?.isRuled) || (isPanel(piece, page) && !isGrid(piece.lines))
      : isTable || isPanel(piece, page)
  return isOther || y0 - piece.y1 > (kind === 'table' ? 2.5 * page.bodySize : 0.12 * page.h)
}

/** That of a table begins or ends its frame. Others are named in a cell. */
function isInCell({ kind, y0, y1, ...span }: Caption, { lines }: Piece): boolean {
  const near = lines.filter(line => overlapOf(line, span) > 0)
  return kind === 'table' && near.some(line => line.y1 < y0 + 2) && near.some(line => line.y0 > y1 - 2)
}

/** A caption may stand in a corner that its drawing leaves free. What surrounds that drawing is a part of it. */
function contentAround(caption: Caption, page: Page): Side | null {
  const holder = page.pieces.find(piece => piece.drawn && isMostlyIn(caption, piece))
  if (!holder || page.captions.some(other => other !== caption && areaOf(common(holder, other)) > 0)) return null
  const sentences = holder.lines.filter(line => isSentence({ lines: [line] }, page))
  const isGround = holder.lines.length === 0 && heightOf(holder) < heightOf(caption) + 3 * page.bodySize
  if (isInCell(caption, holder) || areaOf(holder) > 0.7 * page.w * page.h) return null
  if (isGround || sentences.length > 2) return null
  const borders = bordersOf(caption, page)
  // Its ground may reach under the text over and under it.
  const [over, under] = [holder.y0, holder.y1].map(edge =>
    sentences.find(({ y0, y1 }) => Math.abs((y0 + y1) / 2 - edge) < page.bodySize),
  )
  let area: Area = { ...holder, y0: over?.y1 ?? holder.y0, y1: under?.y0 ?? holder.y1 }
  const rest = new Set(page.pieces.filter(piece => piece !== holder))
  for (let grown = caption.kind === 'figure'; grown; ) {
    grown = false
    for (const piece of rest) {
      const reach = (piece.drawn ? 3 : 1) * page.bodySize
      const wider = around([area, piece])
      if (overlapOf(piece, area) < -reach || Math.max(area.y0 - piece.y1, piece.y0 - area.y1) > reach) continue
      if (isSentence(piece, page) || borders.some(line => areaOf(common(line, wider)) > 0)) continue
      rest.delete(piece)
      area = wider
      grown = true
    }
  }
  return { area: padded(area), core: holder.id, gap: 0, drawn: true }
}

/** In magazines a caption stands at the left or right of its picture. */
function contentBeside(caption: Caption, page: Page): Side | null {
  const surrounding = contentAround(caption, page)
  if (surrounding) return surrounding
  const gapTo = (piece: Span) => -overlapOf(caption, piece)
  /** A narrow one stands in the middle of its column. */
  const gapToColumn = (piece: Span) => {
    const column = page.columns.find(one => overlapOf(one, piece) > 0 && gapTo(one) > 0)
    return column ? gapTo(spanAround([piece, column])) : gapTo(piece)
  }
  const level = page.pieces.filter(
    piece => piece.drawn && piece.y0 < caption.y1 && piece.y1 > caption.y0 && heightOf(piece) > 4 * page.bodySize,
  )
  const nearest = level
    .filter(piece => gapTo(piece) > 0 && gapToColumn(piece) < 0.11 * page.w)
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
    : { area: padded(nearest), core: nearest.id, gap: gapToColumn(nearest), drawn: true }
}

/** How much white may lie under a piece before it belongs to something else. */
function roomOver({ drawn, lines }: Piece, { kind }: Caption, { h, bodySize }: Page, isFirst: boolean): number {
  if (!drawn) return isFirst ? 0.06 * h : 4 * Math.max(lines[0]?.size ?? 0, bodySize)
  if (isFirst) return 0.2 * h
  return kind === 'table' ? 2 * bodySize : 0.1 * h
}

/** What stands beside it at the same height, such as a legend or the next panel. */
function withSides(start: Area, caption: Caption, page: Page, taken: ReadonlySet<unknown>): Area {
  let box = start
  const limits = limitsOf(caption, page)
  // The rules of a table are as long as its rows. What stands beside them is a note in the margin.
  const isRuled =
    caption.kind === 'table' &&
    page.pieces.some(piece => piece.isRuled && isMostlyIn(start, piece) && sharedPart(caption, piece) > 0.9)
  const isOwn = ({ id, drawn }: Piece) => !taken.has(id) && (drawn || !isRuled)
  const rest = new Set(page.pieces.filter(isOwn))
  const walls = [...page.borders, ...page.pieces.filter(({ id }) => taken.has(id))]
  const others = page.columns.filter(column => overlapOf(column, start) <= 0 && overlapOf(column, caption) <= 0)
  const middle = (area: Span) => Math.abs((area.x0 + area.x1 - caption.x0 - caption.x1) / 2)
  const areLevel = (one: Area, other: Area) => Math.abs(one.y0 - other.y0) < 1 && Math.abs(one.y1 - other.y1) < 1
  for (let grown = true; grown; ) {
    grown = false
    for (const piece of rest) {
      const height = Math.min(piece.y1, box.y1) - Math.max(piece.y0, box.y0)
      // The panels of a figure are as high as each other, and may stand far apart.
      const isLevel = piece.drawn && page.pieces.some(own => own.drawn && isMostlyIn(own, box) && areLevel(own, piece))
      if (height < 0.5 * Math.min(piece.y1 - piece.y0, box.y1 - box.y0)) continue
      if (overlapOf(piece, box) < -0.3 * page.w && !isLevel) continue
      if (others.some(column => overlapOf(column, piece) > 0.5 * widthOf(piece))) continue
      if (caption.kind === 'figure' && !piece.drawn && isSentence(piece, page)) continue
      const wider = around([box, piece])
      // Another far off, if the caption stands between.
      if (overlapOf(piece, box) < -60 && !isLevel && middle(wider) > middle(box)) continue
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

/** The caption's columns, or all the room where there is but one. */
function reachOf(caption: Caption, page: Page): Span {
  const limits = limitsOf(caption, page)
  if (page.columns.length === 1) return limits
  const isOwn = (column: Span) => overlapOf(caption, column) > Math.min(0.2 * widthOf(column), 0.5 * widthOf(caption))
  const { x0, x1 } = spanAround([caption, ...page.columns.filter(isOwn)])
  return { x0: Math.max(x0, limits.x0), x1: Math.min(x1, limits.x1) }
}

const padded = ({ x0, y0, x1, y1 }: Area): Area => ({ x0: x0 - 3, y0: y0 - 2, x1: x1 + 3, y1: y1 + 2 })
