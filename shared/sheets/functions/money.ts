/*
 * Calculates loans, savings and rates of return per period. Most of it solves one equation for
 * different unknowns: the starting amount with its growth, the payments with theirs and the rest
 * add up to zero, so money received and money paid have opposite signs. `future` gives the rest,
 * `payment` the payment, and `interest` builds on both. RATE and IRR have no such formula here and
 * search with `solve`. `early` is 1 when payments fall at the start of a period and 0 at its end.
 */
import type { Evaluation } from '../evaluate'
import type { Node } from '../formula'
import { cellsOf, noNumber, type Scalar } from '../values'

type Call = (evaluation: Evaluation, inner: Node[]) => Scalar

/** What is left after so many payments, with the sign of what is to be received. */
function future(rate: number, count: number, payment: number, present: number, early: number): number {
  // Without interest the formula below would divide by zero; the payments simply add up.
  if (rate === 0) return -(present + payment * count)
  const growth = (1 + rate) ** count
  // Paying 100 twice at 0.1: growth is 1.21, so -(-100 * 0.21 / 0.1) = 210, and 231 if paid early.
  return -(present * growth + (payment * (1 + rate * early) * (growth - 1)) / rate)
}

/**
 * The equation of `future` turned round, so that putting the result in there yields `rest`.
 * Borrowing 1000 for one period at 0.1 gives -1100.
 */
function payment(rate: number, count: number, present: number, rest: number, early: number): number {
  if (count === 0) throw noNumber
  if (rate === 0) return -(present + rest) / count
  const growth = (1 + rate) ** count
  return (-(present * growth + rest) * rate) / ((1 + rate * early) * (growth - 1))
}

/**
 * The rate on what is still owed after the periods before. For 1000 over two periods at 0.1, the
 * first interest is -100; PPMT is the payment without it.
 */
function interest(rate: number, period: number, count: number, present: number, rest: number, early: number): number {
  if (period < 1 || period > count) throw noNumber
  // A payment at the very start comes before interest has arisen.
  if (early && period === 1) return 0
  const owed = future(rate, period - 1, payment(rate, count, present, rest, early), present, early)
  // With early payments, `owed` already holds the interest of the period before; dividing by 1 +
  // rate returns to the amount it arose on.
  return (owed * rate) / (early ? 1 + rate : 1)
}

/** Where `error` is nothing, by steps along its slope. */
function solve(error: (rate: number) => number, guess: number): number {
  let rate = guess
  for (let i = 0; i < 100; i++) {
    const here = error(rate)
    // The slope is estimated from a second point close by, so `error` needs no derivative.
    const slope = (error(rate + 1e-7) - here) / 1e-7
    const next = rate - here / slope
    // A flat slope gives Infinity or NaN, from which no further step can recover.
    if (!Number.isFinite(next)) break
    if (Math.abs(next - rate) < 1e-12) return next
    rate = next
  }
  throw noNumber
}

const valueNow = (rate: number, flows: readonly number[]) =>
  flows.reduce((sum, flow, i) => sum + flow / (1 + rate) ** i, 0)

/**
 * Arguments left out at the end arrive as undefined, so the defaults of `step` apply.
 */
const numbers =
  (step: (...numbers: number[]) => number): Call =>
  (evaluation, inner) =>
    step(...inner.map(node => evaluation.number(node)))

/**
 * What isn't a number drops out, so the flows after it move up by one period.
 */
const flowsIn = (evaluation: Evaluation, inner: readonly Node[]) =>
  inner.flatMap(node => [...cellsOf(evaluation.grid(node))].filter(cell => typeof cell === 'number'))

/** Loans and savings. */
export const moneyFunctions: Record<string, Call> = {
  PMT: numbers((rate = 0, count = 0, present = 0, rest = 0, early = 0) => payment(rate, count, present, rest, early)),
  FV: numbers((rate = 0, count = 0, paid = 0, present = 0, early = 0) => future(rate, count, paid, present, early)),
  PV: numbers((rate = 0, count = 0, paid = 0, rest = 0, early = 0) =>
    rate === 0 ? -(paid * count + rest) : (future(rate, count, paid, 0, early) - rest) / (1 + rate) ** count,
  ),
  IPMT: numbers((rate = 0, period = 0, count = 0, present = 0, rest = 0, early = 0) =>
    interest(rate, period, count, present, rest, early),
  ),
  PPMT: numbers(
    (rate = 0, period = 0, count = 0, present = 0, rest = 0, early = 0) =>
      payment(rate, count, present, rest, early) - interest(rate, period, count, present, rest, early),
  ),
  NPER: numbers((rate = 0, paid = 0, present = 0, rest = 0, early = 0) => {
    if (rate === 0) return -(present + rest) / paid
    const due = (paid * (1 + rate * early)) / rate
    // What is inside the first logarithm is the growth needed: paying 1100 on 1000 at 0.1 gives
    // -11000 / -10000 = 1.1, so one period.
    return Math.log((due - rest) / (due + present)) / Math.log(1 + rate)
  }),
  RATE: numbers((count = 0, paid = 0, present = 0, rest = 0, early = 0, guess = 0.1) =>
    solve(rate => future(rate, count, paid, present, early) - rest, guess),
  ),
  // The 0 in front shifts the flows by one period, so the first is already discounted: 110 at 0.1
  // is worth 100. IRR leaves its first flow undiscounted.
  NPV: (evaluation, [rate, ...flows]) => valueNow(evaluation.number(rate), [0, ...flowsIn(evaluation, flows)]),
  IRR: (evaluation, [flows, guess]) => {
    const all = flows ? flowsIn(evaluation, [flows]) : []
    return solve(rate => valueNow(rate, all), evaluation.number(guess, 0.1))
  },
}
