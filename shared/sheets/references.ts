import { type Area, areaOf, columnName, lastRow, piecesOf } from './formula'

/** `count` rows come to stand at `at` (from 0), or so many vanish from there if it is negative. */
export interface RowMove {
  sheet: string
  at: number
  count: number
  /** There was nothing before, so that nothing moves. */
  isFree?: boolean
  /** The new rows are made of those above, such as their sums: no range takes them in that they only touch. */
  isApart?: boolean
}

/** Which new rows belong to a range, besides those within it: directly below its last row, or above its first, too. */
export type TakesIn = 'below' | 'around' | undefined

/** Null when all of it vanishes. */
export function movedArea(area: Area, move: RowMove, asked?: TakesIn): Area | null {
  const { at, count, isFree } = move
  const { top, bottom } = area
  const takesIn = move.isApart ? undefined : asked
  if (count >= 0) {
    const grows = takesIn !== undefined && bottom === at - 1 && bottom > top
    if (isFree) return grows ? { ...area, bottom: bottom + count } : area
    const isBelow = top >= at && !(takesIn === 'around' && top === at && bottom > top)
    return {
      ...area,
      top: top + (isBelow ? count : 0),
      bottom: Math.min(lastRow, bottom + (bottom >= at || grows ? count : 0)),
    }
  }
  const end = at - count
  if (top >= at && bottom < end) return null
  const isWhole = bottom === lastRow
  return {
    ...area,
    top: top < at ? top : Math.max(at, top + count),
    bottom: bottom < at || isWhole ? bottom : Math.max(at - 1, bottom + count),
  }
}

/** Writes other cells into "$B$2:B9", and leaves the signs that hold them fast. */
function withArea(cells: string, area: Area): string {
  const ends = [
    [area.left, area.top],
    [area.right, area.bottom],
  ]
  return cells
    .split(':')
    .map((end, i) => {
      const [column = 0, row = 0] = ends[i] ?? []
      return end.replace(/[A-Z]+/i, columnName(column)).replace(/\d+/, String(row + 1))
    })
    .join(':')
}

export type ChangeArea = (area: Area, cells: string) => Area | null

/** Changes each range of a formula; one that is nowhere any more becomes an error. */
export function changeReferences(formula: string, change: ChangeArea): string {
  const pieces = piecesOf(formula)
  if (!pieces) return formula
  return pieces
    .map(piece => {
      if (piece.kind !== 'area') return piece.text
      const { cells, sheet, text } = piece
      const area = { ...areaOf(cells), ...(sheet !== undefined && { sheet }) }
      const next = change(area, cells)
      if (next === area) return text
      return next ? text.slice(0, text.length - cells.length) + withArea(cells, next) : '#REF!'
    })
    .join('')
}

/** The ranges that a formula speaks of. */
export function rangesIn(formula: string): Area[] {
  const found: Area[] = []
  changeReferences(formula, area => {
    found.push(area)
    return area
  })
  return found
}

/** A formula as it reads after it was copied so many columns and rows on. */
export function copiedFormula(formula: string, right: number, down: number): string {
  return changeReferences(formula, (area, cells) => {
    const [first = '', second = first] = cells.split(':')
    const shift = (end: string, column: number, row: number) => [
      column + (/^\$[A-Z]/i.test(end) || !/[A-Z]/i.test(end) ? 0 : right),
      row + (/\$\d/.test(end) || !/\d/.test(end) ? 0 : down),
    ]
    const [[left = 0, top = 0], [end = 0, bottom = 0]] = [
      shift(first, area.left, area.top),
      shift(second, area.right, area.bottom),
    ]
    return left < 0 || top < 0 ? null : { ...area, left, top, right: end, bottom }
  })
}

/** "B2:C9", or "B2" for one cell. */
export const cellsText = (area: Area) => withArea('A1:A1', area).replace(/^(.+):\1$/, '$1')
