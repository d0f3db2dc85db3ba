import type { PDFPageProxy } from 'pdfjs-dist'
import type { Size } from '../../../shared/slides/elements'

/** A stretch from left to right, in points of the page. */
export interface Span {
  x0: number
  x1: number
}

/** `y` grows downwards. */
export interface Area extends Span {
  y0: number
  y1: number
}

export interface PdfTextLine extends Area {
  text: string
  base: number
  size: number
  /** How many of its gaps are wider than those between words. */
  wideGaps: number
}

export interface PageText extends Size {
  /** The lines from the top down. */
  lines: PdfTextLine[]
}

export const widthOf = ({ x0, x1 }: Span) => x1 - x0

/** Negative for two that are apart. */
export const overlapOf = (a: Span, b: Span) => Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0)

/** How much of the narrower one lies in the other. */
export const sharedPart = (a: Span, b: Span) => overlapOf(a, b) / Math.min(widthOf(a), widthOf(b))

export function spanAround(spans: readonly Span[]): Span {
  return { x0: Math.min(...spans.map(({ x0 }) => x0)), x1: Math.max(...spans.map(({ x1 }) => x1)) }
}

/** The level text of a page. What is turned, like the name of an axis, belongs to a figure. */
export async function pdfPageLines(page: PDFPageProxy): Promise<PageText> {
  const viewport = page.getViewport({ scale: 1 })
  const toPage = new DOMMatrix(viewport.transform)
  const { items } = await page.getTextContent()
  const pieces = items.flatMap(item => {
    if (!('str' in item) || !item.str.trim()) return []
    const { b: tilt, c, d, e: x, f: base } = toPage.multiply(new DOMMatrix(item.transform))
    const size = Math.hypot(c, d)
    return size > 0 && Math.abs(tilt) <= 0.01 * size ? textAt(item.str, { x0: x, x1: x + item.width }, base, size) : []
  })
  return { w: viewport.width, h: viewport.height, lines: joinPieces(pieces) }
}

export function textAt(text: string, span: Span, base: number, size: number): PdfTextLine {
  return { text, ...span, base, size, wideGaps: 0, y0: base - 0.82 * size, y1: base + 0.22 * size }
}

function joinPieces(pieces: PdfTextLine[]): PdfTextLine[] {
  const lines: PdfTextLine[] = []
  for (const piece of pieces.toSorted((a, b) => a.base - b.base || a.x0 - b.x0)) {
    const line = lines.at(-1)
    if (line && continues(line, piece)) append(line, piece)
    else lines.push(piece)
  }
  return lines
}

function continues(line: PdfTextLine, piece: PdfTextLine): boolean {
  const size = Math.max(line.size, piece.size)
  return Math.abs(piece.base - line.base) <= 0.45 * size && piece.x0 - line.x1 < 1.4 * size && piece.x0 >= line.x0 - 1
}

function append(line: PdfTextLine, piece: PdfTextLine): void {
  const apart = piece.x0 - line.x1 > 0.18 * piece.size && !/\s$/.test(line.text)
  if (isWideGap(line, piece)) line.wideGaps++
  line.text += apart ? ` ${piece.text}` : piece.text
  line.x1 = Math.max(line.x1, piece.x1)
  line.size = Math.max(line.size, piece.size)
  line.y0 = Math.min(line.y0, piece.y0)
  line.y1 = Math.max(line.y1, piece.y1)
}

function isWideGap(left: PdfTextLine, right: PdfTextLine): boolean {
  return right.x0 - left.x1 >= 1.1 * Math.max(left.size, right.size)
}

/** Whether lines that stand side by side are a table's row. Cells that stand close have been read as one line. */
export function isTableRow(...lines: PdfTextLine[]): boolean {
  const between = lines.filter((line, i) => isWideGap(lines[i - 1] ?? line, line)).length
  return lines.reduce((gaps, { wideGaps }) => gaps + wideGaps, between) >= 2
}

/** The size in which most characters are set. */
export function bodyTextSize(lines: readonly PdfTextLine[]): number {
  const characters = new Map<number, number>()
  for (const line of lines) {
    const size = Math.round(line.size * 2) / 2
    characters.set(size, (characters.get(size) ?? 0) + line.text.length)
  }
  return [...characters].toSorted(([, a], [, b]) => b - a)[0]?.[0] ?? 10
}
