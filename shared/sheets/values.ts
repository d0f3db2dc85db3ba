import { dayIn } from './dates'
import type { Area } from './formula'

/** "#N/A" and the like: what a cell shows, and what whoever needs it comes to. */
export class CellError extends Error {
  private constructor(readonly code: string) {
    super(code)
  }

  private static readonly all = new Map<string, CellError>()

  static of(code: string): CellError {
    const error = CellError.all.get(code) ?? new CellError(code)
    CellError.all.set(code, error)
    return error
  }
}

export const noValue = CellError.of('#VALUE!')
export const notFound = CellError.of('#N/A')
export const noNumber = CellError.of('#NUM!')
export const overZero = CellError.of('#DIV/0!')
export const noPlace = CellError.of('#REF!')

/** Only Excel itself can tell the result. */
export class Unknown extends Error {}

/** Null is an empty cell. */
export type Scalar = number | string | boolean | null | CellError

export interface Grid {
  width: number
  height: number
  /** Beyond, all cells are empty. */
  usedWidth: number
  usedHeight: number
  at(x: number, y: number): Scalar
  /** Where it lies, if it is a part of a sheet. */
  area?: Area
}

export type Value = Scalar | Grid

export const isGrid = (value: Value): value is Grid =>
  typeof value === 'object' && value !== null && 'usedWidth' in value

export function gridOf(rows: Scalar[][]): Grid {
  const [width, height] = [rows[0]?.length ?? 0, rows.length]
  return { width, height, usedWidth: width, usedHeight: height, at: (x, y) => rows[y]?.[x] ?? null }
}

/** Row by row, as far as there are any. */
export function* cellsOf(grid: Grid): Generator<Scalar> {
  for (let y = 0; y < grid.usedHeight; y++) for (let x = 0; x < grid.usedWidth; x++) yield grid.at(x, y)
}

export function numberOf(value: Scalar): number {
  if (value instanceof CellError) throw value
  if (typeof value !== 'string') return Number(value)
  const number = numberIn(value)
  if (number === null) throw noValue
  return number
}

/** Also "1,200", "12%" and "2026-12-28". */
export function numberIn(text: string): number | null {
  const [, digits, percent] = /^\s*([-+]?(?:\d+|\d{1,3}(?:,\d{3})+)?(?:\.\d*)?(?:e[-+]?\d+)?)(%?)\s*$/i.exec(text) ?? []
  if (digits && /\d/.test(digits)) return Number(digits.replaceAll(',', '')) / (percent ? 100 : 1)
  const day = dayIn(text)
  if (day === null && /^\d{1,4}[-/.]\d{1,2}([-/.]\d{1,4})?$/.test(text.trim())) throw new Unknown() // by the country
  return day
}

/** As Excel stores a truth, and as its files show it to everybody. */
export const truthText = (isTrue: boolean) => (isTrue ? 'TRUE' : 'FALSE')

export function textOf(value: Scalar): string {
  if (value instanceof CellError) throw value
  if (typeof value === 'boolean') return truthText(value)
  return typeof value === 'number' ? plainDigits(value) : (value ?? '')
}

/** 15 digits, and no more than 20 signs before a power is written. */
function plainDigits(value: number): string {
  const text = String(Number(value.toPrecision(15)))
  const [digits = '', power] = text.split('e')
  if (!power) return text
  if (Math.abs(Number(power)) > 19) return `${digits}E${power[0]}${power.slice(1).padStart(2, '0')}`
  return value.toFixed(20).replace(/\.?0+$/, '')
}

export function truthOf(value: Scalar): boolean {
  if (value instanceof CellError) throw value
  if (typeof value !== 'string') return Boolean(value)
  if (/^(?:true|false)$/i.test(value)) return /^t/i.test(value)
  throw noValue
}

/** Numbers come before texts, and those before TRUE. Capitals don't matter. */
export function compare(a: Scalar, b: Scalar): number {
  for (const side of [a, b]) if (side instanceof CellError) throw side
  const [left, right] = [a ?? emptyLike(b), b ?? emptyLike(a)]
  const rank = (value: Scalar) => (typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2)
  if (rank(left) !== rank(right)) return rank(left) - rank(right)
  if (typeof left === 'string' && typeof right === 'string') {
    const [one, other] = [left.toLowerCase(), right.toLowerCase()]
    return one === other ? 0 : one.localeCompare(other) || 1
  }
  const [one, other] = [Number(left), Number(right)]
  return Math.abs(one - other) <= Math.abs(one) * 1e-15 ? 0 : one - other
}

const emptyLike = (other: Scalar) => (typeof other === 'string' ? '' : typeof other === 'boolean' ? false : 0)
