/*
 * Draws each series that isn't made of bars: first its line or area, then its points and labels,
 * so that these lie on top. Heights come from the plot's scale, the same as for the bars.
 */
import { tag } from '../../markup'
import type { StandingPlot } from './axes'
import { pen, textAt } from './marks'
import type { StandingChart, StandingSeries } from './read-chart'

/** Lines, areas, and points that lie by two values. */
export function linesIn({ series }: StandingChart, plot: StandingPlot): string[] {
  return series.filter(({ kind }) => kind !== 'bar').flatMap(one => lineOf(one, plot))
}

function lineOf({ kind, values, across, line, fills, hasMarks, labels }: StandingSeries, plot: StandingPlot): string[] {
  const [least, most] = [Math.min(...across), Math.max(...across)]
  // Keeps the outer points 5% away from the sides: 10, 20 and 30 lie at 0.05, 0.5 and 0.95 of the
  // width. Used for scatter charts alone; the others stand at their names.
  const share = (i: number) => 0.05 + (0.9 * ((across[i] ?? 0) - least)) / (most - least || 1)
  const placeOf = (i: number) => (kind === 'scatter' ? plot.x + share(i) * plot.w : plot.middleOf(i))
  // Gaps are dropped, so the line runs straight between their neighbours. `i` stays the original
  // place, by which fills and labels are found.
  const points = values.flatMap((value, i) => (value === undefined ? [] : { x: placeOf(i), y: plot.along(value), i }))
  const [first, last] = [points[0], points.at(-1)]
  if (!first || !last) return []
  const path = `M ${points.map(({ x, y }) => `${x} ${y}`).join(' L ')}`
  const floor = plot.y + plot.h
  const drawn =
    kind === 'area'
      ? tag('path', { d: `${path} L ${last.x} ${floor} L ${first.x} ${floor} Z`, fill: fills[0] ?? 'none' })
      : line && tag('path', { d: path, fill: 'none', ...pen(line) })
  const pointFill = (i: number) => (kind === 'scatter' ? fills[i] : line?.color) ?? 'none'
  const marks = points.flatMap(({ x, y, i }) => {
    const label = labels[i]
    const mark = hasMarks ? tag('circle', { cx: x, cy: y, r: 3.5, fill: pointFill(i) }) : ''
    return [mark, label ? textAt(label.text, x, y - label.words.size, label.words) : '']
  })
  return [drawn ?? '', ...marks]
}
