import { lookUp } from '../basics/look-up'
import { type Area, lastColumn, lastRow, type Node, parseFormula } from './formula'
import { type FunctionOfMany, functionsOfMany, takesOne } from './functions/many'
import { functionsOfOne, meetsErrors } from './functions/one'
import {
  CellError,
  compare,
  type Grid,
  gridOf,
  isGrid,
  noNumber,
  noPlace,
  notFound,
  noValue,
  numberOf,
  overZero,
  type Scalar,
  textOf,
  truthOf,
  Unknown,
  type Value,
} from './values'

/** The workbook around a formula. */
export interface Cells {
  at(column: number, row: number, sheet?: string): Scalar
  /** How far it has any; undefined for a sheet that isn't there. */
  extent(sheet?: string): { columns: number; rows: number } | undefined
  /** What a name of the workbook stands for. */
  named(name: string): string | undefined
  /** False for what a subtotal passes over: others, and rows that are hidden by a filter or at all. */
  counts(column: number, row: number, sheet: string | undefined, evenHidden: boolean): boolean
}

export interface Place {
  column: number
  row: number
}

export interface ArrayPart {
  /** It goes through whole ranges. */
  array?: boolean
  /** Of a formula that fills several cells: how far this one is from the first. */
  part?: Place | undefined
}

/** What a formula comes to. Fails with `Unknown` where only Excel can tell. */
export function evaluate(
  formula: string | Node,
  here: Place,
  cells: Cells,
  { array = false, part }: ArrayPart = {},
): Scalar {
  const node = typeof formula === 'string' ? parseFormula(formula) : formula
  if (!node) throw new Unknown()
  try {
    const evaluation = new Evaluation(here, cells, array)
    const value = part ? elementAt(evaluation.value(node), part.column, part.row) : evaluation.scalar(node)
    if (typeof value === 'string' && value.length > longestText) return noValue
    return typeof value === 'number' && !Number.isFinite(value) ? noNumber : (value ?? 0)
  } catch (error) {
    if (error instanceof CellError) return error
    throw error
  }
}

/** Letters in a cell. Without an end, a few formulas that double each other's text would fill the memory. */
const longestText = 32_767

/** More elements than any table of a person has. */
const mostElements = 1_000_000

/** Hands each function what stands in its brackets, when it asks for it. */
export class Evaluation {
  constructor(
    readonly here: Place,
    private readonly cells: Cells,
    /** Whether calculations go through whole ranges, as in SUMPRODUCT. */
    private readonly wide: boolean,
  ) {}

  /** The same, through whole ranges. */
  get widely(): Evaluation {
    return new Evaluation(this.here, this.cells, true)
  }

  scalar(node: Node | undefined): Scalar {
    if (!node) return null
    const value = this.value(node)
    return isGrid(value) ? this.crossing(value) : value
  }

  number(node: Node | undefined, otherwise = 0): number {
    return node ? numberOf(this.scalar(node)) : otherwise
  }

  text(node: Node | undefined, otherwise = ''): string {
    return node ? textOf(this.scalar(node)) : otherwise
  }

  truth(node: Node | undefined, otherwise = false): boolean {
    return node ? truthOf(this.scalar(node)) : otherwise
  }

  grid(node: Node | undefined): Grid {
    const value = node ? this.value(node) : null
    return isGrid(value) ? value : gridOf([[value]])
  }

  value(node: Node): Value {
    switch (node.kind) {
      case 'value':
        return node.value
      case 'error':
        throw CellError.of(node.code)
      case 'area':
        return this.part(node.area)
      case 'name':
        return this.value(this.meaning(node.name))
      case 'list':
        return gridOf(node.rows.map(row => row.map(inner => this.scalar(inner))))
      case 'sign':
        return this.each(
          node.sides.map(side => this.operand(side)),
          sides => this.calculated(node.sign, sides),
        )
      case 'call':
        return this.call(node.name, node.inner)
    }
  }

  part(area: Area): Grid {
    const { left, top, right, bottom, sheet } = area
    const extent = this.cells.extent(sheet)
    if (!extent) throw noPlace
    if (right > lastColumn || bottom > lastRow) throw new Unknown()
    const within = (from: number, to: number, end: number) => Math.max(0, Math.min(to, end - 1) - from + 1)
    return {
      ...{ width: right - left + 1, height: bottom - top + 1, area },
      ...{ usedWidth: within(left, right, extent.columns), usedHeight: within(top, bottom, extent.rows) },
      at: (x, y) => this.cells.at(left + x, top + y, sheet),
    }
  }

  countsAt({ area }: Grid, x: number, y: number, evenHidden: boolean): boolean {
    return !area || this.cells.counts(area.left + x, area.top + y, area.sheet, evenHidden)
  }

  private meaning(name: string): Node {
    const node = parseFormula(this.cells.named(name) ?? '')
    if (!node) throw new Unknown()
    return node
  }

  private call(name: string, inner: Node[]): Value {
    const ofMany = lookUp(functionsOfMany, name)
    if (ofMany) {
      const places = inner.flatMap((_, i) => (lookUp(takesOne, name)?.(i) ? i : []))
      const isWide = this.wide || places.some(i => inner[i]?.kind === 'list')
      return isWide && places.length > 0 ? this.spread(ofMany, inner, places) : ofMany(this, inner)
    }
    const ofOne = lookUp(functionsOfOne, name)
    if (!ofOne) throw new Unknown()
    const values = inner.map(node => this.operand(node, meetsErrors.has(name)))
    return this.each(values, scalars => ofOne(...scalars), meetsErrors.has(name))
  }

  /** COUNTIF(A:A, A2:A9) answers for each of the wanted ones, which stand at these places. */
  private spread(ofMany: FunctionOfMany, inner: Node[], places: number[]): Value {
    const values = places.map(i => this.operand(inner[i] ?? { kind: 'value', value: null }, true))
    const step = (scalars: Scalar[]) => {
      const filled = [...inner]
      for (const [i, place] of places.entries()) {
        const value = scalars[i] ?? null
        filled[place] = value instanceof CellError ? { kind: 'error', code: value.code } : { kind: 'value', value }
      }
      const value = ofMany(this, filled)
      return isGrid(value) ? value.at(0, 0) : value
    }
    return this.each(values, step, true)
  }

  private operand(node: Node, withErrors = false): Value {
    try {
      return this.wide || node.kind === 'list' ? this.value(node) : this.scalar(node)
    } catch (error) {
      if (withErrors && error instanceof CellError) return error
      throw error
    }
  }

  /** Where a single value is needed: of a column, the cell in the formula's own row. */
  private crossing(grid: Grid): Scalar {
    const { width, height, area } = grid
    if (width === 1 && height === 1) return grid.at(0, 0)
    if (!area) return grid.at(0, 0)
    const [x, y] = [this.here.column - area.left, this.here.row - area.top]
    if (width === 1 && y >= 0 && y < height) return grid.at(0, y)
    if (height === 1 && x >= 0 && x < width) return grid.at(x, 0)
    throw noValue
  }

  each(values: Value[], step: (scalars: Scalar[]) => Scalar, withErrors = false): Value {
    const grids = values.filter(isGrid)
    const take = (scalars: Scalar[]) => {
      const error = withErrors ? undefined : scalars.find(one => one instanceof CellError)
      if (error) throw error
      return step(scalars)
    }
    if (grids.length === 0) return take(values as Scalar[])
    const sizeOf = (side: 'width' | 'height', used: 'usedWidth' | 'usedHeight') => {
      const sizes = grids.filter(grid => grid[side] > 1)
      return sizes.length > 0 ? Math.max(1, ...sizes.map(grid => grid[used])) : 1
    }
    const [width, height] = [sizeOf('width', 'usedWidth'), sizeOf('height', 'usedHeight')]
    if (width * height > mostElements) throw new Unknown()
    const rows = Array.from({ length: height }, (_, y) =>
      Array.from({ length: width }, (_, x) => {
        try {
          return take(values.map(value => elementAt(value, x, y)))
        } catch (error) {
          if (error instanceof CellError) return error
          throw error
        }
      }),
    )
    return gridOf(rows)
  }

  private calculated(sign: string, [a = null, b]: Scalar[]): Scalar {
    if (b === undefined) return sign === '%' ? numberOf(a) / 100 : sign === '-' ? -numberOf(a) : a
    if (sign === '&') return textOf(a) + textOf(b)
    if (/[=<>]/.test(sign)) {
      const order = compare(a, b)
      return sign === '<>'
        ? order !== 0
        : (sign.includes('<') && order < 0) || (sign.includes('>') && order > 0) || (sign.includes('=') && order === 0)
    }
    const [left, right] = [numberOf(a), numberOf(b)]
    if (sign === '/' && right === 0) throw overZero
    if (sign === '/') return left / right
    if (sign === '*') return left * right
    if (sign !== '^') return nearZero(sign === '+' ? left + right : left - right, left)
    const power = left ** right
    if (Number.isNaN(power) || (left === 0 && right <= 0)) throw left === 0 && right < 0 ? overZero : noNumber
    return power
  }
}

/** One column or row holds for all that are beside it. */
function elementAt(value: Value, x: number, y: number): Scalar {
  if (!isGrid(value)) return value
  const [left, top] = [value.width > 1 ? x : 0, value.height > 1 ? y : 0]
  return left < value.width && top < value.height ? value.at(left, top) : notFound
}

/** 0.1 + 0.2 - 0.3 is nothing. */
function nearZero(result: number, side: number): number {
  return Math.abs(result) < Math.abs(side) * 1e-15 ? 0 : result
}

/** These go through whole ranges by themselves. */
const wideFunctions = new Set(['SUMPRODUCT', 'LOOKUP', 'XLOOKUP', 'XMATCH'])

/** Whether Excel has to be told that a formula such as =SUM((A2:A9="x")*B2:B9) calculates with each cell of a range. */
export function isArrayFormula(node: Node, inList = false): boolean {
  if (node.kind === 'sign')
    return (inList && node.sides.some(isLong)) || node.sides.some(side => isArrayFormula(side, inList))
  if (node.kind !== 'call' || wideFunctions.has(node.name)) return false
  const isOfOne = lookUp(functionsOfOne, node.name) !== undefined || node.name === 'IF'
  if (isOfOne && inList && node.inner.some(isLong)) return true
  return node.inner.some((inner, i) => isArrayFormula(inner, isOfOne ? inList : !lookUp(takesOne, node.name)?.(i)))
}

function isLong(node: Node): boolean {
  if (node.kind === 'area') return node.area.left !== node.area.right || node.area.top !== node.area.bottom
  if (node.kind === 'sign') return node.sides.some(isLong)
  return node.kind === 'call' && lookUp(functionsOfOne, node.name) !== undefined && node.inner.some(isLong)
}
