import type { PDFPageProxy } from 'pdfjs-dist'
import type { Size } from '../../../../shared/slides/elements'
import { withWholeCharacters } from '../../../documents/pdf'
import { type Area, boxOf, product, type Span } from './boxes'

export interface PdfTextLine extends Area {
  text: string
  base: number
  size: number
  /** The font of most of it: its family and the name that the reader gives it. */
  font: string
  /** How many of its gaps are wider than those between words. */
  wideGaps: number
}

export interface PageText extends Size {
  /** In degrees, as the page was turned to be read. */
  rotation: number
  /** The lines from the top down. */
  lines: PdfTextLine[]
  /** Text that is not level, like the name of an axis. */
  turned: Area[]
}

/** The text of a page, as it is read: a page whose text runs up or down is turned first. */
export async function pdfPageText(page: PDFPageProxy): Promise<PageText> {
  const { items, styles } = await page.getTextContent()
  const texts = items.flatMap(item => ('str' in item && item.str.trim() ? item : []))
  const rotation = rotationOf(texts, page.rotate)
  const viewport = page.getViewport({ scale: 1, rotation })
  const pieces: PdfTextLine[] = []
  const turned: Area[] = []
  for (const { str, transform, width, fontName } of texts) {
    const matrix = product(viewport.transform, transform)
    const [a = 1, b = 0, c = 0, d = 1, x = 0, base = 0] = Array.from(matrix)
    const [height, along] = [Math.hypot(c, d), Math.hypot(a, b)]
    if (height === 0 || along === 0) continue
    const scale = scaleOf(width / str.length / height)
    const size = height * scale
    const font = `${styles[fontName]?.fontFamily} ${fontName}`
    if (Math.abs(b) <= 0.01 * size && a > 0)
      pieces.push(textAt(withWholeCharacters(str), { x0: x, x1: x + width }, base, size, font))
    else turned.push(boxOf([0, 0, width / along, scale], matrix))
  }
  return { w: viewport.width, h: viewport.height, rotation, lines: joinPieces(pieces), turned }
}

/** Fonts whose letters are drawings may have any unit. Where letters seem far too narrow, their width tells the height. */
const scaleOf = (letterWidth: number) => (letterWidth > 0 && letterWidth < 0.12 ? 2 * letterWidth : 1)

/** The rotation in which most of a page's text is level. */
function rotationOf(texts: readonly { str: string; transform: number[] }[], usual: number): number {
  const counts = [0, 0, 0, 0]
  for (const { str, transform } of texts) {
    const [a = 0, b = 0] = transform
    const quarter = (Math.round(Math.atan2(b, a) / (Math.PI / 2)) + 4) % 4
    // A caption weighs more than all names of a diagram's rows.
    counts[quarter] = (counts[quarter] ?? 0) + str.length * (captionWord.test(str) ? 50 : 1)
  }
  const most = Math.max(...counts)
  return most > 0.6 * counts.reduce((sum, count) => sum + count, 0) ? counts.indexOf(most) * 90 : usual
}

export function textAt(text: string, span: Span, base: number, size: number, font = ''): PdfTextLine {
  return { text, ...span, base, size, font, wideGaps: 0, y0: base - 0.82 * size, y1: base + 0.22 * size }
}

function joinPieces(pieces: PdfTextLine[]): PdfTextLine[] {
  const parts = new Map<PdfTextLine, PdfTextLine[]>()
  const lines: PdfTextLine[] = []
  const isBetweenColumns = columnsOf(pieces)
  for (const piece of pieces.toSorted((a, b) => Math.round(2 * a.base) - Math.round(2 * b.base) || a.x0 - b.x0)) {
    const line = lines.slice(-8).findLast(other => continues(other, piece))
    const isNumber = line && /^(?:Fig|Tab)\w*\.?$/i.test(line.text) && /^\d/.test(piece.text)
    if (line && (isNumber || !(piece.x0 - line.x1 > 0.7 * piece.size && isBetweenColumns(line, piece)))) {
      append(line, piece)
      parts.get(line)?.push(piece)
    } else {
      const begun = { ...piece }
      lines.push(begun)
      parts.set(begun, [piece])
    }
  }
  for (const [line, own] of parts) Object.assign(line, usualType(own))
  return lines.filter(line => !joinRaised(line, lines))
}

/** The font and size of most of a line. */
function usualType(pieces: readonly PdfTextLine[]): Pick<PdfTextLine, 'font' | 'size'> | undefined {
  const lengths = new Map<string, number>()
  const typeOf = ({ font, size }: PdfTextLine) => `${font} ${size.toFixed(1)}`
  for (const piece of pieces) lengths.set(typeOf(piece), (lengths.get(typeOf(piece)) ?? 0) + piece.text.length)
  const [most] = [...lengths].toSorted(([, a], [, b]) => b - a)[0] ?? []
  const piece = pieces.find(piece => typeOf(piece) === most)
  return piece && { font: piece.font, size: piece.size }
}

/** A letter that is a picture by itself, or begins a chapter: the words around it are no part of its line. */
const isHuge = (size: number, usual: number) => size > 3 * usual

/** An exponent or the mark of a footnote stands higher than its line, and so comes first. */
function joinRaised(mark: PdfTextLine, lines: PdfTextLine[]): boolean {
  const line = lines.find(
    ({ x0, x1, base, size }) =>
      mark.size < 0.85 * size &&
      !isHuge(size, mark.size) &&
      Math.abs(base - mark.base) < 0.6 * size &&
      mark.x0 > x0 &&
      mark.x0 < x1 + 2,
  )
  if (line) line.x1 = Math.max(line.x1, mark.x1)
  return line !== undefined
}

/** Where so many lines begin or end that it must be a column: the gap there may be no wider than that between words. */
function columnsOf(pieces: PdfTextLine[]): (left: PdfTextLine, right: PdfTextLine) => boolean {
  const [starts, ends] = [new Map<number, number>(), new Map<number, number>()]
  const add = (edges: Map<number, number>, x: number, times = 1) =>
    edges.set(Math.round(x), (edges.get(Math.round(x)) ?? 0) + times)
  const labels = pieces.filter(({ text }) => captionWord.test(text))
  // Under a caption beside another stand its other lines.
  const isBeside = (piece: PdfTextLine) =>
    labels.includes(piece) && labels.some(({ base, x0 }) => Math.abs(base - piece.base) < 1 && x0 < piece.x0 - 60)
  for (const piece of pieces) {
    add(starts, piece.x0, isBeside(piece) ? 8 : 1)
    add(ends, piece.x1)
  }
  const isEdge = (edges: Map<number, number>, x: number) =>
    [-1, 0, 1].reduce((sum, by) => sum + (edges.get(Math.round(x) + by) ?? 0), 0) >= 8
  return (left, right) => isEdge(starts, right.x0) || (left.text.length > 25 && isEdge(ends, left.x1))
}

/** A caption may be stretched to the width of its column, so that its words stand far apart. */
const captionWord = /^(?:Fig|Tab)\w*\.?(?:\s*\d|$)/i

function continues(line: PdfTextLine, piece: PdfTextLine): boolean {
  const size = Math.max(line.size, piece.size)
  const smaller = Math.min(line.size, piece.size)
  if (isHuge(size, smaller) && (Math.abs(piece.base - line.base) > 1 || piece.x0 - line.x1 > smaller)) return false
  const isNext = captionWord.test(piece.text)
  const widest = isNext && /[.:]\s*$|.{13}/.test(piece.text) ? 0.6 : !isNext && captionWord.test(line.text) ? 4 : 1.2
  return (
    Math.abs(piece.base - line.base) <= 0.45 * size && piece.x0 - line.x1 < widest * size && piece.x0 >= line.x0 - 1
  )
}

function append(line: PdfTextLine, piece: PdfTextLine): void {
  const apart = piece.x0 - line.x1 > 0.18 * piece.size && !/\s$/.test(line.text)
  if (piece.x0 - line.x1 >= 1.05 * Math.max(line.size, piece.size)) line.wideGaps++
  line.size = Math.max(line.size, piece.size)
  line.text += apart ? ` ${piece.text}` : piece.text
  line.x1 = Math.max(line.x1, piece.x1)
  line.y0 = Math.min(line.y0, piece.y0)
  line.y1 = Math.max(line.y1, piece.y1)
}

/** A Chinese character takes the room of two letters. */
export const lengthOf = ({ text }: PdfTextLine) => text.replace(/[\u3000-\u9fff\uff00-\uffef]/g, '..').length

/** Some programs draw a curve with dots or tiny letters. */
const isRead = ({ size, text }: PdfTextLine) => size >= 4 && /\p{L}/u.test(text)

/** Fonts whose letters are all equally wide: a paper sets its code in them. None when the paper itself is set so. */
export function codeFonts(lines: readonly PdfTextLine[]): Set<string> {
  const long = lines.filter(({ text }) => text.length >= 10)
  const fixed = [...new Set(long.map(({ font }) => font))].filter(font => {
    const own = long.filter(line => line.font === font)
    const latin = own.filter(line => isRead(line) && !/[^\0-\u024f]/.test(line.text)) // all Chinese characters are equally wide
    if (font.startsWith('monospace') && latin.length > 0.5 * own.length) return true
    const widths = latin.map(({ size, text, x0, x1 }) => (x1 - x0) / text.length / size).sort((a, b) => a - b)
    const usual = widths[Math.floor(widths.length / 2)] ?? 0
    const alike = widths.filter(width => Math.abs(width - usual) < 0.01 * usual)
    return widths.length > 2 && alike.length > 0.6 * widths.length
  })
  const fonts = new Set(fixed)
  const lengthOfAll = (some: readonly PdfTextLine[]) =>
    some.reduce((sum, line) => sum + (isRead(line) ? lengthOf(line) : 0), 0)
  return lengthOfAll(lines.filter(({ font }) => fonts.has(font))) > 0.85 * lengthOfAll(lines) ? new Set() : fonts
}
