/*
 * Warns of charts with two or more series when a series' colour is too near the ground or that of
 * another series. The colours are worked out from the theme as it is on the chart's own ground,
 * and each chart gets one message at most.
 */
import { colorDistance } from '../../../shared/slides/colors'
import type { LaidSlide } from '../../../shared/slides/elements'
import { themeOn } from '../../../shared/slides/own-ground'
import type { DeckTheme } from '../../../shared/slides/themes'
import { colorsOfSeries, themeForLines } from '../charts/chart-colors'
import type { Looked } from './looked'

/** Colours that the deck asks for may leave too few others. */
export function tellOfAlikeSeries({ els }: LaidSlide, theme: DeckTheme, tell: Looked['tell']): void {
  for (const one of els) {
    if (one.t !== 'chart' || one.chart.series.length < 2) continue
    const own = themeOn(one.ground, theme)
    const look = one.chart.type === 'line' ? themeForLines(own) : own
    const colors = colorsOfSeries({ ...one.chart, isPlain: one.isPlain, counts: one.counts, colors: one.colors }, look)
    const isLike = (color: string, other = look.bg) => colorDistance(color, other) < 40
    const names = one.chart.series.map(({ name }) => `"${name}"`)
    const faint = colors.findIndex(color => isLike(color))
    // Looks only at earlier series, so this is the later of a pair: with colours A, B, A it is 2,
    // and `first` is 0.
    const second = colors.findIndex((color, i) => colors.slice(0, i).some(other => isLike(other, color)))
    // Without a pair, `colors[-1]` is undefined and the ground is compared instead, so `first`
    // means something only if `second` is found.
    const first = colors.findIndex(color => isLike(color, colors[second]))
    if (faint >= 0)
      tell(`the series ${names[faint]} of its chart can hardly be seen there — choose another layout or design`)
    else if (second >= 0)
      tell(`the series ${names[first]} and ${names[second]} of its chart look alike — show fewer, or make two charts`)
  }
}
