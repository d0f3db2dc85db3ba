import type { ChartSpec } from '../../../shared/slides/deck'
import type { Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { tag } from '../markup'
import { horizontalBars } from './horizontal-bars'
import { axes, plotOf } from './plot'
import { bars, lines } from './series'

/** `rtl`: drawn as in a mirror, but for its words. */
export function chartSvg(chart: ChartSpec, theme: DeckTheme, size: Size, rtl?: boolean): string {
  const { w, h } = size
  const frame = { xmlns: 'http://www.w3.org/2000/svg', width: w, height: h, viewBox: `0 0 ${w} ${h}` }
  const look = { class: rtl && 'mirrored', 'font-family': theme.body.css, style: 'display:block' }
  return tag('svg', { ...frame, ...look }, ...marksOf(chart, theme, size))
}

function marksOf(chart: ChartSpec, theme: DeckTheme, size: Size): string[] {
  if (chart.type === 'hbar') return horizontalBars(chart, theme, size)
  const plot = plotOf(chart, theme, size)
  return [...axes(plot), ...(chart.type === 'line' ? lines(plot) : bars(plot))]
}
