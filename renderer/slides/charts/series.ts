/*
 * Turns a chart's series into SVG strings, as bars or as lines with dots, placed by the slots and
 * the vertical scale of a Plot. The order of the strings matters, since what comes later in SVG
 * covers what came before. Bars come before their numbers, and lines are sorted by rank once they
 * are drawn. The line that is picked out may also carry the last value beside its end.
 */
import { contrast } from '../../../shared/slides/colors'
import type { ChartSpec } from '../../../shared/slides/deck'
import { twoDecimals } from '../../../shared/slides/paths'
import { tag } from '../markup'
import { highlighted, labelWords, seriesColor } from './chart-colors'
import { baseSize, chartText } from './chart-text'
import { besideLast, groupShare, type Plot } from './plot'

export function bars({ chart, theme, x: left, slot, written, yOf }: Plot): string[] {
  const count = chart.series.length
  const group = slot * groupShare(chart)
  const share = group / count
  const width = 0.88 * share
  const isSeries = highlighted(chart) === 'series'
  const drawn = chart.series.flatMap(({ name, values }, s) =>
    values.map((value, i) => {
      // A highlighted series is picked by its name, and a label only where there is one series.
      // Otherwise the comparison is with false, and no number stands out.
      const isPicked = chart.highlight === (isSeries ? name : count === 1 && chart.labels[i])
      // A group of 60 in a slot of 100 with two series has shares of 30: the second bar starts at
      // 20 + 1.06 * 30 = 51.8 and is 26.4 wide.
      const x = left + i * slot + (slot - group) / 2 + (s + 0.06) * share
      const y = Math.min(yOf(0), yOf(value))
      // A tiny value still gets a height of one, so that only zero has no bar.
      const height = value === 0 ? 0 : Math.max(1, Math.abs(yOf(value) - yOf(0)))
      const fill = seriesColor(chart, theme, s, chart.labels[i])
      const bar = tag('rect', { x, y, width, height, rx: Math.min(3, 0.18 * share), fill })
      const words = labelWords(isPicked, theme, 600)
      const baseline = value >= 0 ? y - 6 : y + height + baseSize
      const look = { ...words, anchor: 'middle' } as const
      return { bar, number: written ? chartText(written(value), x + width / 2, baseline, look) : '' }
    }),
  )
  return [...drawn.map(({ bar }) => bar), ...drawn.map(({ number }) => number)]
}

/** Keeps the grid's lines away from a number that stands on one. */
function haloOn({ theme, ticks, yOf }: Plot, baseline: number): string | undefined {
  // The middle of the figures is taken to be 0.36 of their size above the baseline. At size 10 and
  // baseline 203.6, ticks drawn between 192 and 208 call for a halo.
  const isOnLine = ticks.some(tick => Math.abs(yOf(tick) - baseline + 0.36 * baseSize) < 0.8 * baseSize)
  return isOnLine ? theme.bg : undefined
}

/** The one that is picked out lies on top, and a limit below what is measured against it. */
export function lines(plot: Plot): string[] {
  const { series, highlight } = plot.chart
  // The index is taken before sorting, so that each line keeps the colour of its place in the
  // chart.
  const drawn = series.map(({ name, values }, i) => ({
    rank: name === highlight ? 2 : isLimit(values) ? 0 : 1,
    marks: line(plot, { name, values }, i),
  }))
  return drawn.toSorted((a, b) => a.rank - b.rank).flatMap(({ marks }) => marks)
}

/** A limit was never measured: it is the same everywhere. */
const isLimit = (values: number[]) => values.length > 2 && new Set(values).size === 1

interface Point {
  cx: number
  cy: number
}

function line(plot: Plot, { name, values }: ChartSpec['series'][number], index: number): string[] {
  const { chart, theme, x, slot, yOf } = plot
  const picked = name === chart.highlight
  const stroke = seriesColor(chart, theme, index)
  const strong = picked || highlighted(chart) !== 'series'
  const points = values.map((value, i) => ({ cx: twoDecimals(x + (i + 0.5) * slot), cy: twoDecimals(yOf(value)) }))
  const through = points.map(({ cx, cy }) => `${cx},${cy}`).join(' ')
  const round = { 'stroke-linejoin': 'round', 'stroke-linecap': 'round' }
  const dots = points.length <= 24 && !isLimit(values) ? points : []
  // An empty series has no last point, and so no value beside it.
  const end = picked && plot.last ? points.at(-1) : undefined
  return [
    tag('polyline', { points: through, fill: 'none', stroke, 'stroke-width': strong ? 3 : 2, ...round }),
    ...dots.map(({ cx, cy }) =>
      tag('circle', { cx, cy, r: strong ? 4 : 3, fill: theme.bg, stroke, 'stroke-width': 2 }),
    ),
    end ? lastValue(end, stroke, plot) : '',
  ]
}

/** Behind its point, where no line of values goes. */
function lastValue({ cx, cy }: Point, stroke: string, plot: Plot): string {
  const { last = '', theme } = plot
  const fill = contrast(stroke, theme.bg) >= 3 ? stroke : theme.text
  const baseline = cy + 0.36 * baseSize
  return chartText(last, cx + besideLast, baseline, { fill, weight: 700, halo: haloOn(plot, baseline) })
}
