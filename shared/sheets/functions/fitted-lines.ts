/*
 * Fits a straight line by least squares and gives its slope, intercept, correlation or a value
 * read off it. All functions go through `lineThrough`, which takes the ys before the xs, as the
 * formulas do.
 */
import type { Evaluation } from '../evaluate'
import type { Node } from '../formula'
import { notFound, overZero } from '../values'
import { average, sum } from './conditions'

interface Line {
  slope: number
  intercept: number
  /** From -1 to 1. */
  correlation: number
}

/** The straight line that is nearest to the points. A place where either range has no number is none. */
function lineThrough(evaluation: Evaluation, ys: Node | undefined, xs: Node | undefined): Line {
  const [up, along] = [evaluation.grid(ys), evaluation.grid(xs)]
  if (up.width * up.height !== along.width * along.height) throw notFound
  const points: [x: number, y: number][] = []
  for (let i = 0; i < Math.max(up.usedWidth, 1) * up.usedHeight; i++) {
    // Each range is counted row by row by its own width, so a row of five can be paired with a
    // column of five.
    const [y, x] = [up, along].map(grid => grid.at(i % grid.width, Math.floor(i / grid.width)))
    if (typeof x === 'number' && typeof y === 'number') points.push([x, y])
  }
  // Without a single pair of numbers, `average` throws #DIV/0!.
  const [middleX, middleY] = [average(points.map(([x]) => x)), average(points.map(([, y]) => y))]
  const [byX, byY, both] = [
    sum(points.map(([x]) => (x - middleX) ** 2)),
    sum(points.map(([, y]) => (y - middleY) ** 2)),
    sum(points.map(([x, y]) => (x - middleX) * (y - middleY))),
  ]
  // All xs are equal: the line would be upright and have no slope.
  if (byX === 0) throw overZero
  const slope = both / byX
  // (1,2), (2,4), (3,6) give 4 / 2 = 2 as slope, 4 - 2 * 2 = 0 as intercept and 4 / √(2 * 8) = 1
  // as correlation. With equal ys the last is 0 / 0, NaN, which `correlation` turns into an error.
  return { slope, intercept: middleY - slope * middleX, correlation: both / Math.sqrt(byX * byY) }
}

const forecast = (evaluation: Evaluation, [at, ys, xs]: Node[]) => {
  const { slope, intercept } = lineThrough(evaluation, ys, xs)
  return intercept + slope * evaluation.number(at)
}

const correlation = (evaluation: Evaluation, [ys, xs]: Node[]) => {
  const { correlation } = lineThrough(evaluation, ys, xs)
  if (Number.isNaN(correlation)) throw overZero
  return correlation
}

/** What a chart's trend line says. */
export const lineFunctions: Record<string, (evaluation: Evaluation, inner: Node[]) => number> = {
  SLOPE: (evaluation, [ys, xs]) => lineThrough(evaluation, ys, xs).slope,
  INTERCEPT: (evaluation, [ys, xs]) => lineThrough(evaluation, ys, xs).intercept,
  CORREL: correlation,
  PEARSON: correlation,
  RSQ: (evaluation, inner) => correlation(evaluation, inner) ** 2,
  FORECAST: forecast,
  'FORECAST.LINEAR': forecast,
}
