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
  const [first = series.at(-1)?.name] = measuredIn(chart)
  return { ...chart, highlight: seriesInFront(chart, slide) ?? first }
}

/** What the others may be there to be compared with. */
const measuredIn = ({ series }: ChartSpec) =>
  series.flatMap(({ name }) => (isGoal(name) || isEarlier(name) ? [] : name))

/** The one that the slide is about, or the only one that isn't there for comparison. */
export function seriesInFront(chart: ChartSpec, slide: SlideElement[]): string | undefined {
  if (chart.series.length < 2) return undefined
  const measured = measuredIn(chart)
  const named = seriesThatCounts(chart, slide)
  if (named !== undefined && measured.includes(named)) return named
  return measured.length === 1 ? measured[0] : undefined
}
