import type { ChartElement, SlideElement } from '../../../../shared/slides/elements'

/** Beside one whose values are so many times larger, a chart would be flat. */
const mostTimes = 4

/** Charts of one kind and unit on one slide are compared: with a scale each, the weakest change could look the steepest. */
export function setOnOneScale(els: SlideElement[]): void {
  const charts = els.filter(element => element.t === 'chart')
  for (const element of charts) {
    const alike = charts.filter(other => isLike(element, other))
    const values = alike.map(({ chart }) => chart.series.flatMap(one => one.values))
    const highest = values.map(own => Math.max(...own))
    const most = Math.max(...highest)
    if (alike.length > 1 && highest.every(one => mostTimes * one >= most))
      element.ends = [Math.min(...values.flat()), most]
  }
}

const isLike = ({ chart: { type, unit } }: ChartElement, { chart: other }: ChartElement) =>
  type !== 'hbar' && !!unit && other.type === type && other.unit === unit
