/*
 * Puts a chart together as one SVG element. The room shrinks on the way: the title takes its part
 * from the top, the legend from one side of what is left, and the ring or the axes with their bars
 * and lines get the rest.
 */
import type { Box } from '../../../../shared/slides/elements'
import { css, placedAt, tag } from '../../markup'
import { namesAxis, plotIn, valueAxis } from './axes'
import { barsIn } from './bars'
import { legendBeside, titleOver } from './legend'
import { linesIn } from './lines'
import type { StandingChart } from './read-chart'
import { ring } from './ring'

/** A chart of the company's own, with its series, colours and words. */
export function standingChart(chart: StandingChart, box: Box): string {
  const title = titleOver(chart, { x: 4, y: 4, w: box.w - 8, h: box.h - 8 })
  const { room, marks } = legendBeside(chart, title.room)
  const isRound = chart.series.every(({ kind }) => kind === 'pie')
  const style = css({ ...placedAt(box), overflow: 'visible' })
  const frame = { xmlns: 'http://www.w3.org/2000/svg', width: box.w, height: box.h, style }
  return tag('svg', frame, ...title.marks, ...marks, ...(isRound ? ring(chart, room) : onAxes(chart, room)))
}

/**
 * Later marks cover earlier ones, so the grid comes first, and lines lie over bars. Without names,
 * as is usual for points by two values, the line along them is left out too.
 */
function onAxes(chart: StandingChart, room: Box): string[] {
  const plot = plotIn(chart, room)
  const names = chart.names.length > 0 ? namesAxis(chart, plot) : []
  return [...valueAxis(chart, plot), ...names, ...barsIn(chart, plot), ...linesIn(chart, plot)]
}
