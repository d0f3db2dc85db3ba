import { groundOf, paddingOf, px } from './look'
import { isInline, isShown } from './text'

/** Where blocks stand, and on which colour. */
export interface Frame {
  left: number
  right: number
  top: number
  ground: string
}

/** What follows each other on a page: an element, or what stands in lines between two. */
export interface Piece {
  nodes: Node[]
  /** Set for an element that is no line. */
  element?: Element
  left: number
  right: number
  top: number
  bottom: number
}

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

export function piecesOf(parent: Element): Piece[] {
  const pieces: Piece[] = []
  let line: Node[] = []
  const endLine = () => {
    if (line.some(node => !(node instanceof Text) || node.data.trim())) pieces.push({ nodes: line, ...areaOf(line) })
    line = []
  }
  for (const node of parent.childNodes) {
    if (!isShown(node)) continue
    if (!(node instanceof Element) || isInline(node)) {
      line.push(node)
      // Between blocks, each is an empty line of its own.
      if (node instanceof HTMLBRElement && line.every(({ textContent }) => !textContent?.trim())) endLine()
      continue
    }
    endLine()
    pieces.push({ nodes: [node], element: node, ...areaOf([node]) })
  }
  endLine()
  return pieces
}

export function areaOf(nodes: readonly Node[]) {
  const range = document.createRange()
  const [first, last] = [nodes[0], nodes.at(-1)]
  if (first && last) {
    range.setStartBefore(first)
    range.setEndAfter(last)
  }
  const [only] = nodes
  const area = nodes.length === 1 && only instanceof Element ? only : range
  const { left, right, top, bottom } = area.getBoundingClientRect()
  return { left, right, top, bottom, letters: area.getClientRects()[0]?.height ?? 0 }
}

/** Pieces that stand beside each other make a row of columns, however the page puts them there. */
export function rowsOf(pieces: readonly Piece[]): Piece[][][] {
  const rows: Piece[][][] = []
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
    const column = columns.find(others =>
      others.some(({ left, right }) => left < piece.right - 1 && right > piece.left + 1),
    )
    if (column) column.push(piece)
    else columns.push([piece])
    bottom = Math.max(bottom, piece.bottom)
  }
  for (const columns of rows) columns.sort(([one], [other]) => (one?.left ?? 0) - (other?.left ?? 0))
  return rows
}
