/*
 * Makes paragraph records from nodes of the page, measured where the browser has drawn them and
 * placed relative to the frame around them. Lists, items already marked and a waiting page break
 * are kept between calls, so paragraphs have to be made once each and in the order of the page. A
 * row of short pieces is first made into separate paragraphs, whose runs are then put into one.
 */
import { noSides, paddingOf, px } from './look'
import { areaOf, type Frame, frameOf, type Piece } from './pieces'
import type { List, Paragraph, Run } from './records'
import { isInline, isShown, runsOf, targetsAt } from './text'

export const lists: List[] = []
/**
 * Where each list element stands in `lists`, so that its items share one entry.
 */
const listOf = new Map<Element, number>()
let isNewPage = false

/** The next paragraph begins a page. */
export function beginPage(): void {
  isNewPage = true
}

export function paragraphOf(nodes: readonly Node[], block: Element, frame: Frame): Paragraph {
  const own = frameOf(block, frame.ground)
  const style = getComputedStyle(block)
  const area = areaOf(nodes)
  const runs = runsOf(nodes, block, own.ground)
  const line = px(style.lineHeight)
  const lines = linesOf(block, line, runs)
  const isRight = style.direction === 'rtl'
  // Taken and cleared at once, so that a break goes to one paragraph and not to those after it.
  const onNewPage = isNewPage
  isNewPage = false
  return {
    kind: 'paragraph',
    heading: Number(/^h([1-6])$/.exec((block.closest('h1, h2, h3, h4, h5, h6') ?? block).localName)?.[1] ?? 0),
    align: alignOf(style.textAlign, isRight),
    rightToLeft: isRight,
    indent: { left: own.left - frame.left, right: frame.right - own.right, first: px(style.textIndent) },
    line,
    lines,
    item: itemOf(block, frame),
    onNewPage,
    targets: runs.length > 0 ? targetsAt(nodes) : [],
    borders: {},
    padding: noSides,
    runs,
    ...placeOfLines(nodes, block, own, area, line),
    ...shrunk(area, own, frame),
  }
}

/** Letters are lower than their line, or reach out of it. */
function placeOfLines(
  nodes: readonly Node[],
  block: Element,
  own: Frame,
  area: ReturnType<typeof areaOf>,
  line: number,
) {
  const { borderBottomWidth } = getComputedStyle(block)
  const bottom = block.getBoundingClientRect().bottom - px(borderBottomWidth) - paddingOf(block).bottom
  // With lines of 24 pixels, an area 42 high counts as two, as 1.75 is rounded. If the block is
  // then 48 high inside and the nodes are all it has, its own edges are exact. A line height of 0
  // fails this test and leaves the area as it is.
  const count = Math.round((area.bottom - area.top) / line)
  if (nodes.length === block.childNodes.length && Math.abs(bottom - own.top - count * line) < 0.5) {
    return { top: own.top, bottom }
  }
  // Half of what the line has over its letters belongs above them, half below: 24 for letters of
  // 18 adds 3 on each side.
  const leading = Math.max(0, line - area.letters) / 2
  return { top: area.top - leading, bottom: area.bottom + leading }
}

/** What the page says of the height of lines: a length, or how many times that of the letters. */
function linesOf(block: Element, line: number, runs: readonly Run[]): Paragraph['lines'] {
  // The computed style would give pixels even for a plain factor; only the style map still tells
  // the two apart.
  const height = block.computedStyleMap().get('line-height')
  if (!(height instanceof CSSUnitValue)) return undefined
  if (height.unit === 'number') return [1.5, 2].find(times => times === height.value) as Paragraph['lines']
  // Exact lines would cut off what is higher, so a picture forbids them, and so do letters without
  // a tenth to spare: those of 20 pixels need a line of 22.
  return runs.every(({ picture, look }) => picture === undefined && look.size * 1.1 <= line) ? 'exact' : undefined
}

export function alignOf(textAlign: string, isRight: boolean): Paragraph['align'] {
  if (/center/.test(textAlign)) return 'center'
  if (textAlign === 'justify') return 'both'
  // "start" and "end" change sides with the direction of the text.
  return /right/.test(textAlign) || textAlign === (isRight ? 'start' : 'end') ? 'right' : 'left'
}

/** A box that is only as wide as its words stands where the page puts it. Elsewhere the same words may be wider. */
function shrunk(area: { left: number; right: number }, own: Frame, frame: Frame): Partial<Paragraph> {
  const [before, after] = [own.left - frame.left, frame.right - own.right]
  // Only words that fill their box, with room left after it, count as shrunk. A box from 200 to
  // 400 in a frame of 600 has 200 on both sides and is centred; one from 50 to 250 keeps an indent
  // of 50 and may grow to the right. This overrides the indent and alignment set before.
  if (area.right - area.left < own.right - own.left - 1 || after < 2) return {}
  const indent = { left: 0, right: 0, first: 0 }
  if (Math.abs(before - after) < 3) return { align: 'center', indent }
  return { indent: { ...indent, left: before } }
}

/** Only the first paragraph of an item has its mark. */
function itemOf(block: Element, frame: Frame): Paragraph['item'] {
  const item = block.closest('li')
  const list = item?.parentElement
  if (!item || !list || marked.has(item)) return undefined
  // Noted even if the item turns out to have no mark, so that its later paragraphs don't ask
  // again.
  marked.add(item)
  const { listStyleType, display, direction } = getComputedStyle(item)
  if (listStyleType === 'none' || display !== 'list-item') return undefined
  const known = listOf.get(list)
  if (known !== undefined) return known
  // The list counts itself, so an outermost one gets 0 and one inside it 1.
  let level = -1
  for (let at: Element | null = list; at; at = at.parentElement) if (at.matches('ul, ol')) level++
  const start = list instanceof HTMLOListElement ? list.start : 1
  const own = frameOf(item, frame.ground)
  const indent = direction === 'rtl' ? frame.right - own.right : own.left - frame.left
  // `push` answers the new length; one less is the index.
  const made = lists.push({ level: Math.min(level, 8), style: listStyleType, start, indent }) - 1
  listOf.set(list, made)
  return made
}
const marked = new Set<Element>()

/** Short words in a row, as a job and its years at the other end of the line, stay one line. */
export function joinedLine(columns: Piece[][], parent: Element, frame: Frame): Paragraph | null {
  // A column with several pieces drops out here, which leaves fewer pieces than columns and ends
  // in null below.
  const pieces = columns.flatMap(column => (column.length === 1 ? column : []))
  const isShort = ({ element, nodes, left, right, top, bottom }: Piece) => {
    const inner = element ? [...element.childNodes] : nodes
    if (!inner.every(node => !isShown(node) || isInline(node))) return false
    const words = areaOf(inner)
    const { fontSize } = getComputedStyle(element ?? parent)
    const padding = element ? paddingOf(element) : { left: 0, right: 0 }
    // Words that leave room in their piece are refused, as they may be a real column, and so is a
    // piece as high as three times its letters: 48 pixels at 16.
    return words.right - words.left > right - left - padding.left - padding.right - 2 && bottom - top < px(fontSize) * 3
  }
  const [first, last] = [pieces[0], pieces.at(-1)]
  if (!first || !last || pieces.length < columns.length || !pieces.every(isShort)) return null
  // Only after every test has passed, since `paragraphOf` uses up the page break, the marks of
  // items and the targets, which a later null couldn't give back.
  const lines = pieces.map(({ element, nodes }) => paragraphOf(element ? [element] : nodes, parent, frame))
  const [line] = lines
  if (!line) return null
  const isApart = pieces.length === 2 && frame.right - last.right < 3 && last.left - first.right > 30
  const runs = lines.flatMap(({ runs }, i) => {
    const gap = (pieces[i + 1]?.left ?? 0) - (pieces[i]?.right ?? 0)
    const look = runs[0]?.look
    // A space is taken as a quarter of the letter size: a gap of 20 pixels at 16 becomes five
    // spaces.
    const text = isApart ? '\t' : ' '.repeat(Math.max(1, Math.round(gap / ((look?.size ?? 16) / 4))))
    return look && i < lines.length - 1
      ? [...runs, { text, look: { ...look, underline: false, shade: undefined } }]
      : runs
  })
  const isCentred = Math.abs(first.left - frame.left - (frame.right - last.right)) < 3 && first.left - frame.left > 10
  const isRight = frame.right - last.right < 3 && first.left - frame.left > 10
  // What isn't set here, such as the heading, the list item and the top, is that of the first
  // piece.
  return {
    ...line,
    runs,
    align: isCentred ? 'center' : isRight ? 'right' : 'left',
    tabs: isApart ? { right: frame.right - frame.left } : undefined,
    bottom: Math.max(...lines.map(({ bottom }) => bottom)),
  }
}
