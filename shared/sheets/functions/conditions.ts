/*
 * Counts, adds up, averages or takes the largest or smallest of the cells that meet conditions.
 * Each condition becomes a test by way of `conditionOf`; `placesWhere` walks all ranges side by
 * side and yields the places where every test passes, and `numbersWhere` collects the numbers
 * found there. SUMIF and AVERAGEIF, whose arguments come in another order, are first brought into
 * that form by `single`. The bare `sum` and `average` serve the trend lines too.
 */
import type { Evaluation } from '../evaluate'
import type { Node } from '../formula'
import { CellError, cellsOf, compare, type Grid, noValue, numberIn, overZero, type Scalar } from '../values'
import { wildcards } from './texts'

/** ">=5", "<>", "a*": whether a cell is meant. */
function conditionOf(wanted: Scalar): (cell: Scalar) => boolean {
  // A condition that is itself an empty cell asks for 0, not for empty cells.
  if (typeof wanted !== 'string') return cell => same(cell, wanted ?? 0)
  const [, sign = '', text = ''] = /^(<=|>=|<>|[<>=])?([\s\S]*)$/.exec(wanted) ?? []
  // A number or date in the text is compared as a number: ">=2025-01-01" finds 46022, the last day
  // of that year.
  const number = text ? numberIn(text) : null
  const value: Scalar = number ?? (/^(?:true|false)$/i.test(text) ? /^t/i.test(text) : text)
  if (/^[<>]=?$/.test(sign)) {
    return cell => {
      // Larger and smaller hold only within one type, so neither text nor an empty cell meets
      // ">5".
      if (typeof cell !== typeof value) return false
      const order = compare(cell, value)
      return (
        (sign.includes('<') && order < 0) || (sign.includes('>') && order > 0) || (sign.includes('=') && order === 0)
      )
    }
  }
  const pattern = typeof value === 'string' && value ? wildcards(value) : undefined
  const isMeant = (cell: Scalar) => {
    if (pattern) return typeof cell === 'string' && pattern.isMet(cell)
    // Three cases without text: "" means empty cells and empty text, "=" only empty cells, and
    // "<>" whatever isn't an empty cell, empty text included.
    return text ? same(cell, value) : cell === null || (!sign && cell === '')
  }
  return sign === '<>' ? cell => !isMeant(cell) : isMeant
}

function same(cell: Scalar, value: Scalar): boolean {
  // The text "12" equals the number 12 here, though blank text equals no number.
  if (typeof cell === 'string' && typeof value === 'number') return cell.trim() !== '' && numberIn(cell) === value
  return typeof cell === typeof value && compare(cell, value) === 0
}

type Call = (evaluation: Evaluation, inner: Node[]) => Scalar

/** The places where every range has what is asked of it. */
function* placesWhere(evaluation: Evaluation, inner: readonly Node[], size?: Grid): Generator<[x: number, y: number]> {
  // Arguments come in pairs of range and condition. Each condition is worked out once, before the
  // walk.
  const conditions = Array.from({ length: Math.floor(inner.length / 2) }, (_, i) => ({
    grid: evaluation.grid(inner[i * 2]),
    isMeant: conditionOf(evaluation.scalar(inner[i * 2 + 1])),
  }))
  const [first] = conditions
  if (!first) throw noValue
  const { width, height } = size ?? first.grid
  // Ranges are matched by position, so all need the same shape, including the range to be added up
  // if there is one.
  if (conditions.some(({ grid }) => grid.width !== width || grid.height !== height)) throw noValue
  const all = [...conditions.map(({ grid }) => grid), ...(size ? [size] : [])]
  // The largest used size counts, since a cell may be empty in one range and filled in another.
  const [right, bottom] = [Math.max(...all.map(grid => grid.usedWidth)), Math.max(...all.map(grid => grid.usedHeight))]
  for (let y = 0; y < bottom; y++) {
    for (let x = 0; x < right; x++) if (conditions.every(({ grid, isMeant }) => isMeant(grid.at(x, y)))) yield [x, y]
  }
}

function numbersWhere(evaluation: Evaluation, values: Node | undefined, conditions: readonly Node[]): number[] {
  const grid = evaluation.grid(values)
  return [...placesWhere(evaluation, conditions, grid)].flatMap(([x, y]) => {
    const value = grid.at(x, y)
    // An error counts only at a place that meets the conditions; elsewhere it is never looked at.
    // Text and empty cells are left out.
    if (value instanceof CellError) throw value
    return typeof value === 'number' ? [value] : []
  })
}

export const sum = (numbers: readonly number[]) => numbers.reduce((all, one) => all + one, 0)

export function average(numbers: readonly number[]): number {
  if (numbers.length === 0) throw overZero
  return sum(numbers) / numbers.length
}

/** What is added up may be named by its first cell alone. */
function single(evaluation: Evaluation, [range, wanted, values = range]: Node[]): number[] {
  if (!range || !wanted || !values) throw noValue
  const { width, height } = evaluation.grid(range)
  const { area } = evaluation.grid(values)
  // The range is resized to the shape of the tested one: `SUMIF(D2:D6,"unpaid",B2)` adds from
  // B2:B6, -80 + 45.25 = -34.75.
  const node: Node = area
    ? { kind: 'area', area: { ...area, right: area.left + width - 1, bottom: area.top + height - 1 } }
    : values
  return numbersWhere(evaluation, node, [range, wanted])
}

export const conditionFunctions: Record<string, Call> = {
  COUNTIF: (evaluation, [range, wanted]) => {
    const isMeant = conditionOf(evaluation.scalar(wanted))
    const grid = evaluation.grid(range)
    // Cells past the used part are all empty, so they are counted by multiplying instead of
    // reading a million of them.
    const empty = isMeant(null) ? grid.width * grid.height - grid.usedWidth * grid.usedHeight : 0
    return [...cellsOf(grid)].filter(isMeant).length + empty
  },
  COUNTIFS: (evaluation, inner) => [...placesWhere(evaluation, inner)].length,
  SUMIF: (evaluation, inner) => sum(single(evaluation, inner)),
  SUMIFS: (evaluation, [values, ...conditions]) => sum(numbersWhere(evaluation, values, conditions)),
  AVERAGEIF: (evaluation, inner) => average(single(evaluation, inner)),
  AVERAGEIFS: (evaluation, [values, ...conditions]) => average(numbersWhere(evaluation, values, conditions)),
  MAXIFS: (evaluation, [values, ...conditions]) => Math.max(...orNothing(numbersWhere(evaluation, values, conditions))),
  MINIFS: (evaluation, [values, ...conditions]) => Math.min(...orNothing(numbersWhere(evaluation, values, conditions))),
}

/**
 * `Math.max` of nothing is -Infinity and `Math.min` Infinity; with a single 0 instead, MAXIFS and
 * MINIFS give 0 where no cell is meant.
 */
const orNothing = (numbers: number[]) => (numbers.length > 0 ? numbers : [0])
