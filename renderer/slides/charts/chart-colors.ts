import { colorDistance, contrast, luminance, mixColor } from '../../../shared/slides/colors'
import type { ChartSpec, ThemeName } from '../../../shared/slides/deck'
import { type DeckTheme, deckThemes } from '../../../shared/slides/themes'
import type { Words } from './chart-text'
import { toldApart } from './told-apart'

/** The colours of what is not picked out, on the themes' own pages. */
const chartGrey: Record<ThemeName, [quiet: string, second: string]> = {
  clarity: ['#C3CAD4', '#99A3B1'],
  band: ['#C3CAD4', '#99A3B1'],
  ink: ['#4A5768', '#6A7889'],
  paper: ['#C9BEAF', '#A99C8B'],
}

/** What a highlight names. Of several series it may also be a label, whose values then keep their strength. */
export function highlighted({ series, labels, highlight }: ChartSpec): 'series' | 'label' | undefined {
  if (series.length > 1 && series.some(({ name }) => name === highlight)) return 'series'
  return highlight !== undefined && labels.includes(highlight) ? 'label' : undefined
}

export function seriesColor(chart: ChartSpec, theme: DeckTheme, index: number, label?: string): string {
  const { series, highlight } = chart
  const isPicked = label !== undefined && label === highlight
  const isBeside = highlighted(chart) === 'label' && label !== undefined && !isPicked
  if (series.length > 1) {
    const usual = colorsOfSeries(chart, theme)[index] ?? theme.accent
    return isBeside ? paler(usual, theme.bg) : usual
  }
  if (isBeside) return steppingBack(chart, theme, 0)
  return isPicked ? theme.accent : (theme.series[0] ?? theme.accent)
}

/** A paler tone that can still be seen on the page. */
function paler(color: string, page: string): string {
  return [0.6, 0.8].map(weight => mixColor(color, page, weight)).find(tone => contrast(tone, page) >= 1.7) ?? color
}

/** Of several, each can be told from the others, and what is picked out has the only colour. */
export function colorsOfSeries(chart: ChartSpec, theme: DeckTheme): string[] {
  const { series, highlight } = chart
  const { bg, text, accent, series: own } = theme
  const areThin = chart.type === 'line'
  const seen = (color: string) => !areThin || contrast(color, bg) >= 3
  const tones = [0.75, 0.55, 0.4, 0.25].map(weight => mixColor(text, bg, weight)).filter(seen)
  const spare = [...tones, ...own, text]
  if (highlighted(chart) !== 'series')
    return toldApart(
      series.map((_, i) => own[i % own.length] ?? accent),
      spare,
      areThin,
    )
  const others = series.flatMap(({ name }, i) => (name === highlight ? [] : steppingBack(chart, theme, i)))
  const apart = toldApart(others, spare, areThin, accent)
  return series.map(({ name }) => (name === highlight ? accent : (apart.shift() ?? accent)))
}

/** What isn't picked out. As a thin line, a paler tone would pass for the same colour. */
function steppingBack({ type }: ChartSpec, theme: DeckTheme, index: number): string {
  const { name, bg, text, accent } = theme
  const place = index % 2
  if (type === 'line') return mixColor(text, bg, 0.45 + 0.2 * place)
  const own = deckThemes[name]
  if (bg === own.bg && text === own.text) return chartGrey[name][place] ?? text
  // A company's bars all have its colour.
  if (luminance(bg) >= 0.2) return mixColor(accent, bg, place === 0 ? 0.45 : 0.3)
  // Grey that is mixed into a dark page hardly shows: a dimmer tone of the main colour does, or a light grey beside a dark one.
  const tones = [accent, text].flatMap(color => [0.4, 0.5, 0.6, 0.7, 0.8].map(weight => mixColor(color, bg, weight)))
  const least = place === 0 ? 3 : 4.2
  return tones.find(tone => contrast(tone, bg) >= least && colorDistance(tone, accent) > 100) ?? text
}

/** A thin line in a colour that is pale on the page would hardly be seen, as a bar would. */
export function themeForLines(theme: DeckTheme): DeckTheme {
  return { ...theme, series: theme.series.filter(color => contrast(color, theme.bg) >= 2) }
}

export const labelWords = (picked: boolean, { accent, text }: DeckTheme, weight?: number): Words =>
  picked ? { fill: accent, weight: 700 } : { fill: text, weight }
