import type { ChartSpec } from '../../../shared/slides/deck'
import type { Box, Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { tag } from '../markup'
import { highlighted, labelWords } from './chart-colors'
import {
  baseSize,
  chartText,
  chartTextWidth,
  type DrawnChart,
  fitWithEllipsis,
  formatChartNumber,
  inTwo,
  linePitch,
  type Name,
  shortChartNumber,
  widestName,
  widestOf,
  withAllDigits,
  withUnit,
} from './chart-text'
import { drawLegend, type Legend, legendOf, legendPitch, lengthOf } from './legend'
import { niceTicks } from './ticks'

/** Where the values of a bar or line chart go. Its box is the area inside the axes. */
export interface Plot extends Box {
  chart: DrawnChart
  theme: DeckTheme
  /** The width of the whole picture. */
  width: number
  legend: Legend
  ticks: number[]
  /** The width that each label has. */
  slot: number
  names: Name[]
  /** The number at the end of the line that is picked out. */
  last?: string
  /** Writes the number at a bar, where there is room for them all: then neither an axis nor a grid is needed. */
  written?(value: number): string
  yOf(value: number): number
}

/** From the last point of a line to its number. */
export const besideLast = 9

const numberRoom = baseSize + 10

/** Lines whose lowest value is a smaller share of the highest begin at zero: else they seem to rise much more than they do. */
const flatFrom = 0.65

export function plotOf(chart: DrawnChart, theme: DeckTheme, size: Size): Plot {
  const legend = legendOf(chart, theme, size.w)
  const values = chart.series.flatMap(series => series.values)
  const [least, most] = [Math.min(...values), Math.max(...values)]
  const isOnZero = chart.type === 'bar' || (least >= 0 && least < flatFrom * most)
  // Rooms and children are counted in whole ones.
  const rounded = niceTicks(least, most, isOnZero, values.every(Number.isInteger))
  // No share is over 100 %.
  const ticks = chart.unit?.trim() === '%' && most <= 100 ? rounded.filter(tick => tick <= 100) : rounded
  const count = chart.labels.length
  const written = numbersAt(chart, size.w / count, theme)
  const labels = ticks.map(tick => tickLabel(tick, chart))
  const x = written ? 0 : Math.max(widestOf(labels, theme.body.css), 16) + 12
  const y = topOf(chart, theme, size.w - x, legend)
  const last = lastNumber(chart)
  const lastRoom = last ? besideLast + chartTextWidth(last, theme.body.css, 700) : 0
  // Half a slot lies behind the last point, too.
  const w = size.w - x - (written ? 0 : 6)
  const slot = Math.min(w / count, (w - lastRoom) / (count - 0.5))
  const names = namesUnder(chart, slot, theme)
  const h = size.h - y - 30 - (Math.max(...names.map(({ lines }) => lines.length)) - 1) * linePitch
  const [lowest = 0, highest = 1] = written ? [Math.min(0, least), Math.max(0, most)] : [ticks[0], ticks.at(-1)]
  // The numbers at the ends of the longest bars need room, too.
  const [above, below] = [most > 0, least < 0].map(isThere => (written && isThere ? numberRoom : 0)) as [number, number]
  const yOf = (value: number) => y + h - below - ((value - lowest) / (highest - lowest || 1)) * (h - above - below)
  return { chart, theme, width: size.w, legend, x, y, w, h, ticks, slot, names, last, written, yOf }
}

/** None for a line that ends about where it began: what it tells happened in between. */
function lastNumber(chart: DrawnChart): string | undefined {
  const { type, series, highlight } = chart
  const values = (type === 'line' && series.find(({ name }) => name === highlight)?.values) || []
  const [first = 0, value] = [values[0], values.at(-1)]
  const isBack = value !== undefined && Math.abs(value - first) < 0.25 * (Math.max(...values) - Math.min(...values))
  return value === undefined || isBack ? undefined : withShortUnit(formatChartNumber(value, chart), chart)
}

/** How much of its slot a label's bars have. */
export const groupShare = ({ series }: DrawnChart) => (series.length > 1 ? 0.74 : 0.6)

/** Numbers that would touch are shortened ("135K"). Where that is not enough, the axis has to do. */
function numbersAt(chart: DrawnChart, slot: number, theme: DeckTheme): Plot['written'] {
  const { type, labels, series } = chart
  if (type !== 'bar' || labels.length * series.length > 16) return undefined
  const room = series.length > 1 ? (groupShare(chart) * slot) / series.length : 0.96 * slot
  const values = series.flatMap(series => series.values)
  return [formatChartNumber, shortChartNumber]
    .map(format => (value: number) => withShortUnit(format(value, chart), chart))
    .find(write => widestOf(values.map(write), theme.body.css, 600) <= room)
}

/**
 * A short unit stands behind every number, a long one once, in the title of the axis, as do "$m" and "万元": nobody
 * writes "6$m".
 */
function shortUnit({ unit = '' }: ChartSpec): string {
  return unit.length <= 2 && !/^(\p{Sc}.|\p{Script=Han}{2})/u.test(unit) ? unit : ''
}

/** What stands in the title of the axis, which a ranking lacks. */
const unitOfAxis = (chart: ChartSpec) => (chart.type === 'hbar' || shortUnit(chart) ? '' : (chart.unit ?? ''))

/** All of the chart but the values themselves. */
export function axes(plot: Plot): string[] {
  const { chart, theme, width, legend, x, y } = plot
  return [...heading(chart, theme, width, legend, x, y), ...grid(plot), ...categories(plot)]
}

/** The legend and what the values are, from `x` on, over all that begins at `y`. */
export function heading(chart: ChartSpec, theme: DeckTheme, width: number, legend: Legend, x: number, y: number) {
  const title = fitWithEllipsis(axisTitle(chart), width - x, theme.body.css)
  const words = title && chartText(title, x, y - (y > 30 ? 10 : 12), { fill: theme.text })
  return [...drawLegend(legend, chart, theme, width), words]
}

/** Title and legend share a line of that width when they can. */
export function topOf(chart: ChartSpec, theme: DeckTheme, width: number, [first, ...more]: Legend): number {
  const title = chartTextWidth(axisTitle(chart), theme.body.css)
  const below = more.length * legendPitch
  if (!title || !first) return title || first ? 30 + below : 10
  return more.length === 0 && title + lengthOf(first) + 24 < width ? 30 : 52 + below
}

function axisTitle(chart: ChartSpec): string {
  const { axis = '' } = chart
  const unit = unitOfAxis(chart).trim()
  return axis && unit && !axis.includes(unit) ? `${axis} (${unit})` : axis || unit
}

/** A tick with all its digits: rounded, 0.125 and 1002.5 would stand on the wrong lines. */
const tickLabel = (tick: number, chart: DrawnChart) => withShortUnit(withAllDigits(tick, chart), chart)

const withShortUnit = (number: string, chart: DrawnChart) => (shortUnit(chart) ? withUnit(number, chart) : number)

function grid({ chart, theme, ticks, written, x, w, yOf }: Plot): string[] {
  return (written ? [0] : ticks).flatMap((tick, i) => {
    const y = yOf(tick)
    const isBase = tick === 0 || (chart.type === 'line' && i === 0)
    const look = { stroke: isBase ? theme.muted : theme.line, 'stroke-width': isBase ? 1.2 : 1 }
    return [
      tag('line', { x1: x, y1: y, x2: x + w, y2: y, ...look }),
      written ? '' : chartText(tickLabel(tick, chart), x - 8, y + 0.33 * baseSize, { fill: theme.text, anchor: 'end' }),
    ]
  })
}

/** The labels under the plot. Where they would touch in two lines, too, only every second or third is written. */
function categories({ theme, width, x, y, h, slot, names }: Plot): string[] {
  const fonts = theme.body.css
  const every = Math.max(1, Math.ceil(widestName(names, fonts) / (0.94 * slot)))
  return names.flatMap(({ lines, words }, i) => {
    if (i % every !== 0) return []
    return lines.map((line, row) => {
      const text = fitWithEllipsis(line, 0.94 * every * slot, fonts, words.weight)
      // The last one may be wider than its own slot, but not leave the picture.
      const middle = Math.min(x + (i + 0.5) * slot, width - chartTextWidth(text, fonts) / 2)
      return chartText(text, middle, y + h + 20 + row * linePitch, { ...words, anchor: 'middle' })
    })
  })
}

/** Each label in its lines: as they were written, or in two where that gives all of them room. */
function namesUnder(chart: DrawnChart, slot: number, theme: DeckTheme): Name[] {
  const fonts = theme.body.css
  const isLabel = highlighted(chart) === 'label'
  const written = chart.labels.map((label): Name => {
    return { lines: label.split(/\s*\n\s*/), words: labelWords(isLabel && label === chart.highlight, theme) }
  })
  const whole = written.map(({ lines, words }) => ({ lines: [lines.join(' ')], words }))
  const halves = whole.map(({ lines: [label = ''], words }) => ({ lines: inTwo(label, fonts), words }))
  return [written, halves].find(names => widestName(names, fonts) <= 0.94 * slot) ?? whole
}
