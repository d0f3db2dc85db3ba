/*
 * Lays out the plot of a chart with axes and draws both axes as SVG strings. `plotIn` comes first:
 * it finds the range of the values, takes room for the words and labels around the plot, and
 * returns the rectangle with two functions, from a value and from the place of a name to a
 * coordinate. The axes here, and the bars and lines elsewhere, draw through that one plot, which
 * keeps them aligned.
 */
import type { Box } from '../../../../shared/slides/elements'
import { niceTicks } from '../../charts/ticks'
import { limited, sum } from '../../layouts/pieces/geometry'
import { tag } from '../../markup'
import { pen, textAt, widthOf } from './marks'
import { type ChartWords, numberText, type StandingChart } from './read-chart'

/** Where the values go. */
export interface StandingPlot extends Box {
  ticks: number[]
  /** From a value to its place along its axis. */
  along(value: number): number
  /** The middle of what stands at a name. */
  middleOf(i: number): number
  /** For each name. */
  slot: number
}

/**
 * Room is taken off at the left for the widest text, up to 35% of the width plus 8, below for one
 * line of words, and at the far end of the values for labels that stand outside their bars. Limits
 * stated by the chart win over the rounded ones.
 */
export function plotIn(chart: StandingChart, room: Box): StandingPlot {
  const { isFlat, values: axis, categories, names } = chart
  const [least, most] = rangeOf(chart)
  const rounded = niceTicks(least, most, axis.least === undefined)
  const [lowest, highest] = [axis.least ?? rounded[0] ?? 0, axis.most ?? rounded.at(-1) ?? 1]
  // Stated limits may cut through the rounded steps: of 0, 20, … 100, an axis from 5 to 95 keeps
  // 20 to 80.
  const ticks = rounded.filter(tick => tick >= lowest && tick <= highest)
  const beside = isFlat ? categories.words : axis.words
  const below = isFlat ? axis.words : categories.words
  const texts = isFlat ? names : ticks.map(tick => numberText(tick, axis.format))
  const left = beside ? 8 + Math.min(0.35 * room.w, Math.max(...texts.map(text => widthOf(text, beside)))) : 0
  const label = chart.series.flatMap(({ labels }) => labels.filter(one => one && !one.isInside))[0]
  const beyond = 1.3 * (label?.words.size ?? 4)
  const x = room.x + left
  const y = room.y + (isFlat ? 0 : beyond)
  const w = room.w - left - (isFlat ? 3 * beyond : 0)
  const h = room.y + room.h - y - (below ? 1.8 * below.size : 0)
  const slot = (isFlat ? h : w) / Math.max(1, names.length)
  // The first of flat bars is usually the lowest.
  const isBackwards = isFlat !== categories.isTurned
  // An axis may begin above zero, and bars begin there with it.
  const share = (value: number) => limited((value - lowest) / (highest - lowest || 1), 0, 1)
  return {
    ...{ x, y, w, h, ticks, slot },
    // SVG counts y downwards, hence `1 - share`. With y 10, h 100 and an axis from 0 to 200, the
    // value 50 lies at 10 + 0.75 × 100 = 85. Values beyond the axis stop at its edge.
    along: value => (isFlat ? x + share(value) * w : y + (1 - share(value)) * h),
    // With x 50 and four slots of 100, the first name has its middle at 100, or at 400 when the
    // order is backwards.
    middleOf: i => (isFlat ? y : x) + slot * (isBackwards ? names.length - i - 0.5 : i + 0.5),
  }
}

/**
 * A pile can be higher than any single value: 3 and 4 on each other need an axis up to 7. Lines
 * aren't piled, and losses add nothing to a pile. Gaps are left out, so that they don't count as
 * zero.
 */
function rangeOf({ series, grouping, names, values }: StandingChart): [least: number, most: number] {
  if (grouping === 'shares') return [0, 1]
  const all = series.flatMap(({ values }) => values.flatMap(value => value ?? []))
  const piled = series.filter(({ kind }) => grouping === 'stacked' && kind !== 'line')
  const piles = names.map((_, i) => sum(piled.map(({ values }) => Math.max(0, values[i] ?? 0))))
  return [values.least ?? Math.min(...all), values.most ?? Math.max(...all, ...piles)]
}

export function valueAxis({ isFlat, values }: StandingChart, { x, y, w, h, ticks, along }: StandingPlot): string[] {
  const { grid, words, format } = values
  return ticks.flatMap(tick => {
    const at = along(tick)
    const across = isFlat ? { x1: at, x2: at, y1: y, y2: y + h } : { x1: x, x2: x + w, y1: at, y2: at }
    const numberIn = (look: ChartWords) =>
      isFlat
        ? textAt(numberText(tick, format), at, y + h + look.size, look)
        : textAt(numberText(tick, format), x - 6, at, look, 'end')
    return [grid ? tag('line', { ...across, ...pen(grid) }) : '', words ? numberIn(words) : '']
  })
}

export function namesAxis({ isFlat, names, categories }: StandingChart, plot: StandingPlot): string[] {
  const { words, line } = categories
  const { x, y, w, h, slot } = plot
  // Completes the line that starts from `x1: x, y2: y + h`: down the left side for flat bars,
  // otherwise along the bottom.
  const end = isFlat ? { x2: x, y1: y } : { x2: x + w, y1: y + h }
  const drawn = line ? tag('line', { x1: x, y2: y + h, ...end, ...pen(line) }) : ''
  if (!words) return [drawn]
  if (isFlat) return [...names.map((name, i) => textAt(name, x - 6, plot.middleOf(i), words, 'end')), drawn]
  // Beside each other they'd run into one another: they get smaller, and then some are left out.
  const crowded = Math.max(...names.map(name => widthOf(name, words))) / (0.95 * slot)
  // With slots of 40 and a widest name of 76, `crowded` is 76 / 38 = 2. The size is divided by 1.4
  // at most, and since 2 / 1.4 is still above 1, every second name is left out.
  const smaller = { ...words, size: words.size / Math.min(1.4, Math.max(1, crowded)) }
  const every = Math.max(1, Math.ceil(crowded / 1.4))
  // A name that is left out still gives an empty string, and those that stay keep the middle of
  // their own slot.
  const seen = names.map((name, i) =>
    i % every === 0 ? textAt(name, plot.middleOf(i), y + h + words.size, smaller) : '',
  )
  return [...seen, drawn]
}
