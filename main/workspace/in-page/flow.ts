/*
 * Reads the laid-out page by its rectangles and computed styles and turns it into paragraphs and
 * tables. `blocksIn` cuts the children of an element into pieces, groups them into rows by where
 * they stand, and sends a single column to `blocksOf`, several to `joinedLine` or `sideBySide`;
 * cells lead back to `blocksIn` with a frame of their own. The walk has to follow the order of the
 * page, since a page break and the mark of a list item go to the first paragraph that asks for
 * them. `lists` grows on the way, and `turned` is looked up as each element is reached.
 */
import { bordersOf, groundOf, paddingOf, px, sides } from './look'
import type { Block, Borders, Cell, List, Paragraph, Row, Run, Sides, Table } from './records'
import { isInline, isShown, pictureElements, pictures, runsOf, targetsAt } from './text'

/** Where blocks stand, and on which colour. */
export interface Frame {
  left: number
  right: number
  top: number
  ground: string
}

/** What follows each other on a page: an element, or what stands in lines between two. */
interface Piece {
  nodes: Node[]
  /** Set for an element that is no line. */
  element?: Element
  left: number
  right: number
  top: number
  bottom: number
}

/**
 * Shared by many paragraphs and cells: replace a padding by a new object, as `sideBySide` does,
 * and don't write into it.
 */
const noSides: Sides = { top: 0, right: 0, bottom: 0, left: 0 }
/**
 * The `item` of a paragraph is an index into this, so entries must keep their places.
 */
export const lists: List[] = []
const listOf = new Map<Element, number>()
/** Elements on paper that lies on its other side, and how much room they have there. */
export const turned = new Map<Element, number>()
/** What comes next begins a page. */
let isNewPage = false

/**
 * The edges are those of the content, in pixels of the window: a box at 100 with a border of 2 and
 * a padding of 10 has its left at 112.
 */
export function frameOf(element: Element, ground: string): Frame {
  const { left, right, top } = element.getBoundingClientRect()
  const padding = paddingOf(element)
  const { borderLeftWidth, borderRightWidth, borderTopWidth } = getComputedStyle(element)
  return {
    left: left + px(borderLeftWidth) + padding.left,
    right: right - px(borderRightWidth) - padding.right,
    top: top + px(borderTopWidth) + padding.top,
    ground: groundOf(element, ground),
  }
}

export function blocksIn(parent: Element, frame: Frame): Block[] {
  const blocks: Block[] = []
  for (const row of rowsOf(piecesOf(parent))) {
    const [only] = row
    const sameLine = row.length > 1 && joinedLine(row, parent, frame)
    if (row.length === 1 && only) for (const piece of only) blocks.push(...blocksOf(piece, parent, frame))
    else if (sameLine) blocks.push(sameLine)
    else if (row.length > 1) blocks.push(sideBySide(row, parent, frame, blocks.at(-1)))
  }
  // `sideBySide` returns the table before when it only adds a row to it, so the same object can
  // stand here twice in a row. The repeat goes.
  return withFloats(blocks.filter((block, i) => block !== blocks[i - 1]))
}

/** A picture that text flows around belongs into the paragraph beside it. */
function withFloats(blocks: Block[]): Block[] {
  // Goes from first to last and changes the next block on the way, so pictures add up: of two such
  // paragraphs before a text, the first moves into the second, and both then into the text, still
  // in order.
  return blocks.filter((block, i) => {
    const next = blocks[i + 1]
    if (block.kind === 'table' || next?.kind !== 'paragraph' || block.runs.length === 0) return true
    // A run without a picture looks up index -1, finds nothing, and so keeps its paragraph where
    // it is.
    if (!block.runs.every(({ picture = -1 }) => pictures[picture]?.beside)) return true
    next.runs.unshift(...block.runs)
    return false
  })
}

function piecesOf(parent: Element): Piece[] {
  const pieces: Piece[] = []
  let line: Node[] = []
  const endLine = () => {
    // Blank text between two blocks is no piece. An inline element counts even without words, as a
    // line break does.
    if (line.some(node => !(node instanceof Text) || node.data.trim())) pieces.push({ nodes: line, ...areaOf(line) })
    line = []
  }
  for (const node of parent.childNodes) {
    if (!isShown(node)) continue
    if (!(node instanceof Element) || isInline(node)) {
      line.push(node)
      continue
    }
    endLine()
    pieces.push({ nodes: [node], element: node, ...areaOf([node]) })
  }
  endLine()
  return pieces
}

function areaOf(nodes: readonly Node[]) {
  const range = document.createRange()
  const [first, last] = [nodes[0], nodes.at(-1)]
  if (first && last) {
    range.setStartBefore(first)
    range.setEndAfter(last)
  }
  const [only] = nodes
  // A lone element is measured by its own box, anything else by a range from the first node to the
  // last. `letters` is the height of the first rectangle, or 0 where there is none.
  const area = nodes.length === 1 && only instanceof Element ? only : range
  const { left, right, top, bottom } = area.getBoundingClientRect()
  return { left, right, top, bottom, letters: area.getClientRects()[0]?.height ?? 0 }
}

/** Pieces that stand beside each other make a row of columns, however the page puts them there. */
function rowsOf(pieces: readonly Piece[]): Piece[][][] {
  const rows: Piece[][][] = []
  // The lowest edge of the row so far. With 100 here, a piece that begins at 97 can still stand
  // beside the others; one that begins at 99 starts a new row.
  let bottom = Number.NEGATIVE_INFINITY
  for (const piece of pieces) {
    const columns = rows.at(-1)
    const isBeside =
      columns &&
      piece.top < bottom - 2 &&
      columns.flat().some(other => other.right <= piece.left + 1 || other.left >= piece.right - 1)
    if (!isBeside) {
      rows.push([[piece]])
      bottom = piece.bottom
      continue
    }
    // What overlaps a column sideways goes under it: beside a tall picture at 0 to 200, a heading
    // at 220 to 600 opens a second column, and the text below the heading joins that one.
    const column = columns.find(others =>
      others.some(({ left, right }) => left < piece.right - 1 && right > piece.left + 1),
    )
    if (column) column.push(piece)
    else columns.push([piece])
    bottom = Math.max(bottom, piece.bottom)
  }
  // The order in the page may differ from that on the screen, so columns are sorted by where their
  // first piece begins.
  for (const columns of rows) columns.sort(([one], [other]) => (one?.left ?? 0) - (other?.left ?? 0))
  return rows
}

function blocksOf({ nodes, element }: Piece, parent: Element, frame: Frame): Block[] {
  if (!element) return [paragraphOf(nodes, parent, frame)]
  const { breakBefore, breakAfter } = getComputedStyle(element)
  // Set before the element is read, so that its own first paragraph takes the break. The one after
  // it is set once its blocks are done, for whatever paragraph follows.
  if (/page|left|right|always/.test(breakBefore)) isNewPage = true
  // Indents and widths inside are measured against the room on the turned paper, not against that
  // of the page.
  const width = turned.get(element)
  const blocks = elementBlocks(element, width === undefined ? frame : { ...frame, right: frame.left + width })
  if (width !== undefined) for (const block of blocks) block.turned = true
  if (/page|left|right|always/.test(breakAfter)) isNewPage = true
  return blocks
}

export function elementBlocks(element: Element, frame: Frame): Block[] {
  return getComputedStyle(element).display === 'table' ? tableBlocks(element, frame) : boxOf(element, frame)
}

function boxOf(element: Element, frame: Frame): Block[] {
  const ground = groundOf(element, frame.ground)
  const drawn = bordersOf(element, frame.ground)
  // A rule is one line, whichever of its edges the page draws.
  const borders = element.localName === 'hr' ? { top: drawn.top ?? drawn.bottom } : drawn
  const nodes = element.matches(pictureElements) ? [element] : [...element.childNodes]
  // A picture is its own only node here, and counts as a line although it may be a block.
  const isLine = nodes.every(node => node === element || !isShown(node) || isInline(node))
  const isFilled = ground !== frame.ground
  if (isLine) {
    const line = paragraphOf(nodes, element, frame)
    const { top, bottom } = element.getBoundingClientRect()
    const isDrawn = isFilled || Object.keys(borders).length > 0
    if (line.runs.length === 0 && !isDrawn) return []
    return [
      isDrawn
        ? { ...line, top, bottom, borders, padding: paddingOf(element), shade: isFilled ? ground : undefined }
        : line,
    ]
  }
  // A paragraph can't hold other blocks, so a colour or lines at the sides around several of them
  // need a table with a single cell.
  if (isFilled || borders.left || borders.right) {
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const row: Row = { isHead: false, height: bottom - top, cells: [cellOf(element, frame.ground)] }
    return [{ kind: 'table', left, right, top, bottom, ...placeIn(frame, left, right), rows: [row] }]
  }
  const blocks = blocksIn(element, frame)
  const [first, last] = [blocks[0], blocks.at(-1)]
  // Only lines above and below are left at this point. They need no table: the first and the last
  // paragraph carry them.
  if (first?.kind === 'paragraph' && borders.top) first.borders = { ...first.borders, top: borders.top }
  if (last?.kind === 'paragraph' && borders.bottom) last.borders = { ...last.borders, bottom: borders.bottom }
  return blocks
}

function paragraphOf(nodes: readonly Node[], block: Element, frame: Frame): Paragraph {
  // The block's own content box, whose distance from the frame is the indent: 140 in a frame that
  // begins at 100 gives 40.
  const own = frameOf(block, frame.ground)
  const style = getComputedStyle(block)
  const area = areaOf(nodes)
  const runs = runsOf(nodes, block, own.ground)
  const line = px(style.lineHeight)
  const lines = linesOf(block, line, runs)
  const isRight = style.direction === 'rtl'
  // Read and cleared at once, so that one break moves one paragraph.
  const onNewPage = isNewPage
  isNewPage = false
  // The order of the spreads matters: `shrunk` comes last because its `align` and `indent` replace
  // those from the style.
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
  const count = Math.round((area.bottom - area.top) / line)
  // If these nodes are all that the block has and its content is a whole number of lines high, its
  // box is exact. Letters from 103 to 145 at a line of 24 make 1.75, so 2 lines, and a content of
  // 48 fits.
  if (nodes.length === block.childNodes.length && Math.abs(bottom - own.top - count * line) < 0.5) {
    return { top: own.top, bottom }
  }
  // Otherwise half of what the line has beyond the letters is added at both ends: a line of 24
  // with letters of 18 turns 103 to 121 into 100 to 124.
  const leading = Math.max(0, line - area.letters) / 2
  return { top: area.top - leading, bottom: area.bottom + leading }
}

/** What the page says of the height of lines: a length, or how many times that of the letters. */
function linesOf(block: Element, line: number, runs: readonly Run[]): Paragraph['lines'] {
  // The typed style still tells a plain factor from a length, where `getComputedStyle` gives
  // pixels for both. A keyword such as `normal` is no `CSSUnitValue` and sets nothing.
  const height = block.computedStyleMap().get('line-height')
  if (!(height instanceof CSSUnitValue)) return undefined
  if (height.unit === 'number') return [1.5, 2].find(times => times === height.value) as Paragraph['lines']
  // An exact height would cut off what is higher, so pictures rule it out, and so do large
  // letters: size 16 needs 17.6, which fits a line of 20 but not one of 17.
  return runs.every(({ picture, look }) => picture === undefined && look.size * 1.1 <= line) ? 'exact' : undefined
}

export function alignOf(textAlign: string, isRight: boolean): Paragraph['align'] {
  // Patterns instead of equality, as the browser also has values such as `-webkit-center`.
  if (/center/.test(textAlign)) return 'center'
  if (textAlign === 'justify') return 'both'
  return /right/.test(textAlign) || textAlign === (isRight ? 'start' : 'end') ? 'right' : 'left'
}

/** A box that is only as wide as its words stands where the page puts it. Elsewhere the same words may be wider. */
function shrunk(area: { left: number; right: number }, own: Frame, frame: Frame): Partial<Paragraph> {
  const [before, after] = [own.left - frame.left, frame.right - own.right]
  // Nothing to do if the words leave room in their box, or if the box reaches the right edge of
  // the frame anyway.
  if (area.right - area.left < own.right - own.left - 1 || after < 2) return {}
  const indent = { left: 0, right: 0, first: 0 }
  // In a frame from 0 to 600, a box at 200 to 400 has 200 on both sides and is centred. One at 40
  // to 240 keeps an indent of 40 at the left and gets all the room at the right.
  if (Math.abs(before - after) < 3) return { align: 'center', indent }
  return { indent: { ...indent, left: before } }
}

/** Only the first paragraph of an item has its mark. */
function itemOf(block: Element, frame: Frame): Paragraph['item'] {
  const item = block.closest('li')
  const list = item?.parentElement
  if (!item || !list || marked.has(item)) return undefined
  // Marked before the style is looked at, so an item without a mark is settled by its first
  // paragraph too.
  marked.add(item)
  const { listStyleType, display, direction } = getComputedStyle(item)
  if (listStyleType === 'none' || display !== 'list-item') return undefined
  const known = listOf.get(list)
  if (known !== undefined) return known
  let level = -1
  // Counts the lists around, with this one: the outermost has level 0, one inside it level 1.
  // Beyond 8 all count as 8.
  for (let at: Element | null = list; at; at = at.parentElement) if (at.matches('ul, ol')) level++
  const start = list instanceof HTMLOListElement ? list.start : 1
  const own = frameOf(item, frame.ground)
  const indent = direction === 'rtl' ? frame.right - own.right : own.left - frame.left
  const made = lists.push({ level: Math.min(level, 8), style: listStyleType, start, indent }) - 1
  listOf.set(list, made)
  return made
}
const marked = new Set<Element>()

/** Short words in a row, as a job and its years at the other end of the line, stay one line. */
function joinedLine(columns: Piece[][], parent: Element, frame: Frame): Paragraph | null {
  // A column with several pieces adds none, which leaves fewer pieces than columns, and the row is
  // refused below.
  const pieces = columns.flatMap(column => (column.length === 1 ? column : []))
  const isShort = ({ element, nodes, left, right, top, bottom }: Piece) => {
    const inner = element ? [...element.childNodes] : nodes
    if (!inner.every(node => !isShown(node) || isInline(node))) return false
    const words = areaOf(inner)
    const { fontSize } = getComputedStyle(element ?? parent)
    const padding = element ? paddingOf(element) : { left: 0, right: 0 }
    // The words have to fill their box to within 2 pixels, and the box has to be lower than three
    // times the letters: below 48 for letters of 16.
    return words.right - words.left > right - left - padding.left - padding.right - 2 && bottom - top < px(fontSize) * 3
  }
  const [first, last] = [pieces[0], pieces.at(-1)]
  // Has to refuse before the next line: `paragraphOf` uses up page breaks and list marks, which
  // `sideBySide` would then miss.
  if (!first || !last || pieces.length < columns.length || !pieces.every(isShort)) return null
  const lines = pieces.map(({ element, nodes }) => paragraphOf(element ? [element] : nodes, parent, frame))
  const [line] = lines
  if (!line) return null
  // Two pieces, the last at the right edge and more than 30 away from the first, are held apart by
  // a tab that ends at the width of the frame.
  const isApart = pieces.length === 2 && frame.right - last.right < 3 && last.left - first.right > 30
  const runs = lines.flatMap(({ runs }, i) => {
    const gap = (pieces[i + 1]?.left ?? 0) - (pieces[i]?.right ?? 0)
    const look = runs[0]?.look
    // A space is taken as a quarter of the size of the letters: a gap of 12 at size 16 becomes 3
    // spaces. There is at least one, even where the pieces touch.
    const text = isApart ? '\t' : ' '.repeat(Math.max(1, Math.round(gap / ((look?.size ?? 16) / 4))))
    return look && i < lines.length - 1
      ? [...runs, { text, look: { ...look, underline: false, shade: undefined } }]
      : runs
  })
  const isCentred = Math.abs(first.left - frame.left - (frame.right - last.right)) < 3 && first.left - frame.left > 10
  const isRight = frame.right - last.right < 3 && first.left - frame.left > 10
  return {
    ...line,
    runs,
    align: isCentred ? 'center' : isRight ? 'right' : 'left',
    tabs: isApart ? { right: frame.right - frame.left } : undefined,
    bottom: Math.max(...lines.map(({ bottom }) => bottom)),
  }
}

/** In Arabic, a table begins at the right. */
function placeIn(frame: Frame, left: number, right: number) {
  const rightToLeft = getComputedStyle(document.body).direction === 'rtl'
  // Measured from the side where the table begins, which the direction of the whole page decides.
  return { rightToLeft, indent: rightToLeft ? frame.right - right : left - frame.left }
}

/** Columns become a table without lines, which goes on with that of the row before. */
function sideBySide(columns: Piece[][], parent: Element, frame: Frame, before: Block | undefined): Table {
  const pieces = columns.flat()
  const top = Math.min(...pieces.map(piece => piece.top))
  const bottom = Math.max(...pieces.map(piece => piece.bottom))
  const cells = columns.flatMap((column): Cell[] => {
    const [left, right] = [Math.min(...column.map(piece => piece.left)), Math.max(...column.map(piece => piece.right))]
    const [only] = column
    // `cellOf` reads what is inside an element. An image has nothing inside and a table would lose
    // its rows, so both go through `blocksOf` as a whole.
    if (column.length === 1 && only?.element && !only.element.matches('table, img')) {
      return [{ ...cellOf(only.element, frame.ground), align: placeOf(only, top, bottom) }]
    }
    const inner = { ...frame, left, right, top }
    const blocks = column.flatMap(piece => blocksOf(piece, parent, inner))
    return [{ left, right, borders: {}, padding: noSides, align: 'top', top, blocks }]
  })
  const isDrawn = cells.some(({ shade, borders }) => shade || Object.keys(borders).length > 0)
  const row: Row = { isHead: false, height: bottom - top, cells: withGaps(cells, frame, parent, isDrawn) }
  const [left, right] = [cells[0]?.left ?? frame.left, row.cells.at(-1)?.right ?? frame.right]
  // Only a table from here without colours or lines can go on, and only from the same left edge. A
  // table of the page itself is never in `isLayout`.
  if (!isDrawn && before?.kind === 'table' && isLayout.has(before) && before.left === left) {
    // Rows of one table touch, so the room between them becomes padding: a table that ends at 200
    // and a row that begins at 212 add 12 above the words.
    const gap = Math.max(0, top - before.bottom)
    for (const cell of row.cells) cell.padding = { ...cell.padding, top: cell.padding.top + gap }
    before.rows.push(row)
    before.bottom = bottom
    return before
  }
  const table: Table = { kind: 'table', left, right, top, bottom, ...placeIn(frame, left, right), rows: [row] }
  if (!isDrawn) isLayout.add(table)
  return table
}
const isLayout = new WeakSet<Table>()

function placeOf(piece: Piece, top: number, bottom: number): Cell['align'] {
  const [above, below] = [piece.top - top, bottom - piece.bottom]
  // Asked first, so a piece as high as its row stands at the top. In a row from 0 to 100, one at
  // 40 to 60 is in the centre and one at 70 to 99 at the bottom.
  if (above < 3) return 'top'
  return below < 3 ? 'bottom' : 'center'
}

/**
 * Where columns have a colour or lines, the room between them is a column of its own. Elsewhere they share it: the same
 * words may be a bit wider in another program.
 */
function withGaps(cells: Cell[], frame: Frame, parent: Element, isDrawn: boolean): Cell[] {
  const areTight = /end|between|around|evenly/.test(getComputedStyle(parent).justifyContent)
  return cells.flatMap((cell, i) => {
    const next = cells[i + 1]
    // After the last column, the gap is what remains up to the edge of the frame.
    const gap = (next?.left ?? frame.right) - cell.right
    if (gap < 1 || (isDrawn && !next)) return [cell]
    // `emptyCell` comes last to wipe the colour, lines and blocks copied from the cell. Its
    // `shade` is there as undefined for that reason.
    if (isDrawn) return [cell, { ...cell, left: cell.right, right: cell.right + gap, ...emptyCell }]
    // Moves the left edge of the next cell before its own turn; its right edge stays, so its own
    // gap still holds. What it takes is left out of this cell, and the two keep touching.
    const given = next && areTight ? endAtRight(next, gap, frame) : 0
    const right = cell.padding.right + (next && !areTight ? gap : 0)
    return [{ ...cell, right: cell.right + gap - given, padding: { ...cell.padding, right } }]
  })
}

/** Widens the last column to its left, and says by how much. A single line in it keeps to the edge. */
function endAtRight(cell: Cell, gap: number, frame: Frame): number {
  const [only] = cell.blocks
  const isLine =
    cell.blocks.length === 1 && only?.kind === 'paragraph' && !only.runs.some(({ text }) => text.includes('\n'))
  if (isLine && frame.right - cell.right < 3) only.align = 'right'
  const given = Math.min(gap / 2, (cell.right - cell.left) / (isLine ? 2 : 12))
  cell.left -= given
  return given
}

const emptyCell = { borders: {}, shade: undefined, blocks: [], padding: noSides }

function cellOf(element: Element, outer: string): Cell {
  const inner = frameOf(element, outer)
  const { left, right } = element.getBoundingClientRect()
  const { verticalAlign } = getComputedStyle(element)
  // `shade` stays undefined on the colour that is behind the cell already, so callers can tell a
  // colour of its own from one that shines through.
  return {
    left,
    right,
    shade: inner.ground === outer ? undefined : inner.ground,
    borders: bordersOf(element, outer),
    padding: paddingOf(element),
    align: verticalAlign === 'middle' ? 'center' : verticalAlign === 'bottom' ? 'bottom' : 'top',
    top: inner.top,
    blocks: blocksIn(element, inner),
  }
}

function tableBlocks(element: Element, frame: Frame): Block[] {
  // `rows` also finds those inside `thead`, `tbody` and `tfoot`. Any other element shown as a
  // table has its children as rows.
  const lines = element instanceof HTMLTableElement ? [...element.rows] : [...element.children]
  const ground = groundOf(element, frame.ground)
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const outer = bordersOf(element, frame.ground)
  let open: { cell: Cell; rows: number }[] = []
  const rows = lines.filter(isShown).map((line): Row => {
    // Colours are looked up from the outside in: table, group of rows, row, and then the cell.
    const group = line.parentElement && line.parentElement !== element ? groundOf(line.parentElement, ground) : ground
    const behind = groundOf(line, group)
    const lineBorders = bordersOf(line, frame.ground)
    const cells = [...line.children].filter(isShown).map(part => {
      const cell = cellOf(part, behind)
      const [only] = cell.blocks
      // The height of the row keeps a single line in its middle.
      if (cell.blocks.length === 1 && only?.kind === 'paragraph' && only.bottom - only.top < 1.5 * only.line)
        only.line = 0
      // The colour of a row or table is no part of the record, so cells without their own get it.
      if (behind !== frame.ground) cell.shade ??= behind
      cell.borders = { ...lineBorders, ...cell.borders }
      const span = part instanceof HTMLTableCellElement ? part.rowSpan : 1
      if (span > 1) {
        cell.span = 'starts'
        open.push({ cell, rows: span })
      }
      return cell
    })
    // A cell over 3 rows is opened with 3 and left out in its own row, which lowers it to 2. The
    // next two rows each get an empty copy, and at 0 it is dropped. Copies keep their edges, by
    // which the row is then sorted.
    const spanning = open
      .filter(({ cell }) => !cells.includes(cell))
      .map(({ cell }): Cell => ({ ...cell, span: 'goes on', blocks: [] }))
    open = open.map(({ cell, rows }) => ({ cell, rows: rows - 1 })).filter(({ rows }) => rows > 0)
    return {
      isHead: line.parentElement?.localName === 'thead',
      height: line.getBoundingClientRect().height,
      cells: [...cells, ...spanning].sort((one, other) => one.left - other.left),
    }
  })
  // Needs all rows, since only then is it known which is the last.
  addOuterBorders(rows, outer)
  const captions = [...element.children].filter(child => child.localName === 'caption' && isShown(child))
  const table: Table = {
    kind: 'table',
    left,
    right,
    top,
    bottom,
    ...placeIn(frame, left, right),
    rows: rows.filter(({ cells }) => cells.length > 0),
  }
  // Captions come before the table as blocks of their own, and stay even if no row has a cell.
  return [...captions.flatMap(caption => boxOf(caption, frame)), ...(table.rows.length > 0 ? [table] : [])]
}

function addOuterBorders(rows: Row[], outer: Borders): void {
  rows.forEach(({ cells }, i) => {
    cells.forEach(({ borders }, j) => {
      const isAt: Record<keyof Sides, boolean> = {
        top: i === 0,
        right: j === cells.length - 1,
        bottom: i === rows.length - 1,
        left: j === 0,
      }
      // A line that the cell has already wins over that of the table. In a table with one cell,
      // all four sides are looked at.
      for (const side of sides) if (isAt[side] && outer[side]) borders[side] ??= outer[side]
    })
  })
}
