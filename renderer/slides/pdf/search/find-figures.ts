// A PDF doesn't say where its figures are. A caption tells that there is one; what the page draws beside it, how far it goes.

import type { PageBox, PdfFigure } from '../../../../shared/slides/jobs'
import { lookFrom } from './beside-caption'
import { type Area, areaOf, common, heightOf, overlapOf, widthOf } from './boxes'
import { type Found, sideOf, usualSide } from './caption-side'
import { type Caption, labelsIn, numberIn } from './captions'
import type { PageContent } from './drawings'
import { pictureAtEdge, pictureBeyondText } from './far-pictures'
import { hasRow, restOfTable } from './long-tables'
import { hasCaptions, type Page, readPage, readPaper } from './page'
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
      isDoubtful:
        isDoubtful ||
        heightOf(area) < page.bodySize || // hardly more than a rule
        page.lines.some(line => !caption.lines.includes(line) && isCutThrough(line, area)),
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
    const isFramed = name === 'beside' && side.gap === 0
    if (caption.kind === 'table' && !isFramed && (side.drawn || side.isListing)) tables.push({ found, area: side.area })
  }
  for (const { found, area } of tables) {
    for (const step of [-1, 1]) {
      for (let last = { area, page: found.page, number: found.number }; ; ) {
        const number = last.number + step
        const content = pages.get(number)
        const page = content && !content.isScan && readPage(content, paper, true)
        const rest = page && restOfTable(last.area, last.page, page, step)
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

function fractionsOf({ x0, y0, x1, y1 }: Area, { w, h }: Page): PageBox {
  return [x0 / w, y0 / h, x1 / w, y1 / h].map(side => Math.min(1, Math.max(0, side))) as PageBox
}
