import { type Area, areaOf, columnName, lastColumn, lastRow, type Piece, piecesOf } from './formula'

/** `count` rows come to stand at `at` (from 0), or so many vanish from there if it is negative. */
export interface Move {
  sheet: string
  at: number
  count: number
  /** They are columns. */
  isColumn?: boolean
  /** There was nothing before, so that nothing moves. */
  isFree?: boolean
  /** The new rows are made of those above, such as their sums: no range takes them in that they only touch. */
  isApart?: boolean
}

/** Which new rows belong to a range, besides those within it: directly below its last row, or above its first, too. */
export type TakesIn = 'below' | 'around' | undefined

/** Columns move like the rows of a sheet that is laid on its side. */
export function turned(area: Area, { isColumn }: Move): Area {
  const { left, top, right, bottom } = area
  return isColumn ? { ...area, left: top, top: left, right: bottom, bottom: right } : area
}

/** Null when all of it vanishes. */
export function movedArea(area: Area, move: Move, asked?: TakesIn): Area | null {
  const moved = movedRows(turned(area, move), move, asked)
  return moved && turned(moved, move)
}

function movedRows(area: Area, move: Move, asked: TakesIn): Area | null {
  const { at, count, isFree } = move
  const { top, bottom } = area
  const last = move.isColumn ? lastColumn : lastRow
  const takesIn = move.isApart ? undefined : asked
  if (count >= 0) {
    const grows = takesIn !== undefined && bottom === at - 1 && bottom > top
    if (isFree) return grows ? { ...area, bottom: bottom + count } : area
    const isBelow = top >= at && !(takesIn === 'around' && top === at && bottom > top)
    return {
      ...area,
      top: top + (isBelow ? count : 0),
      bottom: Math.min(last, bottom + (bottom >= at || grows ? count : 0)),
    }
  }
  const end = at - count
  if (top >= at && bottom < end) return null
  const isWhole = bottom === last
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

/**
 * `VLOOKUP(A2,Costs!A:F,6)` names a column by its place in a range: where that moves, the number goes along. So does that of
 * a row in HLOOKUP.
 */
export function lookupsMoved(formula: string, move: Move, isMeant: (area: Area) => boolean): string {
  const name = move.isColumn ? 'VLOOKUP' : 'HLOOKUP'
  const pieces = formula.toUpperCase().includes(name) ? piecesOf(formula) : null
  const [before, functions]: [Piece[], string[]] = [[], []]
  const written = pieces?.map(piece => {
    if (piece.kind === 'space') return piece.text
    const [comma, range, last] = [-3, -2, -1].map(at => before.at(at))
    before.push(piece)
    if (piece.text === '(') functions.push(last?.text.toUpperCase() ?? '')
    if (piece.text === ')') functions.pop()
    const isPlace =
      piece.kind === 'number' && [comma, last].every(one => one?.text === ',') && functions.at(-1) === name
    if (!isPlace || range?.kind !== 'area') return piece.text
    const area = { ...areaOf(range.cells), ...(range.sheet !== undefined && { sheet: range.sheet }) }
    const own = turned(area, move)
    const place = own.top + Number(piece.text) - 1
    const [first, meant] = [own, { ...own, top: place, bottom: place }].map(one => movedRows(one, move, undefined))
    if (!isMeant(area) || !first) return piece.text
    return meant ? String(meant.top - first.top + 1) : '#REF!'
  })
  return written?.join('') ?? formula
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
