// A PDF doesn't say where its figures are. They are the room that its text leaves: over a figure's caption, under a table's.
import type { PageBox, PdfFigure } from '../../../shared/slides/jobs'
import { findBodyTextLines, findTextColumns } from './body-text'
import { type Caption, findCaptions } from './captions'
import {
  type Area,
  isTableRow,
  overlapOf,
  type PageText,
  type PdfTextLine,
  type Span,
  sharedPart,
  spanAround,
  widthOf,
} from './text-lines'

export type FoundFigure = Pick<PdfFigure, 'kind' | 'label' | 'caption' | 'box'>

interface Page extends PageText {
  columns: Span[]
  captions: Caption[]
  /** Lines at which a figure or table ends: running text and captions. */
  borders: Set<PdfTextLine>
}

/**
 * The page's figures from the top down. `seen`: the keys of the captions that have been taken in this PDF; these are
 * added.
 */
export function findFiguresOnPage(text: PageText, bodySize: number, seen: Set<string>): FoundFigure[] {
  const columns = findTextColumns(text, bodySize)
  const captions = findCaptions(text.lines, bodySize)
  const paragraphs = findBodyTextLines(text.lines, columns, bodySize)
  const borders = new Set(
    text.lines.filter(line => paragraphs.has(line) || captions.some(({ lines }) => lines.includes(line))),
  )
  const page: Page = { ...text, columns, captions, borders }
  const found = new Map<Caption, Area>()
  function take(caption: Caption, area: Area | null): void {
    const leastHeight = (caption.kind === 'table' ? 0.02 : 0.05) * page.h
    if (!area || area.y1 - area.y0 < leastHeight || seen.has(caption.key)) return
    seen.add(caption.key)
    found.set(caption, area)
  }

  for (const caption of captions) if (caption.kind === 'table') take(caption, tableUnder(caption, page))
  const tables = [...found.values()]
  // Many journals set a table's caption under it too.
  for (const caption of captions) take(caption, figureOver(caption, page, tables))
  return [...found]
    .sort(([, a], [, b]) => a.y0 - b.y0)
    .map(([{ kind, label, text }, area]) => ({ kind, label, caption: text, box: fractionsOf(area, page) }))
}

function tableUnder(caption: Caption, page: Page): Area | null {
  const range = rangeOf(caption, page, [caption.y1, caption.y1 + 0.12 * page.h])
  const below = page.lines.filter(line => line.y0 >= caption.y1 - 1 && sharedPart(line, range) > 0.5)
  const first = below.find(line => !isRaised(line, below))
  if (!first || page.borders.has(first) || first.y0 - caption.y1 > 4 * Math.max(first.size, 6)) return null
  const last = lastRow(first, below, page)
  const rows = below.filter(line => line.y0 < last.y1 + 0.8 * last.size && !page.borders.has(line))
  const y1 = Math.max(...rows.map(({ y1 }) => y1)) + 0.6 * last.size // with the rule under it
  return withLastCells({ ...range, y0: caption.y1 + 1, y1 }, page)
}

/** Under ragged text, a column's right edge is only a guess. A table may reach on, up to the next column. */
function withLastCells(table: Area, { lines, columns, w }: Page): Area {
  const next = columns.find(({ x0 }) => x0 >= table.x1)?.x0 ?? w
  const cells = lines.filter(line => line.y0 >= table.y0 && line.y1 <= table.y1 && line.x1 + 12 < next)
  return { ...table, x1: Math.max(table.x1, ...cells.map(({ x1 }) => x1 + 12)) }
}

/** A footnote's mark or an exponent, which stands higher than its row and so comes first. */
function isRaised(line: PdfTextLine, lines: PdfTextLine[]): boolean {
  return lines.some(other => line.size < 0.85 * other.size && line.base > other.y0 && line.base < other.base)
}

/** Down the first column, as long as the rows keep their step. */
function lastRow(first: PdfTextLine, below: PdfTextLine[], page: Page): PdfTextLine {
  const steps: number[] = []
  let last = first
  const column = below.filter(line => line.base > first.y1 && overlapOf(line, first) > 0 && !isRaised(line, below))
  for (const line of column) {
    const usual = steps.toSorted((a, b) => a - b)[Math.floor(steps.length / 2)] ?? 2.2 * last.size
    const step = line.base - last.base
    const isNote = widthOf(line) > 0.5 * page.w && !isTableRow(line) && step > 1.3 * usual
    if (page.borders.has(line) || isNote || step > Math.max(1.8 * usual, 1.6 * last.size)) break
    if (step > 0.5 * last.size) steps.push(step)
    last = line
  }
  return last
}

function figureOver(caption: Caption, page: Page, tables: Area[]): Area {
  const lines = [...page.borders, ...runningHead(page)].filter(({ y1 }) => y1 <= caption.y0 - 1)
  const above = [
    ...lines.map(line => ({ span: line, bottom: line.y1 + 2 })),
    ...tables.filter(({ y1 }) => y1 < caption.y0).map(table => ({ span: table, bottom: table.y1 + 4 })),
  ]
  const topIn = (range: Span) =>
    Math.max(0.04 * page.h, ...above.filter(({ span }) => overlapOf(span, range) > 0).map(({ bottom }) => bottom))
  const range = rangeOf(caption, page, [topIn(rangeOf(caption, page)), caption.y0])
  return { ...range, y0: topIn(range), y1: caption.y0 - 2 }
}

/** The first line, when it stands in the margin; or a little lower, with the page's number at the edge of the text. */
function runningHead({ lines, columns, h }: Page): PdfTextLine[] {
  const base = lines[0]?.base ?? 0
  const head = lines.filter(line => line.base - base <= 2)
  const { x0, x1 } = spanAround(columns)
  const numbered = head.some(line => /^\d+$/.test(line.text) && (line.x0 <= x0 + 4 || line.x1 >= x1 - 4))
  return base < (numbered ? 0.14 : 0.08) * h ? head : []
}

type Heights = [top: number, bottom: number]

/** The caption's columns, and with `heights` those that are free there: a wide figure reaches into them. */
function rangeOf(caption: Caption, page: Page, heights?: Heights): Span {
  const { columns, w } = page
  const isOwn = (column: Span) => overlapOf(caption, column) > Math.min(0.2 * widthOf(column), 0.5 * widthOf(caption))
  const taken = columns.filter(column => isOwn(column) || (heights && isFree(column, heights, caption, page)))
  const { x0, x1 } = spanAround([caption, ...taken])
  const before = columns.findLast(column => column.x1 <= x0)?.x1 ?? 0
  const after = columns.find(column => column.x0 >= x1)?.x0 ?? w
  return { x0: x0 - Math.min(12, (x0 - before) / 2), x1: x1 + Math.min(12, (after - x1) / 2) }
}

/** The column has no text at these heights, nor a figure with a caption of its own. */
function isFree(column: Span, [top, bottom]: Heights, own: Caption, { borders, captions }: Page): boolean {
  const next = [...borders].find(line => line.y1 > top && sharedPart(line, column) > 0.5)
  if (!next) return true
  const caption = captions.find(({ lines }) => lines.includes(next))
  return next.y0 >= bottom && !(caption?.kind === 'figure' && overlapOf(caption, own) <= 0)
}

function fractionsOf({ x0, y0, x1, y1 }: Area, { w, h }: Page): PageBox {
  return [x0 / w, y0 / h, x1 / w, y1 / h].map(side => Math.min(1, Math.max(0, side))) as PageBox
}
