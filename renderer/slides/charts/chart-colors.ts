import { mixColor } from '../../../shared/slides/colors'
import type { ChartSpec, ThemeName } from '../../../shared/slides/deck'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { Words } from './chart-text'

/** The colours of what is not picked out. */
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
  const usual = theme.series[index % theme.series.length] ?? theme.accent
  const kind = highlighted(chart)
  const name = kind === 'series' ? series[index]?.name : label
  if (!kind || name === undefined) return usual
  if (series.length > 1 && kind === 'label') return name === highlight ? usual : mixColor(usual, theme.bg, 0.45)
  return name === highlight ? theme.accent : chartGrey[theme.name][index % 2 === 0 ? 0 : 1]
}

export function labelWords(picked: boolean, theme: DeckTheme, weight?: number): Words {
  return picked ? { fill: theme.accent, weight: 700 } : { fill: theme.text, weight }
}
