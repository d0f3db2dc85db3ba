import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isEarlier, isGoal } from '../../charts/compared-with'
import { seriesThatCounts } from './picked-bar'

/**
 * On the program's own pages, one of several series is strong and the others step back, also where the model picks out
 * none: the one that the slide is about, or else the first that isn't there for comparison.
 */
export function withMainSeries(chart: ChartSpec, slide: SlideElement[]): ChartSpec {
  const { series, highlight } = chart
  if (series.length < 2 || highlight !== undefined) return chart
  const names = series.map(({ name }) => name)
  const told = names.filter(name => !isGoal(name) && !isEarlier(name))
  const named = seriesThatCounts(chart, slide)
  const main = named !== undefined && told.includes(named) ? named : (told[0] ?? names.at(-1))
  return { ...chart, highlight: main }
}
