import type { ChartSpec } from '../../../shared/slides/deck'
import type { Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { tag } from '../markup'
import { labelWords, seriesColor } from './chart-colors'
import { baseSize, chartText, fitWithEllipsis, formatChartNumber, widestOf } from './chart-text'

const top = 10

/** A ranking of the first series: label, bar and value in a row, without axes. */
export function horizontalBars(chart: ChartSpec, theme: DeckTheme, { w, h }: Size): string[] {
  const fonts = theme.body.css
  const values = chart.labels.map((_, i) => chart.series[0]?.values[i] ?? 0)
  const written = (value: number) => formatChartNumber(value) + (chart.unit ?? '')
  const left = Math.min(0.36 * w, Math.max(widestOf(chart.labels, fonts), 30) + 14)
  const longest = w - left - (Math.max(widestOf(values.map(written), fonts, baseSize, 600), 20) + 10)
  const largest = Math.max(1e-9, ...values.map(Math.abs))
  const row = (h - top) / Math.max(1, values.length)
  const height = Math.min(26, 0.62 * row)

  return chart.labels.flatMap((label, i) => {
    const value = values[i] ?? 0
    const middle = top + (i + 0.5) * row
    const baseline = middle + 0.35 * baseSize
    const width = Math.max(1, (Math.abs(value) / largest) * longest)
    const fill = seriesColor(chart, theme, 0, label)
    return [
      chartText(fitWithEllipsis(label, left - 14, fonts), left - 10, baseline, {
        ...labelWords(label === chart.highlight, theme),
        anchor: 'end',
      }),
      tag('rect', { x: left, y: middle - height / 2, width, height, rx: Math.min(3, height / 3), fill }),
      chartText(written(value), left + width + 6, baseline, { fill: theme.text, weight: 600 }),
    ]
  })
}
