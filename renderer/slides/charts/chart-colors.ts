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

/** With several series a highlight names one of them; with one, a label. */
export function seriesColor({ series, highlight }: ChartSpec, theme: DeckTheme, index: number, label?: string): string {
  if (!highlight) return theme.series[index % theme.series.length] ?? theme.accent
  const name = series.length > 1 ? series[index]?.name : label
  return name === highlight ? theme.accent : chartGrey[theme.name][index % 2 === 0 ? 0 : 1]
}

export function labelWords(picked: boolean, theme: DeckTheme, weight?: number): Words {
  return picked ? { fill: theme.accent, weight: 700 } : { fill: theme.text, weight }
}
