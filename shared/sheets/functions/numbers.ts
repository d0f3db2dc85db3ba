/*
 * Calculates with single numbers and wraps each step for use on cell values. The wrapper turns the
 * values into numbers, leaves missing ones to the defaults, and throws `noNumber` for a result
 * that isn't finite. A step can therefore return NaN to refuse its input. `exact` cuts results to
 * 15 digits, so that binary fractions don't push a rounding over the edge.
 */
import { roundTo } from '../number-format'
import { noNumber, numberOf, overZero, type Scalar } from '../values'

type Step = (...numbers: number[]) => number

/** Calculations with single numbers. */
const steps: Record<string, Step> = {
  ABS: Math.abs,
  INT: Math.floor,
  SIGN: Math.sign,
  SQRT: Math.sqrt,
  EXP: Math.exp,
  LN: Math.log,
  LOG10: Math.log10,
  SIN: Math.sin,
  COS: Math.cos,
  TAN: Math.tan,
  PI: () => Math.PI,
  RAND: () => Math.random(),
  LOG: (value = 0, base = 10) => (base > 0 ? Math.log(value) / Math.log(base) : Number.NaN),
  POWER: (value = 0, power = 0) => value ** power,
  RADIANS: (value = 0) => (value * Math.PI) / 180,
  DEGREES: (value = 0) => (value * 180) / Math.PI,
  // 171 factors already overflow to Infinity, which the wrapper refuses, so the cap keeps the list
  // short without changing an answer. 3.7 counts as 3 and gives 6.
  FACT: (value = 0) =>
    value < 0
      ? Number.NaN
      : Array.from({ length: Math.min(171, Math.floor(value)) }, (_, i) => i + 1).reduce((all, one) => all * one, 1),
  // The 1 makes the upper end reachable: from 1 to 6 adds 0 to 5.
  RANDBETWEEN: (low = 0, high = 0) => low + Math.floor(Math.random() * (high - low + 1)),
  ROUND: (value = 0, places = 0) => roundTo(value, Math.trunc(places)),
  ROUNDUP: (value = 0, places = 0) => stepped(value, places, Math.ceil),
  ROUNDDOWN: (value = 0, places = 0) => stepped(value, places, Math.floor),
  TRUNC: (value = 0, places = 0) => stepped(value, places, Math.floor),
  EVEN: (value = 0) => Math.sign(value) * Math.ceil(Math.abs(value) / 2) * 2,
  // Rounds away from zero: 2 becomes 3, and -2 becomes -3. Zero has no sign, so it takes 1.
  ODD: (value = 0) => (Math.sign(value) || 1) * (Math.ceil((Math.abs(value) + 1) / 2) * 2 - 1),
  // The result takes the sign of `by`, because of the floor: -3 by 2 is -3 - 2 * -2 = 1.
  MOD: (value = 0, by = 0) => {
    if (by === 0) throw overZero
    return exact(value - by * Math.floor(exact(value / by)))
  },
  QUOTIENT: (value = 0, by = 0) => {
    if (by === 0) throw overZero
    return Math.trunc(value / by)
  },
  MROUND: (value = 0, to = 0) => (to === 0 ? 0 : exact(Math.round(exact(value / to)) * to)),
  // -2.5 to 2 gives -2, but to -2 it gives -4, as the quotient is then positive.
  CEILING: (value = 0, to = 1) =>
    to === 0 ? 0 : value > 0 && to < 0 ? Number.NaN : exact(Math.ceil(exact(value / to)) * to),
  FLOOR: (value = 0, to = 1) =>
    to === 0 ? 0 : value > 0 && to < 0 ? Number.NaN : exact(Math.floor(exact(value / to)) * to),
}

/** 0.3 / 0.1 is 3. */
const exact = (value: number) => Number(value.toPrecision(15))

/**
 * Rounds the size and puts the sign back, so Math.ceil leads away from zero and Math.floor towards
 * it: -2.341 to 2 places goes up to -2.35. The inner `exact` matters: 1.1 * 100 is slightly over
 * 110 and would otherwise become 1.11.
 */
function stepped(value: number, places: number, round: (size: number) => number): number {
  const unit = 10 ** Math.trunc(places)
  return exact((Math.sign(value) * round(exact(Math.abs(value) * unit))) / unit)
}

export const numberFunctions = Object.fromEntries(
  Object.entries(steps).map(([name, step]) => [
    name,
    (...values: Scalar[]) => {
      const result = step(...values.map(numberOf))
      if (!Number.isFinite(result)) throw noNumber
      return result
    },
  ]),
)
