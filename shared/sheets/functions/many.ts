/*
 * Answers spreadsheet functions that work on ranges or must not evaluate all they are given.
 * Entries of `functionsOfMany` get their nodes unevaluated and ask `evaluation` for a value, grid
 * or scalar when they need one, so a branch that isn't taken can't fail. Helpers gather plain
 * numbers, truths or texts and hand them to calculations such as those in `ofNumbers`, which
 * SUBTOTAL shares. Failures are thrown as `CellError`s, but an error can also arrive as the value
 * of a cell. The table is spread together from several sources, so a later entry replaces an
 * earlier one of the same name.
 */
import { lookUp } from '../../basics/look-up'
import { dateOf } from '../dates'
import type { Evaluation } from '../evaluate'
import type { Node } from '../formula'
import {
  CellError,
  cellsOf,
  compare,
  isGrid,
  noNumber,
  notFound,
  noValue,
  numberIn,
  numberOf,
  overZero,
  type Scalar,
  textOf,
  truthOf,
  type Value,
} from '../values'
import { average, conditionFunctions, sum } from './conditions'
import { lookupFunctions } from './lookups'
import { moneyFunctions } from './money'

export type FunctionOfMany = (evaluation: Evaluation, inner: Node[]) => Value

/** Texts in cells don't count, those in the formula do. */
function numbersIn(evaluation: Evaluation, inner: readonly Node[]): number[] {
  return inner.flatMap(node => {
    const value = evaluation.value(node)
    if (!isGrid(value)) return [numberOf(value)]
    return [...cellsOf(value)].filter(cell => {
      // Texts, truths and empty cells are passed over, but an error in a range ends the whole
      // calculation.
      if (cell instanceof CellError) throw cell
      return typeof cell === 'number'
    }) as number[]
  })
}

/**
 * Sum of the squared distances from the average: 2, 4, 6 have the middle 4 and give 4 + 0 + 4 = 8.
 */
const square = (numbers: readonly number[]) => {
  const middle = average(numbers)
  return sum(numbers.map(one => (one - middle) ** 2))
}

/**
 * `less` is 1 for a sample and 0 for a whole population: 2, 4, 6 give 8 / 2 = 4 or 8 / 3. The
 * check comes first, so neither an empty list nor a division by zero gets through.
 */
function spread(numbers: readonly number[], less: number): number {
  if (numbers.length <= less) throw overZero
  return square(numbers) / (numbers.length - less)
}

/**
 * Sorts a copy, as `sort` changes its array; without the comparison, 10 would stand before 9.
 */
const inOrder = (numbers: readonly number[]) => [...numbers].sort((a, b) => a - b)

/**
 * Takes the value at a part of the way through the sorted list, between two neighbours if need be.
 * For 1, 2, 3, 4 and part 0.5 the place is 1.5, so the result is 2 + (3 - 2) * 0.5 = 2.5. An empty
 * list or a place beyond either end reads undefined and throws.
 */
function share(numbers: readonly number[], part: number): number {
  const [all, place] = [inOrder(numbers), part * (numbers.length - 1)]
  const [low, high] = [all[Math.floor(place)], all[Math.ceil(place)]]
  if (low === undefined || high === undefined) throw noNumber
  return low + (high - low) * (place % 1)
}

function most(numbers: readonly number[]): number {
  const counts = new Map<number, number>()
  for (const number of numbers) counts.set(number, (counts.get(number) ?? 0) + 1)
  const best = Math.max(...counts.values())
  // For an empty list `best` is -Infinity, so that ends here too, like a list without repeats.
  if (!(best > 1)) throw notFound
  // A Map keeps the order of insertion, so of equally frequent numbers the one that came first
  // wins: 3, 1, 1, 3 gives 3.
  return [...counts].find(([, count]) => count === best)?.[0] ?? 0
}

/** Spreading a long list over a call's arguments would overflow. */
const extreme = (numbers: readonly number[], sign: number) =>
  numbers.length > 0 ? numbers.reduce((best, one) => (Math.sign(one - best) === sign ? one : best)) : 0

const ofNumbers: Record<string, (numbers: number[]) => number> = {
  SUM: sum,
  AVERAGE: average,
  // The sign says which difference replaces the best so far: from 5 to 3 it is -1, so 3 takes over
  // here and not in MAX.
  MIN: numbers => extreme(numbers, -1),
  MAX: numbers => extreme(numbers, 1),
  // Without any numbers the answer is 0, not the 1 that the multiplication starts from.
  PRODUCT: numbers => (numbers.length > 0 ? numbers.reduce((all, one) => all * one, 1) : 0),
  MEDIAN: numbers => share(numbers, 0.5),
  MODE: most,
  'MODE.SNGL': most,
  SUMSQ: numbers => sum(numbers.map(one => one * one)),
  VAR: numbers => spread(numbers, 1),
  'VAR.S': numbers => spread(numbers, 1),
  VARP: numbers => spread(numbers, 0),
  'VAR.P': numbers => spread(numbers, 0),
  STDEV: numbers => Math.sqrt(spread(numbers, 1)),
  'STDEV.S': numbers => Math.sqrt(spread(numbers, 1)),
  STDEVP: numbers => Math.sqrt(spread(numbers, 0)),
  'STDEV.P': numbers => Math.sqrt(spread(numbers, 0)),
}

/**
 * Places count from 1 and are rounded up, so 1.2 means the second. In 5, 7, 9 the second from the
 * end is `all[3 - 2]`, which is 7. Place 0 or one past the length finds nothing and throws.
 */
function nth(evaluation: Evaluation, [range, place]: Node[], fromEnd: boolean): number {
  const all = inOrder(numbersIn(evaluation, range ? [range] : []))
  const at = Math.ceil(evaluation.number(place))
  const found = all[fromEnd ? all.length - at : at - 1]
  if (found === undefined) throw noNumber
  return found
}

/**
 * One more than the count of numbers that come before it, so equal ones share a rank and the next
 * is skipped: in 9, 7, 7, 5 both sevens are 2 and the five is 4. The value itself must occur in
 * the range.
 */
function rank(evaluation: Evaluation, [value, range, upwards]: Node[]): number {
  const [own, all] = [evaluation.number(value), numbersIn(evaluation, range ? [range] : [])]
  if (!all.includes(own)) throw notFound
  const up = evaluation.truth(upwards)
  return all.filter(one => (up ? one < own : one > own)).length + 1
}

/** The number of each way to sum up, with 100 more when hidden rows don't count. */
const subtotals = ['', 'AVERAGE', 'COUNT', 'COUNTA', 'MAX', 'MIN', 'PRODUCT', 'STDEV', 'STDEVP', 'SUM', 'VAR', 'VARP']

function subtotal(evaluation: Evaluation, [kind, ...ranges]: Node[]): number {
  const way = evaluation.number(kind)
  // 9 and 109 both lead to SUM. The empty first entry makes the numbering start at 1; a number
  // without a name falls through to `noValue` below.
  const name = subtotals[way % 100] ?? ''
  const cells: Scalar[] = []
  for (const range of ranges) {
    const grid = evaluation.grid(range)
    for (let y = 0; y < grid.usedHeight; y++) {
      for (let x = 0; x < grid.usedWidth; x++) if (evaluation.countsAt(grid, x, y, way < 100)) cells.push(grid.at(x, y))
    }
  }
  // Both counts return before errors are looked for: COUNTA counts an error cell, COUNT passes
  // over it, and the other ways throw it.
  if (name === 'COUNTA') return cells.filter(cell => cell !== null).length
  const numbers = cells.filter(cell => typeof cell === 'number')
  if (name === 'COUNT') return numbers.length
  const error = cells.find(cell => cell instanceof CellError)
  if (error) throw error
  const step = lookUp(ofNumbers, name)
  if (!step) throw noValue
  return step(numbers)
}

/** The truths in ranges and in the formula itself. */
function truths(evaluation: Evaluation, inner: readonly Node[]): boolean[] {
  const all = inner.flatMap(node => {
    const value = evaluation.value(node)
    if (!isGrid(value)) return [truthOf(value)]
    // In ranges, texts and empty cells are left out; a value in the formula itself has to pass
    // `truthOf`.
    return [...cellsOf(value)].flatMap(cell => (cell === null || typeof cell === 'string' ? [] : [truthOf(cell)]))
  })
  // Without this, AND over nothing would be true, since `every` holds for an empty list.
  if (all.length === 0) throw noValue
  return all
}

/**
 * Multiplies the cells at the same place in each grid and adds up the products: 2, 3 with 4, 5
 * gives 8 + 15 = 23. The grids must agree in width and height.
 */
function products(evaluation: Evaluation, inner: readonly Node[]): number {
  const grids = inner.map(node => evaluation.widely.grid(node))
  const [first] = grids
  if (
    !first ||
    grids.some(({ width, height }) => inner.length > 1 && (width !== first.width || height !== first.height))
  )
    throw noValue
  // Beyond the smallest used size one grid has only empty cells, which count as 0, so the products
  // there add nothing.
  const [right, bottom] = [
    Math.min(...grids.map(grid => grid.usedWidth)),
    Math.min(...grids.map(grid => grid.usedHeight)),
  ]
  let total = 0
  for (let y = 0; y < bottom; y++) {
    for (let x = 0; x < right; x++) {
      total += grids.reduce((all, grid) => {
        const cell = grid.at(x, y)
        // Thrown even when another factor is 0, because the multiplication doesn't stop early.
        if (cell instanceof CellError) throw cell
        return all * (typeof cell === 'number' ? cell : 0)
      }, 1)
    }
  }
  return total
}

function texts(evaluation: Evaluation, inner: readonly Node[]): string[] {
  return inner.flatMap(node => {
    const value = evaluation.value(node)
    return isGrid(value) ? [...cellsOf(value)].map(textOf) : [textOf(value)]
  })
}

/** Otherwise than the branch that isn't taken, an error in what is asked counts. */
function choose(evaluation: Evaluation, pairs: readonly Node[], isMeant: (node: Node) => boolean): Value {
  // The first pair that is met wins, and tests after it aren't evaluated.
  for (let i = 0; i + 1 < pairs.length; i += 2) {
    const [test, result] = [pairs[i], pairs[i + 1]]
    if (test && result && isMeant(test)) return evaluation.value(result)
  }
  // With an odd number of nodes the last has no partner and serves as the default: of five, two
  // pairs are tried and the fifth remains.
  const last = pairs.length % 2 === 1 ? pairs.at(-1) : undefined
  if (!last) throw notFound
  return evaluation.value(last)
}

/**
 * An error may be returned as a value or thrown on the way, so both are checked. One that
 * `isMeant` refuses passes on as it came.
 */
function unless(evaluation: Evaluation, [node, otherwise]: Node[], isMeant: (error: CellError) => boolean): Value {
  const instead = () => (otherwise ? evaluation.value(otherwise) : null)
  try {
    const value = node ? evaluation.scalar(node) : null
    return value instanceof CellError && isMeant(value) ? instead() : value
  } catch (error) {
    if (error instanceof CellError && isMeant(error)) return instead()
    throw error
  }
}

/** Monday to Friday, without the days that are named. */
function workdays(evaluation: Evaluation, free: Node | undefined): (day: number) => boolean {
  // Floored, so that a holiday with a time of day still equals the whole day number that is asked
  // for. Callers must pass whole days too.
  const holidays = new Set(free ? [...cellsOf(evaluation.grid(free))].map(cell => Math.floor(numberOf(cell))) : [])
  // `getUTCDay` is 0 on Sunday and 6 on Saturday, the two values whose remainder by 6 is 0.
  return day => dateOf(day).getUTCDay() % 6 !== 0 && !holidays.has(day)
}

/** Some hundred years: longer ones are a mistake. */
const mostDays = 200_000

/** What takes ranges, or not all that stands in its brackets. */
export const functionsOfMany: Record<string, FunctionOfMany> = {
  ...Object.fromEntries(
    Object.entries(ofNumbers).map(([name, step]): [string, FunctionOfMany] => [
      name,
      (evaluation, inner) => step(numbersIn(evaluation, inner)),
    ]),
  ),
  ...conditionFunctions,
  ...lookupFunctions,
  ...moneyFunctions,
  COUNT: (evaluation, inner) =>
    inner.reduce((count, node) => {
      const grid = evaluation.grid(node)
      // One cell without an area is taken as a value from the formula. In other grids just real
      // numbers count, and errors are passed over rather than thrown.
      const isWritten = !grid.area && grid.width * grid.height === 1
      // What stands in the formula itself counts when it could be a number.
      const isNumber = (cell: Scalar) =>
        typeof cell === 'number' || (isWritten && (typeof cell === 'boolean' || numberIn(String(cell ?? '')) !== null))
      return count + [...cellsOf(grid)].filter(isNumber).length
    }, 0),
  // Counts whatever isn't null, so empty texts and errors are included.
  COUNTA: (evaluation, inner) =>
    inner.flatMap(node => [...cellsOf(evaluation.grid(node))]).filter(cell => cell !== null).length,
  // Subtracts from the full area, so empty cells count even if `cellsOf` doesn't yield them. An
  // empty text is blank here, though COUNTA counts it.
  COUNTBLANK: (evaluation, [node]) => {
    const grid = evaluation.grid(node)
    return grid.width * grid.height - [...cellsOf(grid)].filter(cell => cell !== null && cell !== '').length
  },
  LARGE: (evaluation, inner) => nth(evaluation, inner, true),
  SMALL: (evaluation, inner) => nth(evaluation, inner, false),
  RANK: rank,
  'RANK.EQ': rank,
  PERCENTILE: (evaluation, [range, part]) =>
    share(numbersIn(evaluation, range ? [range] : []), evaluation.number(part)),
  'PERCENTILE.INC': (evaluation, [range, part]) =>
    share(numbersIn(evaluation, range ? [range] : []), evaluation.number(part)),
  // Quarter 1 becomes the part 0.25; fractions are cut off first, so 1.9 means 1 as well.
  QUARTILE: (evaluation, [range, part]) =>
    share(numbersIn(evaluation, range ? [range] : []), Math.trunc(evaluation.number(part)) / 4),
  SUBTOTAL: subtotal,
  SUMPRODUCT: products,
  // There is no short cut: `truths` evaluates all arguments, so an error it throws surfaces even
  // if the first one is false.
  AND: (evaluation, inner) => truths(evaluation, inner).every(Boolean),
  OR: (evaluation, inner) => truths(evaluation, inner).some(Boolean),
  XOR: (evaluation, inner) => truths(evaluation, inner).filter(Boolean).length % 2 === 1,
  // Just the branch that is taken gets evaluated. If that branch is left out, the test's own truth
  // is the answer, such as false for IF(FALSE, 1).
  IF: (evaluation, [test, yes, no]) => {
    const isMet = evaluation.truth(test)
    const node = isMet ? yes : no
    return node ? evaluation.value(node) : isMet
  },
  IFS: (evaluation, inner) => choose(evaluation, inner, test => evaluation.truth(test)),
  // The value is evaluated once, the candidates one by one until one compares as equal.
  SWITCH: (evaluation, [node, ...pairs]) => {
    const value = evaluation.scalar(node)
    return choose(evaluation, pairs, other => compare(value, evaluation.scalar(other)) === 0)
  },
  CHOOSE: (evaluation, [place, ...all]) => {
    // 2.9 picks the second. Place 0 reads index -1, which is undefined and throws.
    const node = all[Math.trunc(evaluation.number(place)) - 1]
    if (!node) throw noValue
    return evaluation.value(node)
  },
  IFERROR: (evaluation, inner) => unless(evaluation, inner, () => true),
  // Compared by identity, so this works only while code throws or returns the shared `notFound`
  // itself, not a new error like it.
  IFNA: (evaluation, inner) => unless(evaluation, inner, error => error === notFound),
  // Asks for one text per argument, whereas CONCAT takes each cell of a range.
  CONCATENATE: (evaluation, inner) => inner.map(node => evaluation.text(node)).join(''),
  CONCAT: (evaluation, inner) => texts(evaluation, inner).join(''),
  // With "-" between, the texts a, empty and b become "a-b" if empty ones are skipped and "a--b"
  // if not.
  TEXTJOIN: (evaluation, [between, skips, ...inner]) => {
    const isShort = evaluation.truth(skips)
    return texts(evaluation, inner)
      .filter(text => text || !isShort)
      .join(evaluation.text(between))
  },
  // Both ends count: Monday to Friday of one week is 5 without holidays, and Friday back to Monday
  // is -5.
  NETWORKDAYS: (evaluation, [from, to, free]) => {
    const [start, end] = [Math.floor(evaluation.number(from)), Math.floor(evaluation.number(to))]
    // Has to precede the list of days, whose length grows with the distance.
    if (Math.abs(end - start) > mostDays) throw noNumber
    const isWork = workdays(evaluation, free)
    const days = Array.from({ length: Math.abs(end - start) + 1 }, (_, i) => Math.min(start, end) + i)
    return days.filter(isWork).length * (end < start ? -1 : 1)
  },
  // The start itself isn't counted, and free days are stepped over without lowering `left`: Friday
  // plus 1 is Monday. A count of 0 returns the start, even on a weekend.
  WORKDAY: (evaluation, [from, count, free]) => {
    const isWork = workdays(evaluation, free)
    let [day, left] = [Math.floor(evaluation.number(from)), Math.trunc(evaluation.number(count))]
    if (Math.abs(left) > mostDays) throw noNumber
    while (left !== 0) {
      day += Math.sign(left)
      if (isWork(day)) left -= Math.sign(left)
    }
    return day
  },
}

/** Which of their places are for a single value. */
export const takesOne: Record<string, (place: number) => boolean> = {
  ...{ IF: () => true, IFERROR: () => true, IFNA: () => true },
  ...{ COUNTIF: place => place === 1, SUMIF: place => place === 1, AVERAGEIF: place => place === 1 },
  ...{ COUNTIFS: place => place % 2 === 1, SUMIFS: place => place > 0 && place % 2 === 0 },
  ...{
    // Places count from 0, so this is the value that is sought; the range after it stays a range.
    VLOOKUP: place => place === 0,
    MATCH: place => place === 0,
    XLOOKUP: place => place === 0,
    RANK: place => place === 0,
  },
  ...{ LARGE: place => place === 1, SMALL: place => place === 1 },
}
