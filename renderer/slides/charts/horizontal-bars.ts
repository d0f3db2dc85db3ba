/*
 * Draws a ranking as rows of name, bars and values. The names fix the width of the left column,
 * the longest written value fixes what is kept free for numbers, and the rest gives the scale. The
 * height left below legend and title is divided evenly among the labels, and each label's row
 * among its series.
 */
import type { Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { tag } from '../markup'
import { labelWords, seriesColor } from './chart-colors'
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
  widestName,
  widestOf,
  withUnit,
} from './chart-text'
import { legendOf, legendPitch } from './legend'
import { heading, topOf } from './plot'

/** A ranking: label, bars and their values in a row, without axes. What they measure stands over the bars. */
export function horizontalBars(chart: DrawnChart, theme: DeckTheme, { w, h }: Size): string[] {
  const fonts = theme.body.css
  const { labels, series, highlight, axis = '' } = chart
  const values = series.flatMap(one => one.values)
  const written = (value: number) => withUnit(formatChartNumber(value, chart), chart)
  const legend = legendOf(chart, theme, w)
  const topBeside = (left: number) => (axis ? topOf(chart, theme, w - left, legend) : 10 + legend.length * legendPitch)
  const rowBelow = (top: number) => (h - top) / labels.length
  const most = 0.36 * w
  // The column's width depends on whether names take two lines, that on the row height, and this
  // in turn on the column. Assuming the widest column, 0.36 of the picture, breaks the circle.
  const hasTwoLines = rowBelow(topBeside(most)) >= 2.2 * linePitch
  const names = labels.map((text): Name => {
    const words = labelWords(text === highlight, theme)
    const isTooLong = chartTextWidth(text, fonts, words.weight) > most - 13.9
    return { lines: isTooLong && hasTwoLines ? inTwo(text, fonts) : [text], words }
  })
  const left = Math.min(most, Math.max(widestName(names, fonts), 30) + 14)
  const top = topBeside(left)
  const valueRoom = Math.max(widestOf(values.map(written), fonts, 600), 20) + 10
  const { hasBoth, scale, start } = scaleFor(values, w - left, valueRoom)
  const zero = left + start
  // Over the bars, or else over all.
  const titleX = chartTextWidth(axis, fonts) < w - left ? left : 0
  const row = rowBelow(top)
  const { pitch, height } = thickness(chart, row)
  const size = Math.min(baseSize, Math.max(9, pitch))

  const rows = names.flatMap(({ lines, words }, i) => {
    const middle = top + (i + 0.5) * row
    const name = lines.map((line, k) => {
      const baseline = middle + 0.35 * baseSize + (k - (lines.length - 1) / 2) * linePitch
      const text = fitWithEllipsis(line, left - 14, fonts, words.weight)
      return chartText(text, left - 10, baseline, { ...words, anchor: 'end' })
    })
    const bars = series.flatMap(({ values }, s) => {
      const value = values[i] ?? 0
      // Bars lie evenly around the row's middle: two series with a pitch of 22 sit at −11 and +11.
      const y = middle + (s + 0.5 - series.length / 2) * pitch
      // Small values stay visible with a width of 1; only zero gets none.
      const width = value === 0 ? 0 : Math.max(1, Math.abs(value) * scale)
      const isLoss = hasBoth && value < 0
      const place = { x: isLoss ? zero - width : zero, y: y - height / 2, width, height }
      const fill = seriesColor(chart, theme, s, labels[i])
      const look = { fill: theme.text, weight: 600, size, anchor: isLoss ? 'end' : undefined } as const
      return [
        tag('rect', { ...place, rx: Math.min(3, height / 3), fill }),
        chartText(written(value), isLoss ? zero - width - 6 : zero + width + 6, y + 0.35 * size, look),
      ]
    })
    return [...name, ...bars]
  })
  const look = { stroke: theme.muted, 'stroke-width': 1.2 }
  const line = hasBoth ? [tag('line', { x1: zero, y1: top, x2: zero, y2: h, ...look })] : []
  return [...heading(chart, theme, w, legend, titleX, top), ...rows, ...line]
}

/** Of its bars, and from one of a label's to the next. */
function thickness(chart: DrawnChart, row: number): { pitch: number; height: number } {
  const count = chart.series.length
  // Two series in a row of 30 get a pitch of 12 and bars of 10.32; a single one gets 30 and 18.6.
  const pitch = Math.min(count > 1 ? 22 : 42, (count > 1 ? 0.8 : 1) * (row / count))
  return { pitch, height: Math.min(26, (count > 1 ? 0.86 : 0.62) * pitch) }
}

/** Losses beside gains run the other way. Losses alone are ranked like gains. `start`: where bars begin. */
function scaleFor(values: number[], room: number, valueRoom: number) {
  const [least, most] = [Math.min(...values), Math.max(...values)]
  // The 1e-9 keeps the division finite when all values are zero.
  if (least >= 0 || most <= 0)
    return { hasBoth: false, scale: (room - valueRoom) / Math.max(1e-9, most, -least), start: 0 }
  // Numbers need room at both ends now. For −5 and 10 with 500 in all and 50 per number, the scale
  // is 400 / 15, about 26.7, and zero lies at 50 + 133.3 = 183.3.
  const scale = (room - 2 * valueRoom) / (most - least)
  return { hasBoth: true, scale, start: valueRoom - least * scale }
}
