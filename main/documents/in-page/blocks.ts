/*
 * Turns the elements of a laid-out page into paragraphs and tables, using the positions the
 * browser measured. The pieces of a parent are grouped into rows: a single column is read
 * downwards, while several columns become one line or a table. Boxes and cells send their contents
 * through the same reading, so it works its way down the tree. The frame passed along holds the
 * edges that indents are measured from and the ground colour that shades are compared with.
 * Finished blocks are still changed by their neighbours, by page breaks and by outer borders, so
 * the order of calls matters.
 */
import { bordersOf, groundOf, noSides, paddingOf, sides } from './look'
import { beginPage, joinedLine, paragraphOf } from './paragraph'
import { type Frame, frameOf, type Piece, piecesOf, rowsOf } from './pieces'
import type { Block, Borders, Cell, Row, Sides, Table } from './records'
import { isInline, isShown, pictureElements, pictures } from './text'

/** Elements on paper that lies on its other side, and how much room they have there. */
export const turned = new Map<Element, number>()

export function blocksIn(parent: Element, frame: Frame): Block[] {
  const blocks: Block[] = []
  for (const row of rowsOf(piecesOf(parent))) {
    const [only] = row
    // Tried before a table is made, since columns that can be joined into one line need none.
    const sameLine = row.length > 1 && joinedLine(row, parent, frame)
    if (row.length === 1 && only) for (const piece of only) blocks.push(...blocksOf(piece, parent, frame))
    else if (sameLine) blocks.push(sameLine)
    else if (row.length > 1) blocks.push(sideBySide(row, parent, frame, blocks.at(-1)))
  }
  // sideBySide may return the table before it, grown by a row. That table then stands twice in
  // succession, and the repeat is dropped here.
  return withFloats(blocks.filter((block, i) => block !== blocks[i - 1]))
}

/** A picture that text flows around belongs into the paragraph beside it. */
function withFloats(blocks: Block[]): Block[] {
  return blocks.filter((block, i) => {
    const next = blocks[i + 1]
    if (block.kind === 'table' || next?.kind !== 'paragraph' || block.runs.length === 0) return true
    // A run without a picture looks up index -1 and finds nothing, so a block with any text stays.
    // Of two such pictures before a text, the first moves into the second's block and both then
    // into the text, in their order.
    if (!block.runs.every(({ picture = -1 }) => pictures[picture]?.beside)) return true
    next.runs.unshift(...block.runs)
    return false
  })
}

/** Not "avoid-page". */
const newPage = /^(?:page|left|right|recto|verso)$/
/**
 * Leaves out "avoid-column", which says nothing about pages.
 */
const samePage = /^avoid(?:-page)?$/

function blocksOf({ nodes, element }: Piece, parent: Element, frame: Frame): Block[] {
  if (!element) return [paragraphOf(nodes, parent, frame)]
  const { breakBefore, breakInside, breakAfter } = getComputedStyle(element)
  if (newPage.test(breakBefore)) beginPage()
  const width = turned.get(element)
  // With a left edge of 100 and a stored width of 900, the right edge becomes 1000, whatever the
  // frame had.
  const blocks = elementBlocks(element, width === undefined ? frame : { ...frame, right: frame.left + width })
  if (width !== undefined) for (const block of blocks) block.turned = true
  if (newPage.test(breakAfter)) beginPage()
  // What is as high as the window or higher is not kept whole, even if its style asks for it.
  const isWhole = samePage.test(breakInside) && element.getBoundingClientRect().height < innerHeight
  keepTogether(blocks, isWhole, samePage.test(breakAfter))
  return blocks
}

/** Word processors keep a row with the next one by the paragraphs in it. */
function keepTogether(parts: (Block | Row)[], isWhole: boolean, withNext: boolean): void {
  parts.forEach((part, i) => {
    // Of three parts in a whole element, the first two are tied to the next one; the last is tied
    // only if the element itself must stay with what follows.
    const isWithNext = i < parts.length - 1 ? isWhole : withNext
    // Inner elements are handled before outer ones, so an outer call may add a mark but must not
    // clear one.
    part.isWhole ||= isWhole
    part.withNext ||= isWithNext
    if ('rows' in part) keepTogether(part.rows, isWhole, isWithNext)
    if ('cells' in part && isWithNext) for (const { blocks } of part.cells) keepTogether(blocks, true, true)
  })
}

export function elementBlocks(element: Element, frame: Frame): Block[] {
  // The computed display decides, so a `div` styled as a table is read as one too.
  return getComputedStyle(element).display === 'table' ? tableBlocks(element, frame) : boxOf(element, frame)
}

function boxOf(element: Element, frame: Frame): Block[] {
  const ground = groundOf(element, frame.ground)
  const drawn = bordersOf(element, frame.ground)
  const borders = element.localName === 'hr' ? { top: drawn.top ?? drawn.bottom } : drawn
  const nodes = element.matches(pictureElements) ? [element] : [...element.childNodes]
  // Hidden nodes don't count, and an element without nodes passes as a line. It is dropped below
  // unless it has a ground or borders to show.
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
  // A ground or side lines must enclose all blocks together, so the box becomes a table with one
  // cell. Lines only above or below can be given to the first and last paragraph instead.
  if (isFilled || borders.left || borders.right) {
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const row: Row = { isHead: false, height: bottom - top, cells: [cellOf(element, frame.ground)] }
    return [{ kind: 'table', left, right, top, bottom, ...placeIn(frame, left, right), rows: [row] }]
  }
  const blocks = blocksIn(element, frame)
  const [first, last] = [blocks[0], blocks.at(-1)]
  const { top, bottom } = element.getBoundingClientRect()
  const padding = paddingOf(element)
  if (first?.kind === 'paragraph' && borders.top) {
    first.borders = { ...first.borders, top: borders.top }
    // The paragraph now reaches up to the edge of the box, where the line is drawn, and takes over
    // the padding between them.
    Object.assign(first, { top, padding: { ...first.padding, top: padding.top } })
  }
  if (last?.kind === 'paragraph' && borders.bottom) {
    last.borders = { ...last.borders, bottom: borders.bottom }
    Object.assign(last, { bottom, padding: { ...last.padding, bottom: padding.bottom } })
  }
  return blocks
}

/** In Arabic, a table begins at the right. */
function placeIn(frame: Frame, left: number, right: number) {
  const rightToLeft = getComputedStyle(document.body).direction === 'rtl'
  // In a frame from 100 to 700, a table from 150 to 600 is indented by 50, or by 100 where text
  // runs from right to left.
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
    // A lone element becomes the cell itself and keeps its shade, borders and padding. Tables,
    // pictures, loose text and stacked pieces are put into a plain cell instead.
    if (column.length === 1 && only?.element && !only.element.matches('table, img')) {
      return [{ ...cellOf(only.element, frame.ground), align: placeOf(only, top, bottom) }]
    }
    const inner = { ...frame, left, right, top }
    const blocks = column.flatMap(piece => blocksOf(piece, parent, inner))
    return [{ left, right, borders: {}, padding: noSides, align: 'top', top, blocks }]
  })
  const isDrawn = cells.some(({ shade, borders }) => shade || Object.keys(borders).length > 0)
  const row: Row = { isHead: false, height: bottom - top, cells: withGaps(cells, frame, parent, isDrawn) }
  // Taken from the cells after withGaps, which may have widened the last one up to the edge of the
  // frame.
  const [left, right] = [cells[0]?.left ?? frame.left, row.cells.at(-1)?.right ?? frame.right]
  if (!isDrawn && before?.kind === 'table' && isLayout.has(before) && before.left === left) {
    const gap = Math.max(0, top - before.bottom)
    // The room between the rows is kept as padding: a row at 212 after a table that ends at 200
    // gets 12 more above its text. Rows that overlap get none.
    for (const cell of row.cells) cell.padding = { ...cell.padding, top: cell.padding.top + gap }
    before.rows.push(row)
    before.bottom = bottom
    return before
  }
  const table: Table = { kind: 'table', left, right, top, bottom, ...placeIn(frame, left, right), rows: [row] }
  if (!isDrawn) isLayout.add(table)
  return table
}
/**
 * Holds only the tables without lines made by sideBySide, so rows are not added to a table that
 * the page itself has.
 */
const isLayout = new WeakSet<Table>()

function placeOf(piece: Piece, top: number, bottom: number): Cell['align'] {
  const [above, below] = [piece.top - top, bottom - piece.bottom]
  // In a row from 100 to 200, a piece from 101 to 150 is at the top, one from 140 to 199 at the
  // bottom and one from 130 to 170 in the center.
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
    if (isDrawn) return [cell, { ...cell, left: cell.right, right: cell.right + gap, ...emptyCell }]
    // This moves the left edge of the next cell before its own turn comes, so both cells meet at
    // the new border. Without spreading, the whole gap becomes padding at the right of this cell.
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
  // For a gap of 40 before a column 60 wide, a single line gets min(20, 30) = 20, other contents
  // min(20, 5) = 5.
  const given = Math.min(gap / 2, (cell.right - cell.left) / (isLine ? 2 : 12))
  cell.left -= given
  return given
}

const emptyCell = { borders: {}, shade: undefined, blocks: [], padding: noSides }

function cellOf(element: Element, outer: string): Cell {
  const inner = frameOf(element, outer)
  const { left, right } = element.getBoundingClientRect()
  const { verticalAlign } = getComputedStyle(element)
  // The shade is left out where the ground is the same as outside, which lets callers fill in one
  // of their own.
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
  // `rows` also reaches into thead, tbody and tfoot; for other elements shown as tables, the
  // children are the rows.
  const lines = element instanceof HTMLTableElement ? [...element.rows] : [...element.children]
  const ground = groundOf(element, frame.ground)
  const { left, right, top, bottom } = element.getBoundingClientRect()
  const outer = bordersOf(element, frame.ground)
  let open: { cell: Cell; rows: number }[] = []
  const rows = lines.filter(isShown).map((line): Row => {
    // The ground is followed inwards from table to group to line, so a cell is compared with the
    // colour really behind it.
    const group = line.parentElement && line.parentElement !== element ? groundOf(line.parentElement, ground) : ground
    const behind = groundOf(line, group)
    const lineBorders = bordersOf(line, frame.ground)
    const cells = [...line.children].filter(isShown).map(part => {
      const cell = cellOf(part, behind)
      // A paragraph less than one and a half lines high holds one line: with lines of 20, anything
      // below 30.
      const [only] = cell.blocks
      // The height of the row keeps a single line in its middle.
      if (cell.blocks.length === 1 && only?.kind === 'paragraph' && only.bottom - only.top < 1.5 * only.line)
        only.line = 0
      // A cell without a colour of its own takes that of its line, group or table, but only if it
      // differs from the ground around the table.
      if (behind !== frame.ground) cell.shade ??= behind
      cell.borders = { ...lineBorders, ...cell.borders }
      const span = part instanceof HTMLTableCellElement ? part.rowSpan : 1
      if (span > 1) {
        cell.span = 'starts'
        open.push({ cell, rows: span })
      }
      return cell
    })
    // Cells that began in an earlier row are not among this line's children, so empty copies take
    // their places. Those that begin here are left out.
    const spanning = open
      .filter(({ cell }) => !cells.includes(cell))
      .map(({ cell }): Cell => ({ ...cell, span: 'goes on', blocks: [] }))
    // The count includes the row where the cell begins: a span of 3 goes to 2, then 1, then 0,
    // which gives two copies below the first.
    open = open.map(({ cell, rows }) => ({ cell, rows: rows - 1 })).filter(({ rows }) => rows > 0)
    // Sorting by the left edge puts the copies back into their columns.
    const row: Row = {
      isHead: line.parentElement?.localName === 'thead',
      height: line.getBoundingClientRect().height,
      cells: [...cells, ...spanning].sort((one, other) => one.left - other.left),
    }
    keepTogether([row], false, samePage.test(getComputedStyle(line).breakAfter))
    return row
  })
  // Done after all rows are read, as only then is the last one known.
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
      // The table's line fills in only where the cell has none on that side, so a cell's own
      // border wins.
      for (const side of sides) if (isAt[side] && outer[side]) borders[side] ??= outer[side]
    })
  })
}
