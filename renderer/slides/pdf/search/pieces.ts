// What a page shows besides its running text, in pieces that belong together.
import { type Area, around, heightOf, isMostlyIn, overlapOf, type Span, sharedPart, widthOf } from './boxes'
import { namesTable } from './captions'
import type { Drawing } from './drawings'
import { lengthOf, type PageText, type PdfTextLine } from './text-lines'

export interface Piece extends Area {
  /** A picture, a diagram, a ruled table: not only words. */
  drawn: boolean
  /** What stands between rules of one length. */
  isRuled?: boolean
  lines: PdfTextLine[]
  /** Its place on the page, by which it is known upside down too. */
  id: number
}

interface Content extends PageText {
  drawings: readonly Drawing[]
  borders: ReadonlySet<PdfTextLine>
  captionLines: ReadonlySet<PdfTextLine>
  columns: readonly Span[]
  bodySize: number
}

export function findPieces(page: Content): Piece[] {
  const groups: Area[] = []
  const rules: Area[] = []
  const frames = new Map<string, { frame: Area; content: Area }>()
  for (const { frame, ...drawing } of page.drawings) {
    if (widthOf(drawing) * heightOf(drawing) > 0.7 * page.w * page.h) continue // the page's ground
    if (widthOf(drawing) > 0.99 * page.w && heightOf(drawing) < 0.1 * page.h) continue // the head or foot of a slide
    const key = frame && `${frame.x0} ${frame.y0} ${frame.x1} ${frame.y1}`
    const known = key && frames.get(key)
    if (known) grow(known.content, drawing)
    else if (key) frames.set(key, { frame, content: { ...drawing } })
    else if (isRule(drawing, page.bodySize)) rules.push({ ...drawing })
    else addTo(groups, { ...drawing }, 2)
  }
  for (const { frame, content } of frames.values()) {
    // One that reaches over the caption, or over a paragraph above the picture, says nothing about the words in it.
    const isLoose = [...page.borders].some(
      line => holds(frame, line) && (page.captionLines.has(line) || line.y1 < content.y0 - page.bodySize),
    )
    const others = content.y0 - frame.y0 > page.bodySize ? linesInto(frame, content, page.lines) : []
    for (const words of [...page.lines, ...page.turned]) {
      if (!holds(frame, words) || page.borders.has(words as PdfTextLine) || others.includes(words)) continue
      if (!isLoose || touches(content, words, 0.5 * page.bodySize)) grow(content, words)
    }
    addTo(groups, content, -1) // pictures may stand side by side without a gap
  }
  const whole = joinedRules(rules)
  const blocks = ruledBlocks(whole, page)
  for (const block of blocks) addTo(groups, { ...block }, 2)
  for (const rule of whole) addTo(groups, rule, 2)
  for (const text of page.turned) addTo(groups, { ...text }, 6)

  const pieces: Piece[] = groups.map((group, id) => ({
    ...group,
    drawn: true,
    isRuled: blocks.some(block => isMostlyIn(group, block)),
    lines: [],
    id,
  }))
  const drawn = [...pieces]
  for (const line of page.lines) {
    if (page.captionLines.has(line)) continue
    const piece = drawn.find(piece => holds(piece, line))
    if (piece) piece.lines.push(line)
    else if (!page.borders.has(line)) {
      const { x0, y0, x1, y1 } = line
      pieces.push({ x0, y0, x1, y1, drawn: false, lines: [line], id: pieces.length })
    }
  }
  for (const piece of drawn) {
    const [line] = piece.lines
    for (const own of piece.lines) grow(piece, own)
    const isMark = Math.max(widthOf(piece), heightOf(piece)) < 2.5 * page.bodySize && piece.lines.length === 0
    // A line under words, or a ground behind them, makes no picture of them. Nor does a ring round a word.
    if (
      heightOf(piece) < Math.max(3, piece.lines.length === 0 ? widthOf(piece) / 30 : 0) ||
      (isMark && ([...page.borders].some(line => touches(line, piece, 0)) || isBullet(piece, page))) ||
      isRoundWord(piece, page) ||
      (line &&
        piece.lines.every(({ base }) => base === line.base) &&
        widthOf(around(piece.lines)) > 0.2 * widthOf(piece) &&
        line.size < 1.5 * page.bodySize &&
        heightOf(piece) < 2.2 * line.size)
    )
      piece.drawn = false
  }
  return pieces.filter(({ drawn, lines }) => drawn || lines.length > 0)
}

/** Such as the frame of a key in a sentence. */
const isRoundWord = (frame: Piece, { lines, bodySize }: Content) =>
  frame.lines.length === 0 &&
  heightOf(frame) < 2 * bodySize &&
  lines.some(
    ({ base, ...line }) =>
      base > frame.y0 && base < frame.y1 && sharedPart(line, frame) > 0.9 && widthOf(line) > 1.5 * widthOf(frame),
  )

/** Before the first line of a point. */
const isBullet = (mark: Area, { lines }: Content) =>
  lines.some(
    line =>
      lengthOf(line) > 25 &&
      line.x0 > mark.x1 &&
      line.x0 - mark.x1 < 1.5 * line.size &&
      line.y0 < mark.y0 &&
      line.y1 > mark.y1,
  )

/** Lines that reach into a picture's place from above or from the side, such as the last ones of a listing. */
function linesInto(frame: Area, { y0 }: Area, lines: readonly PdfTextLine[]): Area[] {
  const outside: PdfTextLine[] = []
  for (const line of lines.filter(({ y1, size }) => y1 < y0 + size)) {
    const goesOn = outside.some(
      last => last.font === line.font && overlapOf(last, line) > 0 && Math.abs(line.y0 - last.y1) < 0.4 * line.size,
    )
    const sticksOut = line.x0 < frame.x0 - line.size || line.x1 > frame.x1 + line.size
    if (goesOn || sticksOut || !holds(frame, line)) outside.push(line)
  }
  return outside
}

/** Also a short part of one, as between two cells. */
const isRule = (drawing: Area, bodySize: number) =>
  heightOf(drawing) < 0.6 * bodySize || (heightOf(drawing) <= 3 * bodySize && widthOf(drawing) > 3 * heightOf(drawing))

const touches = (a: Area, b: Area, reach: number) =>
  a.x0 <= b.x1 + reach && b.x0 <= a.x1 + reach && a.y0 <= b.y1 + reach && b.y0 <= a.y1 + reach

function grow(a: Area, b: Area): void {
  a.x0 = Math.min(a.x0, b.x0)
  a.y0 = Math.min(a.y0, b.y0)
  a.x1 = Math.max(a.x1, b.x1)
  a.y1 = Math.max(a.y1, b.y1)
}

const holds = (box: Area, { x0, x1, y0, y1 }: Area) => {
  const [x, y] = [(x0 + x1) / 2, (y0 + y1) / 2]
  return x >= box.x0 && x <= box.x1 && y >= box.y0 && y <= box.y1
}

/** A table draws its rules, and the grounds of its rows, cell by cell. */
function joinedRules(rules: Area[]): Area[] {
  const whole: Area[] = []
  for (const rule of rules.toSorted((a, b) => Math.round(a.y0) - Math.round(b.y0) || a.x0 - b.x0)) {
    let i = whole.length - 1
    while (i >= 0 && !continues(whole[i] ?? rule, rule)) i = (whole[i]?.y0 ?? 0) < rule.y0 - 2 ? -1 : i - 1
    const before = whole[i]
    if (before) grow(before, rule)
    else whole.push({ ...rule })
  }
  return whole
}

const continues = (rule: Area, next: Area) =>
  Math.abs(rule.y0 - next.y0) < 1 && Math.abs(rule.y1 - next.y1) < 1 && next.x0 - rule.x1 < 3 && next.x0 >= rule.x0 - 1

/** What lies between rules of one length, such as a table. */
function ruledBlocks(rules: Area[], { w, columns, drawings, lines, borders, captionLines, bodySize }: Content): Area[] {
  const blocks: Area[] = []
  const sides = drawings.filter(side => widthOf(side) < 3 && heightOf(side) > 3)
  /** Like the wires of a drawing, or the rules round a note in the margin. */
  const isShort = (rule: Area) => widthOf(rule) < 0.12 * w
  const isInText = (rule: Area) => columns.some(column => sharedPart(rule, column) > 0.9)
  const rest = new Set(rules.filter(rule => widthOf(rule) > 0.08 * w && (!isShort(rule) || isInText(rule))))
  const isWithTable = [...captionLines].some(namesTable)
  for (const first of rest) {
    if (blocks.some(block => holds(block, first))) continue // under some cells only
    const block = { ...first }
    const isCaptioned = isUnderTableCaption(first)
    for (const rule of rest) {
      if (rule.y0 <= block.y1 || Math.abs(rule.x0 - first.x0) > 3 || Math.abs(rule.x1 - first.x1) > 3) continue
      if (heightOf(rule) > 3 && rule.y0 - block.y1 > 1.5 * heightOf(rule)) break // the ground of every second row
      const between = lines.filter(
        line =>
          line.base > block.y1 &&
          line.base < rule.y1 + 1 &&
          overlapOf(line, first) > (captionLines.has(line) ? 0 : Math.min(0.3 * widthOf(line), 0.9 * widthOf(first))),
      )
      if (isShort(first) && (between.length === 0 || between.some(({ x0 }) => x0 < first.x0 - 5))) break
      if ((between.length === 0 || endsBox(block, rule)) && rule.y0 - block.y1 > 20) break
      if (isWithTable && between.some(line => isBetweenBoxes(line, block, rule))) break
      const isFirst = heightOf(block) === heightOf(first)
      // After some rows, whole lines from the edge are the text under the table.
      if (!isFirst && between.filter(line => isText(line, first)).length > 2) break
      if (between.some(line => endsBlock(line, first, isFirst && isCaptioned))) break
      grow(block, rule)
      rest.delete(rule)
    }
    if (heightOf(block) > 6) blocks.push(block)
  }
  return blocks

  /**
   * The sides of a plot or box end at its foot. Another may stand under it, but not under the caption, however far to
   * the left or right that is.
   */
  function endsBox({ x0, x1, y1 }: Area, next: Area): boolean {
    const at = (x: number, y: number) =>
      sides.filter(side => Math.abs(side.x0 - x) < 3 && side.y0 < y + 3 && side.y1 > y - 3)
    const isFoot = (x: number) => at(x, y1).length > 0 && at(x, y1).every(side => side.y1 < y1 + 3)
    if (!isFoot(x0) || !isFoot(x1)) return false
    return at(x0, next.y0).length === 0 || [...captionLines].some(({ base }) => base > y1 && base < next.y0)
  }

  /** Words that begin at the edge of two boxes and have no side beside them. */
  function isBetweenBoxes(line: PdfTextLine, { x0, y1 }: Area, next: Area): boolean {
    const hasSide = (y: number) => sides.some(side => Math.abs(side.x0 - x0) < 5 && side.y0 < y && side.y1 > y)
    const isAtEdge = Math.abs(line.x0 - x0) < 3 && line.text.length > 12
    return isAtEdge && hasSide(y1 - 3) && hasSide(next.y0 + 3) && !hasSide((line.y0 + line.y1) / 2)
  }

  function isText(line: PdfTextLine, rule: Area): boolean {
    return borders.has(line) && line.x0 < rule.x0 + 2 && widthOf(line) > 0.6 * widthOf(rule)
  }

  /** A table may be nothing but running text between two rules. */
  function isUnderTableCaption(rule: Area): boolean {
    const over = lines.filter(line => line.base < rule.y0 + 1 && overlapOf(line, rule) > 0)
    const nearest = over.reduce<PdfTextLine | null>((last, line) => (last && last.base > line.base ? last : line), null)
    return nearest !== null && captionLines.has(nearest) && namesTable(nearest) && rule.y0 - nearest.y1 < 2 * bodySize
  }

  function endsBlock(line: PdfTextLine, rule: Area, mayBeText: boolean): boolean {
    const fills = !mayBeText && line.x0 < rule.x0 + 2 && line.x1 > rule.x1 - 2
    const sticksOut = line.x0 < rule.x0 - 5 || line.x1 > rule.x1 + line.size // a full stop may hang
    const middle = (line.y0 + line.y1) / 2
    const isHeading =
      line.size > 1.15 * bodySize &&
      line.text.length > 3 && // a sign in a cell
      line.wideGaps < 2 &&
      !lines.some(cell => cell !== line && cell.y0 < middle && cell.y1 > middle)
    return captionLines.has(line) || isHeading || (borders.has(line) && (fills || sticksOut))
  }
}

function addTo(groups: Area[], area: Area, reach: number): void {
  for (let i = groups.length - 1; i >= 0; i--) {
    const group = groups[i]
    if (!group || !touches(group, area, reach)) continue
    grow(area, group)
    groups.splice(i, 1)
    i = groups.length
  }
  groups.push(area)
}
