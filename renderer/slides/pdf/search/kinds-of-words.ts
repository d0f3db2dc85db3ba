// What the words near a caption are: running text, a heading, program code, the cells of a table or the names in a drawing.
import { type Area, heightOf, isMostlyIn, overlapOf, sharedPart, widthOf } from './boxes'
import type { Caption } from './captions'
import type { Page } from './page'
import type { Piece } from './pieces'
import { rowsOf } from './rows'
import { lengthOf, type PdfTextLine } from './text-lines'

/** A single line of running text, which no other beside it gives away. */
export function isSentence({ lines: [line] }: Pick<Piece, 'lines'>, { columns, bodySize, codeFonts }: Page): boolean {
  if (!line || lengthOf(line) < 25 || codeFonts.has(line.font) || Math.abs(line.size - bodySize) > 0.05 * bodySize)
    return false
  return !/^\(?\w\)/.test(line.text) && columns.some(({ x0 }) => line.x0 > x0 - 2 && line.x0 < x0 + 2.5 * bodySize)
}

/** "3.2 Ships", also when the number stands apart. */
function isHeading({ base }: PdfTextLine, words: readonly Piece[]): boolean {
  const row = words.flatMap(({ lines }) => lines.filter(line => line.base === base)).sort((a, b) => a.x0 - b.x0)
  return /^(?:\d+|\p{Lu}(?=\.\d))(?:\.(?:\d+|\p{Lu}))+\.?\s+\p{Lu}/u.test(row.map(({ text }) => text).join(' '))
}

/** Words right over a figure belong to it: its title, or the notes of a table. */
export function isLabel(
  { lines: [line], ...piece }: Piece,
  box: Area,
  { kind, y0: under }: Caption,
  page: Page,
  words: readonly Piece[],
): boolean {
  if (!line) return false
  const gap = (box.y0 - piece.y1) / line.size
  const isInRow = page.lines.some(
    ({ base, size }) => Math.abs(base - line.base) < line.size && size > 0.93 * page.bodySize,
  )
  const isOutside = page.codeFonts.has(line.font) && piece.x0 < box.x0 - 0.15 * page.w
  if (kind === 'table' && line.size < 0.93 * page.bodySize && !isOutside) return gap < (isInRow ? 1.2 : 2)
  const isName = words.some(other => other.lines[0] !== line && Math.abs((other.lines[0]?.base ?? 0) - line.base) < 1)
  const overhang = isName && sharedPart(piece, box) > 0.4 ? 3 * line.size : 12
  if (isHeading(line, words) || page.pieces.some(other => isSentence(other, page) && isUnderLine(piece, other)))
    return false
  const isInMiddle = Math.abs(piece.x0 + piece.x1 - box.x0 - box.x1) < 12
  const isWithin =
    (piece.x0 > box.x0 - overhang && piece.x1 < box.x1 + overhang) ||
    (kind === 'figure' &&
      isInMiddle &&
      line.size < 0.93 * page.bodySize &&
      widthOf(piece) < 0.75 * Math.max(...page.columns.map(widthOf)))
  if (!isWithin || (isSentence({ lines: [line] }, page) && !(kind === 'table' && isName))) return false
  const isLarge = line.size > 1.15 * page.bodySize // a heading
  if (isLarge && kind === 'table') return false
  const isAlike = (other: Piece) => other.lines.some(({ font }) => font === line.font)
  const isListing = page.codeFonts.has(line.font) && rowsOf(words.filter(isAlike).flatMap(one => one.lines)).length > 2
  const isInBox = page.pieces.some(one => isAlike(one) && isMostlyIn(one, box))
  if (kind === 'figure' && isListing && !isInBox) return false
  if (!page.plainFonts.has(line.font)) return gap < 4
  if (isLarge) return false
  // Over all else on the page, and over no other figure. Where the text begins, the last line of a paragraph may stand.
  const isApart =
    kind === 'figure' &&
    page.columns.every(({ x0 }) => Math.abs(piece.x0 - x0) > 2) &&
    words.every(other => other.lines.every(one => lengthOf(one) < 50)) &&
    page.captions.filter(({ y0 }) => Math.abs(y0 - under) < 20).length < 2
  const isFirst = isApart && [...page.borders].every(({ y0 }) => y0 > piece.y0)
  // In the letters of the text: a title in the middle, or the names of columns.
  const isTitle =
    kind === 'figure' &&
    (isFirst || isInMiddle) &&
    line.size < 1.1 * page.bodySize &&
    (isInBox || !page.codeFonts.has(line.font)) &&
    ![...page.borders].some(({ font }) => font === line.font)
  const isNear =
    (isName && !page.codeFonts.has(line.font)) ||
    (isApart && 2 * (box.y0 - piece.y1) < whiteOver(piece, words, page) && line.size < 1.1 * page.bodySize)
  return gap < (isTitle ? 4 : isNear ? 1.5 : 0.6)
}

/** Between the words that stand close to a piece and the text over them. */
function whiteOver(piece: Area, words: readonly Piece[], { borders }: Page): number {
  let top = piece.y0
  for (const { y0, y1, lines } of words) if (y0 < top && top - y1 < 0.8 * (lines[0]?.size ?? 0)) top = y0
  return top - Math.max(Number.NEGATIVE_INFINITY, ...[...borders].filter(({ y1 }) => y1 < top + 2).map(({ y1 }) => y1))
}

/** The last line of a paragraph may be short. */
const isUnderLine = ({ x0, y0 }: Area, line: Piece) =>
  Math.abs(line.y1 - y0) < 0.5 * (line.lines[0]?.size ?? 0) && x0 <= line.x0 + 1 && x0 > line.x0 - 30

/** Beside the raised mark of a table's note, which has been taken. */
export function isNote({ lines: [line] }: Piece, words: readonly Piece[], box: Area, { kind }: Caption): boolean {
  const isMark = ({ lines: [mark], y0 }: Piece) =>
    line &&
    mark &&
    mark.text.length < 4 &&
    mark.size < 0.9 * line.size &&
    y0 > box.y0 - 1 &&
    Math.abs(mark.base - line.base) < line.size &&
    overlapOf(mark, line) > -3 * line.size
  return kind === 'table' && words.some(isMark)
}

/** Running text on a ground of its own, such as code. */
export function isPanel({ lines, ...piece }: Piece, page: Page): boolean {
  const rows = new Set(lines.map(({ base }) => Math.round(base)))
  // Names in a diagram are short or stand side by side.
  const isInCode = isCode({ lines }, page) && lines.length < 1.5 * rows.size && lines.some(line => lengthOf(line) > 10)
  if (lines.some(line => isSentence({ lines: [line] }, page))) return true
  // The parts of a diagram have short names. A curve may be a row of dots.
  const isLong = (line: PdfTextLine) => lengthOf(line) > 25 && /\p{L}{2}/u.test(line.text)
  if (!isInCode && lines.filter(isLong).length < 0.5 * rows.size) return false
  const share = isInCode ? 0.4 : 0.55
  return rows.size * (lines[0]?.size ?? 0) > share * heightOf(piece)
}

export const isCode = ({ lines }: Pick<Piece, 'lines'>, { codeFonts }: Page) =>
  lines.length > 0 && lines.filter(({ font }) => codeFonts.has(font)).length > 0.7 * lines.length

/** Whether it has the letters of the running text around it. */
const isInText = ({ font }: PdfTextLine, { borders }: Page) => [...borders].some(line => line.font === font)

/** Whether it is a cell with another one beside it. */
export const hasNext = (cell: Piece, { pieces }: Page) =>
  pieces.some(other => other !== cell && Math.abs(other.y1 - cell.y1) < 1 && Math.abs(overlapOf(other, cell)) < 90)

/** Words alone are a figure as long as they look alike, and a table as long as its rows keep their step. */
export function likeFirst(words: Piece[], { kind }: Caption, page: Page): Piece[] {
  const { bodySize, codeFonts } = page
  if (kind === 'table') return inStep(words, page)
  const first = words[0]?.lines[0]
  const isLike = (line?: PdfTextLine) => line && first && Math.abs(line.size - first.size) < 0.05 * first.size
  const lastCode = words.findLastIndex(piece => isCode(piece, page) && isLike(piece.lines[0]))
  // Two listings may have their names over them.
  const isName = (line: PdfTextLine) =>
    words.every(({ lines: [cell] }) => cell?.base !== line.base || lengthOf(cell) < 20) &&
    words.some(({ lines: [cell] }) => cell !== line && cell?.base === line.base)
  const isOther = (line: PdfTextLine, i: number) =>
    first &&
    i > lastCode && // what stands beside code is its output
    ((codeFonts.has(first.font) && !isName(line)) ||
      (first.size < 0.9 * bodySize && line.size > 0.95 * bodySize && isInText(line, page)))
  const end = words.findIndex(
    ({ lines: [line] }, i) => line && (line.size > 1.15 * bodySize || isOther(line, i) || isHeading(line, words)),
  )
  return end > 0 ? words.slice(0, end) : words
}

function inStep(words: Piece[], page: Page): Piece[] {
  const steps: number[] = []
  let lastGap = 0
  for (const [i, piece] of words.entries()) {
    const { y1, lines } = piece
    const step = (words[i - 1]?.y1 ?? y1) - y1
    if (step < 0.75 * (lines[0]?.size ?? 0)) continue
    const usual = steps.toSorted((a, b) => a - b)[Math.floor(steps.length / 2)] ?? step
    const isText =
      isSentence(piece, page) && !words.some(word => Math.abs(word.x0 - piece.x0) < 1 && hasNext(word, page))
    const isHeading = lines.some(
      ({ size, text }) => size > 1.15 * page.bodySize && text.length > 3 && step > 1.5 * size,
    )
    if (isHeading || step > (isText ? 1.4 : 2.6) * usual) return words.slice(0, i)
    if (step > 1.4 * usual) lastGap = i
    // The last line of a paragraph is too short to tell; the one before it does.
    if (isText && lastGap > i - 3 && lastGap > 0) return words.slice(0, lastGap)
    steps.push(step)
  }
  return words
}
