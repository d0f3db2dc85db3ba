/*
 * Turns a chart spec into an SVG string. The size is divided by the zoom first, then the type
 * picks the drawing: a ranking is drawn in one go, while bars and lines get a plot whose axes come
 * before the values, so that the values are painted over the grid.
 */
import type { ChartSpec } from '../../../shared/slides/deck'
import type { ChartElement, Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { css, tag } from '../markup'
import { themeForLines } from './chart-colors'
import type { DrawnChart } from './chart-text'
import { horizontalBars } from './horizontal-bars'
import { axes, plotOf } from './plot'
import { bars, lines } from './series'

export interface ChartLook extends Pick<ChartElement, 'rtl' | 'lang'> {
  /** By how much its words and lines are larger than usual. */
  zoom?: number
}

export function chartSvg(
  chart: ChartSpec,
  theme: DeckTheme,
  { w, h }: Size,
  { rtl, zoom = 1, lang = 'en-US' }: ChartLook = {},
): string {
  // Everything is laid out in the smaller size and the viewBox scales it up: 600 by 300 at zoom
  // 1.5 is planned as 400 by 200.
  const size = { w: w / zoom, h: h / zoom }
  const frame = { xmlns: 'http://www.w3.org/2000/svg', width: w, height: h, viewBox: `0 0 ${size.w} ${size.h}` }
  const style = css({
    display: 'block',
    'white-space': 'pre',
    'font-variant-east-asian': !/^(?:zh|ja)/.test(lang) && 'proportional-width', // as for the words of a slide
  })
  const look = { class: rtl && 'mirrored', 'font-family': theme.body.css, style }
  const marks = marksOf({ ...chart, lang }, theme, size)
  return tag('svg', { ...frame, ...look }, ...marks)
}

function marksOf(chart: DrawnChart, theme: DeckTheme, size: Size): string[] {
  if (chart.type === 'hbar') return horizontalBars(chart, theme, size)
  if (chart.type === 'bar') {
    const plot = plotOf(chart, theme, size)
    return [...axes(plot), ...bars(plot)]
  }
  const plot = plotOf(chart, themeForLines(theme), size)
  return [...axes(plot), ...lines(plot)]
}
