// A PDF doesn't say where its figures are. They are the room that its text leaves: over a figure's caption, under a table's.
import type { PageBox, PdfFigure } from '../../../shared/slides/jobs'
import { findBodyTextLines, findTextColumns } from './body-text'
import { type Caption, findCaptions, labelOf } from './captions'
import {
  type Area,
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
  paragraphs: Set<PdfTextLine>
  /** Lines at which a figure or table ends. */
  isBorder(line: PdfTextLine): boolean
}

/** From the top down. `seen`: the keys of the captions that have been taken in this PDF; these are added. */
export function findFiguresOnPage(text: PageText, bodySize: number, seen: Set<string>): FoundFigure[] {
  const columns = findTextColumns(text, bodySize)
  const paragraphs = findBodyTextLines(text.lines, columns, bodySize)
  const page: Page = {
    ...text,
    columns,
    paragraphs,
    isBorder: line => paragraphs.has(line) || !!labelOf(line, bodySize),
  }
  const captions = findCaptions(text.lines, bodySize)
  const found: { caption: Caption; area: Area }[] = []
  function take(caption: Caption, area: Area | null, leastHeight: number): void {
    if (!area || area.y1 - area.y0 < leastHeight * page.h || seen.has(caption.key)) return
    seen.add(caption.key)
    found.push({ caption, area })
  }

  for (const caption of captions) if (caption.kind === 'table') take(caption, tableUnder(caption, page), 0.02)
  const tables = found.map(({ area }) => area)
  for (const caption of captions) if (caption.kind === 'figure') take(caption, figureOver(caption, page, tables), 0.05)
  return found
    .sort((a, b) => a.area.y0 - b.area.y0)
    .map(({ caption: { kind, label, text }, area }) => ({ kind, label, caption: text, box: fractionsOf(area, page) }))
}

function tableUnder(caption: Caption, page: Page): Area | null {
  const range = rangeOf(caption, page, [caption.y1, caption.y1 + 0.12 * page.h])
  const below = page.lines.filter(line => line.y0 >= caption.y1 - 1 && sharedPart(line, range) > 0.5)
  const [first] = below
  if (!first || first.y0 - caption.y1 > 4 * Math.max(first.size, 6)) return null
  const last = lastRow(first, below, page)
  const bottom = Math.max(...below.filter(line => line.y0 < last.y1 + 0.8 * last.size).map(({ y1 }) => y1))
  return { ...range, y0: caption.y1 + 1, y1: bottom + 3 }
}

/** Down the first column, as long as the rows keep their step. */
function lastRow(first: PdfTextLine, below: PdfTextLine[], page: Page): PdfTextLine {
  const steps: number[] = []
  let last = first
  for (const line of below.filter(line => line !== first && Math.abs(line.x0 - first.x0) <= 4)) {
    const usual = steps.toSorted((a, b) => a - b)[Math.floor(steps.length / 2)] ?? 2.2 * last.size
    const step = line.base - last.base
    if (page.isBorder(line) || step > Math.max(1.8 * usual, 1.6 * last.size)) break
    steps.push(step)
    last = line
  }
  return last
}

function figureOver(caption: Caption, page: Page, tables: Area[]): Area {
  const highest = page.lines[0]?.base ?? 0
  const isRunningHead = (line: PdfTextLine) => highest < 0.08 * page.h && line.base - highest <= 2
  const borders = page.lines.filter(line => line.y1 <= caption.y0 - 1 && (page.isBorder(line) || isRunningHead(line)))
  const above = [
    ...borders.map(line => ({ span: line, bottom: line.y1 + 2 })),
    ...tables.filter(({ y1 }) => y1 < caption.y0).map(table => ({ span: table, bottom: table.y1 + 4 })),
  ]
  const topIn = (range: Span) =>
    Math.max(0.04 * page.h, ...above.filter(({ span }) => overlapOf(span, range) > 0).map(({ bottom }) => bottom))
  const range = rangeOf(caption, page, [topIn(rangeOf(caption, page)), caption.y0])
  return { ...range, y0: topIn(range), y1: caption.y0 - 2 }
}

/** The caption's columns, and with `heights` those that have no running text there: a wide figure reaches into them. */
function rangeOf(caption: Caption, page: Page, heights?: [top: number, bottom: number]): Span {
  const { columns, paragraphs, w } = page
  const isFree = (column: Span) =>
    heights &&
    ![...paragraphs].some(line => line.y1 > heights[0] && line.y0 < heights[1] && sharedPart(line, column) > 0.5)
  const taken = columns.filter(column => overlapOf(caption, column) > 0.2 * widthOf(column) || isFree(column))
  const { x0, x1 } = spanAround([caption, ...taken])
  const before = columns.findLast(column => column.x1 <= x0)?.x1 ?? 0
  const after = columns.find(column => column.x0 >= x1)?.x0 ?? w
  return { x0: x0 - Math.min(12, (x0 - before) / 2), x1: x1 + Math.min(12, (after - x1) / 2) }
}

function fractionsOf({ x0, y0, x1, y1 }: Area, { w, h }: Page): PageBox {
  return [x0 / w, y0 / h, x1 / w, y1 / h].map(side => Math.min(1, Math.max(0, side))) as PageBox
}
