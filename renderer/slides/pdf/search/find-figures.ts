// A PDF doesn't say where its figures are. A caption tells that there is one; what the page draws beside it, how far it goes.

import type { PageBox, PdfFigure } from '../../../../shared/slides/jobs'
import { lookFrom, type Side, type SideName } from './beside-caption'
import { type Area, areaOf, around, common, heightOf, isMostlyIn, overlapOf, widthOf } from './boxes'
import { type Caption, isContinuing, labelsIn, numberIn } from './captions'
import type { PageContent } from './drawings'
import { hasCaptions, type Page, readPage, readPaper } from './page'
import type { Piece } from './pieces'
import type { PdfTextLine } from './text-lines'

export interface FoundFigure extends Pick<PdfFigure, 'page' | 'kind' | 'label' | 'caption' | 'box'> {
  /** How far its edges may move outwards before they meet the words around it. */
  room: PageBox
  /** In degrees. The boxes are those of the page turned so. */
  rotation: number
  isDoubtful: boolean
  /** A word lies across it and its edges. */
  isStamped: boolean
}

export interface Search {
  figures: FoundFigure[]
  /** Captions without anything that they could name. */
  missed: Pick<PdfFigure, 'page' | 'label'>[]
}

interface Found extends Record<SideName, Side | null> {
  number: number
  page: Page
  caption: Caption
}

/** The figures and tables of a PDF, page by page and from the top down. */
export function findFigures(pages: ReadonlyMap<number, PageContent>): Search {
  const paper = readPaper([...pages.values()])
  const everything = [...pages].flatMap(([number, content]): Found[] => {
    if (content.isScan || !hasCaptions(content, paper)) return []
    const page = readPage(content, paper)
    return page.captions.map(caption => ({
      number,
      page,
      caption,
      over: lookFrom(caption, 'over', page),
      under: lookFrom(caption, 'under', page),
      beside: lookFrom(caption, 'beside', page),
    }))
  })
  const all = everything.filter(found => !isQuoted(found, everything))
  const usual = { figure: usualSide(all, 'figure'), table: usualSide(all, 'table') }
  const chosen = new Map(all.map(found => [found, sideOf(found, usual, all)]))
  const coreOf = (found: Found) => found[chosen.get(found) ?? 'over']?.core
  const seen = new Set<string>()
  const figures: FoundFigure[] = []
  /** Pieces by page and number. */
  const cut = new Set<string>()
  const tables: { found: Found; area: Area }[] = []
  const add = ({ caption, page, number }: Found, area: Area, isDoubtful: boolean) => {
    seen.add(caption.key)
    const room = roomAround(area, page)
    figures.push({
      page: number,
      kind: caption.kind,
      label: caption.label,
      caption: caption.text,
      box: fractionsOf(common(area, room), page),
      room: fractionsOf(room, page),
      rotation: page.rotation,
      isDoubtful: isDoubtful || page.lines.some(line => !caption.lines.includes(line) && isCutThrough(line, area)),
      isStamped: page.stamps.some(stamp => areaOf(common(stamp, area)) > 0),
    })
  }
  /** Adds the picture of a caption that stands on the page before or after. */
  const addAcross = (found: Found, steps = [-1, 1]) => {
    const { kind, label } = found.caption
    if (found.page.w > found.page.h) return false // a slide stands for itself
    const isAgain = ({ caption }: Found) => caption.kind === kind && numberIn(caption.label) === numberIn(label)
    if (all.some(other => other !== found && isAgain(other))) return false
    return steps.some(step => {
      const number = found.number + step
      const content = pages.get(number)
      const page = content && !content.isScan && readPage(content, paper)
      const picture = page && pictureAtEdge(found, page, step)
      if (!picture || cut.has(`${number} ${picture.core}`)) return false
      if (kind === 'table' && !page.pieces.some(({ id, lines }) => id === picture.core && hasRow(lines))) return false
      cut.add(`${number} ${picture.core}`)
      add({ ...found, page, number }, picture.area, false)
      return true
    })
  }
  for (const found of all) {
    const { caption, page } = found
    const name = chosen.get(found)
    const { side: usualName, isSure } = usual[caption.kind]
    if (isSure && !found[usualName] && name !== 'beside' && addAcross(found, [usualName === 'over' ? -1 : 1])) continue
    const others = all.filter(other => other !== found && other.page === page)
    const taken = new Set(others.map(coreOf).filter(core => core !== undefined && core !== coreOf(found)))
    const side = name && lookFrom(caption, name, page, taken)
    // A label that comes again names something only where there is a picture.
    if (!side || (seen.has(caption.key) && !side.drawn && !(side.isListing && caption.kind === 'table'))) continue
    cut.add(`${found.number} ${side.core}`)
    const isShared = side.core !== null && others.some(other => coreOf(other) === side.core)
    add(found, side.area, isShared || side.isVague === true)
    if (caption.kind === 'table' && (side.drawn || side.isListing)) tables.push({ found, area: side.area })
  }
  for (const { found, area } of tables) {
    for (const step of [-1, 1]) {
      for (let last = { area, page: found.page, number: found.number }; ; ) {
        const number = last.number + step
        const content = pages.get(number)
        const page = content && !content.isScan && readPage(content, paper, true)
        const rest =
          page &&
          (restOfTable(last.area, last.page, page, step) ?? (step < 0 && rowsBefore(last.area, last.page, page)))
        if (!rest || cut.has(`${number} ${rest.id}`)) break
        cut.add(`${number} ${rest.id}`)
        add({ ...found, page, number }, rest, false)
        last = { area: rest, page, number }
      }
    }
  }
  const explained = all.flatMap(found => {
    if (seen.has(found.caption.key)) return []
    const picture =
      (usual.figure.side === 'under' && pictureBeyondText(found, 'under', cut)) || pictureBeyondText(found, 'over', cut)
    if (!picture) return []
    cut.add(`${found.number} ${picture.piece.id}`)
    return { found, ...picture }
  })
  // What a paper does again and again is its way.
  const isUsual = explained.filter(({ isExplained }) => isExplained).length > 3
  for (const { found, piece, isExplained } of explained) add(found, piece, !(isExplained && isUsual))
  const isMissed = ({ caption, number }: Found) =>
    !seen.has(caption.key) &&
    // Its caption in a second language.
    !figures.some(
      ({ page, kind, label }) =>
        page === number && kind === caption.kind && numberIn(label) === numberIn(caption.label),
    )
  for (const found of all) if (isMissed(found)) addAcross(found)
  for (const figure of figures) figure.isDoubtful ||= figures.some(other => holdsOther(figure, other))
  const order = [...pages.keys()]
  figures.sort((a, b) => order.indexOf(a.page) - order.indexOf(b.page) || a.box[1] - b.box[1])
  const missed = all.filter(isMissed).map(({ caption: { label }, number }) => ({ label, page: number }))
  return { figures, missed: [...missed, ...findUnread(pages, all, paper)] }
}

/**
 * Where the text names Figure 3, and there are captions of Figures 2 and 4, that of Figure 3 couldn't be read. Nor could
 * one that is as large as a heading.
 */
function findUnread(
  pages: ReadonlyMap<number, PageContent>,
  all: readonly Found[],
  { bodySize }: Pick<Page, 'bodySize'>,
): Search['missed'] {
  const idOf = (kind: Caption['kind'], number: string, step = 0) =>
    `${kind} ${number.replace(/\d+$/, last => String(Number(last) + step))}`
  const known = new Set(
    all.flatMap(({ caption: { kind, label, lines } }) => [
      idOf(kind, numberIn(label.replace(/[a-z]$/, '')) ?? ''),
      ...lines.flatMap(line => labelsIn(line)).map(also => idOf(also.kind, also.number)), // "Fig. 2 (top) and Fig. 3 (bottom)"
    ]),
  )
  const mentions = [...pages].flatMap(([page, { lines, isScan }]) =>
    isScan ? [] : lines.flatMap(line => labelsIn(line, bodySize).map(mention => ({ ...mention, page }))),
  )
  // Its caption begins a line, whatever is wrong with it.
  return mentions
    .toSorted((a, b) => a.place - b.place)
    .flatMap(({ label, kind, number, page, isLarge }) => {
      const isKnown = (...steps: number[]) => steps.some(step => known.has(idOf(kind, number, step)))
      const isBetween = isKnown(1, 2, 3) && (isKnown(-1, -2, -3) || /\b1$/.test(number))
      if (isKnown(0) || !(isBetween || isLarge)) return []
      known.add(idOf(kind, number))
      return { label, page }
    })
}

/** A sentence may begin with a label and look like a caption. The real one is set like the others. */
function isQuoted({ caption, over, under, page }: Found, all: readonly Found[]): boolean {
  // "Table 3, continued"
  if (caption.kind === 'table' && [over, under].some(side => side?.drawn && side.gap < 2 * page.bodySize)) return false
  const styleOf = ({ text, label, lines: [line] }: Caption) =>
    `${line?.font} ${/^\W?/.exec(text.slice(label.length))?.[0]}`
  const timesOf = (style: string) => all.filter(other => styleOf(other.caption) === style).length
  const times = timesOf(styleOf(caption))
  return all.some(
    ({ caption: other }) => other !== caption && other.key === caption.key && timesOf(styleOf(other)) > 3 * times,
  )
}

/** A table may go on at the top of the next page, or have begun at the foot of the one before, which may say so. */
function restOfTable(area: Area, page: Page, other: Page, step: number): Piece | undefined {
  const goesOn = (one: Area, from: Area) => (step > 0 ? one.y0 > from.y1 + 2 : one.y1 < from.y0 - 2)
  if (besidesNotes(page).some(one => goesOn(one, area))) return undefined
  const isTold = (step > 0 ? page : other).lines.some(isContinuing)
  const edge = other.pieces
    .filter(({ drawn }) => drawn)
    .sort((a, b) => step * (a.y0 - b.y0))
    // In a book, left and right pages have other margins.
    .find(piece => isTold || Math.abs(widthOf(piece) - widthOf(area)) < 8)
  const whole = edge && (step < 0 ? withLastRows(edge, other) : withFirstRow(edge, other))
  const isBefore = (one: Area) => whole && one !== edge && (step > 0 ? one.y1 < whole.y0 + 2 : one.y0 > whole.y1 - 2)
  const isTable = whole && (hasRow(whole.lines) || hasRules(whole, other) || heightOf(whole) > 0.5 * other.h) // or a box with a note
  const isBegun = isTable && (whole.y1 > 0.8 * other.h || other.lines.some(isContinuing))
  return (step < 0 && !isBegun) || besidesNotes(other).some(isBefore) ? undefined : whole
}

/** The names of the columns may stand over the first rule. */
function withFirstRow(table: Piece, { pieces, bodySize }: Page): Piece {
  const isOver = ({ y0, y1 }: Area) => y1 < table.y0 + 3 && table.y0 - y0 < 1.5 * bodySize
  const isWithin = ({ x0, x1 }: Area) => x0 > table.x0 - 3 && x1 < table.x1 + 3
  const names = pieces.filter(
    piece => !piece.drawn && isOver(piece) && isWithin(piece) && !piece.lines.some(isContinuing),
  )
  return { ...table, ...around([table, ...names]) }
}

/** No rule need stand under the rows at the foot of a page. Their cells stand under those before. */
function withLastRows(table: Piece, { pieces, bodySize }: Page): Piece {
  const rows: Piece[] = []
  for (const cell of pieces.toSorted((a, b) => a.y0 - b.y0)) {
    const { y1 } = around([table, ...rows])
    const isUnder = !cell.drawn && cell.y0 > table.y1 - 2 && cell.y0 - y1 < 1.5 * bodySize
    if (isUnder && table.lines.some(({ x0 }) => Math.abs(x0 - cell.x0) < 2)) rows.push(cell)
  }
  return hasRow(rows) ? { ...table, ...around([table, ...rows]) } : table
}

/** Whether two cells stand side by side. */
const hasRow = (cells: readonly Area[]) => cells.some(({ y0 }, i) => Math.abs(y0 - (cells[i - 1]?.y0 ?? 0)) < 3)

/** A table of one column has a rule between each two of its rows. */
function hasRules(table: Piece, { drawings }: Page): boolean {
  const isRule = (one: Area) => heightOf(one) < 3 && overlapOf(one, table) > 0.9 * widthOf(table)
  const rules = drawings.filter(one => isRule(one) && one.y0 > table.y0 + 3 && one.y1 < table.y1 - 3)
  return table.lines.length > 2 && new Set(rules.map(({ y0 }) => Math.round(y0 / 3))).size >= table.lines.length - 1
}

/** Cells at the foot of the page before that stand where those of the table do, which begins its page. */
function rowsBefore(area: Area, page: Page, before: Page): Piece | undefined {
  if (besidesNotes(page).some(({ y1 }) => y1 < area.y0)) return undefined
  const edges = page.lines.filter(line => isMostlyIn(line, area)).map(({ x0 }) => x0)
  const rows: Piece[] = []
  for (const cell of before.pieces.toSorted((a, b) => b.y1 - a.y1)) {
    const isNext = rows.length === 0 || around(rows).y0 - cell.y1 < before.bodySize
    if (cell.drawn || !isNext || !edges.some(x0 => Math.abs(x0 - cell.x0) < 1)) break
    rows.push(cell)
  }
  const [last] = rows
  if (!last || !hasRow(rows) || last.y1 < 0.8 * before.h || [...before.borders].some(({ y1 }) => y1 > last.y1))
    return undefined
  return { ...last, ...around(rows) }
}

/** All but the words that a table goes on, and ornaments in the head or foot. */
function besidesNotes(page: Page): Area[] {
  const { borders, pieces, h } = page
  const notes = page.lines.filter(isContinuing)
  const isNote = (one: Area) => notes.some(note => isMostlyIn(one, note))
  const isOrnament = (one: Area) =>
    one.y1 < 0.1 * h || (one.y0 > 0.88 * h && 'drawn' in one && page.lines.every(line => !isMostlyIn(line, one)))
  return [...borders, ...pieces].filter(one => !isNote(one) && !isOrnament(one))
}

/** Some books explain a picture in a paragraph between it and its caption. */
function pictureBeyondText(
  { caption, page, number }: Found,
  side: Usual['side'],
  cut: ReadonlySet<string>,
): { piece: Piece; isExplained: boolean } | undefined {
  if (caption.kind !== 'figure') return undefined
  const gapTo = ({ y0, y1 }: Area) => (side === 'over' ? caption.y0 - y1 : y0 - caption.y1)
  const nearest = page.pieces
    .filter(piece => piece.drawn && gapTo(piece) > 0 && heightOf(piece) > 3 * page.bodySize)
    .sort((a, b) => gapTo(a) - gapTo(b))[0]
  if (!nearest || cut.has(`${number} ${nearest.id}`) || gapTo(nearest) > 0.3 * page.h) return undefined
  const isBetween = (one: Area) => one !== caption && gapTo(one) > 0 && gapTo(one) < gapTo(nearest)
  const isExplained = [...page.borders].some(isBetween)
  if (page.captions.some(isBetween) || (!isExplained && heightOf(nearest) < 5 * page.bodySize)) return undefined
  return { piece: nearest, isExplained }
}

/** A caption may begin its page, and its picture end the one before; or the other way round. */
function pictureAtEdge({ caption, page }: Found, other: Page, step: number): Side | undefined {
  const isBefore = (one: Area) => (step < 0 ? one.y1 < caption.y0 + 2 : one.y0 > caption.y1 - 2)
  if ([...page.borders, ...page.pieces].some(isBefore)) return undefined
  const { y0, y1 } = around([...other.borders, ...other.pieces])
  const edge = step < 0 ? y1 + 5 : y0 - 5 - heightOf(caption)
  const moved = { ...caption, y0: edge, y1: edge + heightOf(caption), lines: [] }
  const side = lookFrom(moved, step < 0 ? 'over' : 'under', { ...other, captions: [...other.captions, moved] })
  return side?.drawn && side.gap < 2 * other.bodySize ? side : undefined
}

/** Whether a cut has all of another in it, which has a caption of its own. */
function holdsOther({ page, label, box }: FoundFigure, other: FoundFigure): boolean {
  const [[x0, y0, x1, y1], [left, top, right, bottom]] = [box, other.box]
  const isAround = x0 <= left && y0 <= top && x1 >= right && y1 >= bottom
  return page === other.page && label !== other.label && isAround
}

/** Whether an edge goes through the middle of a line: it belongs to what was found, or that has too much. */
function isCutThrough(line: PdfTextLine, area: Area): boolean {
  const { y0, y1 } = common(line, area)
  const part = (y1 - y0) / heightOf(line)
  return overlapOf(line, area) > 0.5 * widthOf(line) && part > 0.4 && part < 0.7
}

/** The white around what was found may reach into the words over and under it. */
const margin = 1

function roomAround(area: Area, { lines, w, h }: Page): Area {
  const room = {
    x0: Math.max(0, area.x0 - 16),
    x1: Math.min(w, area.x1 + 16),
    y0: Math.max(0, area.y0 - 16),
    y1: Math.min(h, area.y1 + 16),
  }
  for (const line of lines) {
    const middle = (line.y0 + line.y1) / 2
    if (overlapOf(line, area) > 0) {
      if (middle < area.y0 + 3) room.y0 = Math.max(room.y0, Math.min(area.y0 + margin, line.y1))
      if (middle > area.y1 - 3) room.y1 = Math.min(room.y1, Math.max(area.y1 - margin, line.y0))
    } else if (line.y1 > area.y0 && line.y0 < area.y1) {
      if (line.x1 <= area.x0) room.x0 = Math.max(room.x0, line.x1)
      else if (line.x0 >= area.x1) room.x1 = Math.min(room.x1, line.x0) // some signs have no width and may stand inside
    }
  }
  return room
}

interface Usual {
  side: 'over' | 'under'
  /** Of those that are only words, such as listings: they may have theirs on the other side. */
  sideOfWords: 'over' | 'under'
  isSure: boolean
}

/** Where the captions of a paper stand: over what they name, or under it. */
function usualSide(all: Found[], kind: Caption['kind']): Usual {
  const captions = all.filter(({ caption }) => caption.kind === kind)
  const leadOf = (holds: (side: Side | null) => boolean | undefined) => {
    const overs = captions.filter(({ over, under }) => holds(over) && !holds(under)).length
    const unders = captions.filter(({ over, under }) => holds(under) && !holds(over)).length
    return { overs, unders }
  }
  const { overs, unders } = leadOf(side => side?.drawn)
  const words = leadOf(side => side?.drawn || side?.isListing)
  const lead = overs - unders || words.overs - words.unders || (kind === 'figure' ? 1 : -1)
  const plain = leadOf(side => side?.isListing && !side.drawn)
  const side = lead > 0 ? 'over' : 'under'
  const isSure = [{ overs, unders }, words].some(
    ({ overs, unders }) => Math.max(overs, unders) > 4 * Math.min(overs, unders),
  )
  const leadOfWords = kind === 'table' && isSure && overs + unders > 1 ? 0 : plain.overs - plain.unders
  const sideOfWords = leadOfWords === 0 ? side : leadOfWords > 0 ? 'over' : 'under'
  return { side, sideOfWords, isSure }
}

function sideOf(found: Found, usual: Record<Caption['kind'], Usual>, all: readonly Found[]): SideName | undefined {
  const { caption, page } = found
  const { isSure, sideOfWords, ...common } = usual[caption.kind]
  const side = found.over?.drawn || found.under?.drawn ? common.side : sideOfWords
  const otherSide = side === 'over' ? 'under' : 'over'
  /** Nearer to another caption, which stands where captions stand. */
  const isTaken = (look: Side | null) =>
    all.some(next => {
      const theirs = next !== found && next.page === page && next[usual[next.caption.kind].side]
      if (!theirs || typeof look?.core !== 'number' || theirs.core !== look.core) return false
      return theirs.gap <= look.gap || (look !== found[side] && found[side]?.isListing)
    })
  const [own, other] = [found[side], found[otherSide]].map(look => (isTaken(look ?? null) ? null : look))
  const beside = isTaken(found.beside) ? null : found.beside
  const isPart = (look?: Side | null) => !look?.drawn || (beside && isMostlyIn(look.area, beside.area))
  if (beside?.gap === 0 && isPart(own) && isPart(other)) return 'beside'
  const nearest = Math.min(...[own, other].map(next => (next?.drawn ? next.gap : Number.POSITIVE_INFINITY)))
  if (beside && beside.gap < 0.5 * nearest && nearest > 4 * page.bodySize) return 'beside'
  if (!other) return own ? side : undefined
  if (!own && !other.drawn && isSure && caption.kind === 'table') return undefined
  if (!own)
    return other.drawn || other.isListing || (caption.kind === 'figure' && side === 'over' && endsInRule(other, page))
      ? otherSide
      : undefined
  if (!own.drawn && !own.isListing && caption.kind === 'table' && (other.drawn || other.isListing)) return otherSide
  const isFar = own.drawn && other.gap + 8 < 0.15 * own.gap
  if (!other.drawn || (isSure && !isFar && (own.drawn || caption.kind === 'figure'))) return side
  return !own.drawn || other.gap + 8 < 0.6 * own.gap ? otherSide : side
}

/** Some papers set a figure and the caption over it between two rules as wide as the text. */
function endsInRule({ area }: Side, { drawings, w, bodySize }: Page): boolean {
  return drawings.some(
    rule => heightOf(rule) < 3 && widthOf(rule) > 0.6 * w && rule.y0 > area.y1 - 3 && rule.y0 < area.y1 + 3 * bodySize,
  )
}

function fractionsOf({ x0, y0, x1, y1 }: Area, { w, h }: Page): PageBox {
  return [x0 / w, y0 / h, x1 / w, y1 / h].map(side => Math.min(1, Math.max(0, side))) as PageBox
}
