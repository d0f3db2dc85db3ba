/*
 * Checks that charts of one deck agree on a colour per series name, whatever the order of the
 * names or the chart type. The helper lets inOneColorByName write colours into the chart elements,
 * then resolves them as a chart would and returns them by name, so charts with different orders
 * can be compared.
 */
import { expect, test } from 'vitest'
import type { ChartElement, LaidSlide } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { colorsOfSeries, themeForLines } from '../../charts/chart-colors'
import { inOneColorByName } from './named-series'

test('a series has one colour in all charts of a deck, but for those that pick out another one', () => {
  const theme = { ...pickDeckTheme({}), chart: {}, series: ['#FFE48A', '#1F5A86', '#A03020'] }
  const chart = (type: 'bar' | 'line', names: string[], highlight?: string) => {
    const series = names.map(name => ({ name, values: [1, 2] }))
    return { t: 'chart', chart: { type, labels: ['May', 'June'], series, highlight } } as ChartElement
  }
  const colorsIn = (...charts: ChartElement[]) => {
    inOneColorByName(
      charts.map(one => ({ els: [one] }) as unknown as LaidSlide),
      theme,
    )
    // Line charts are resolved with themeForLines, as inOneColorByName does; with the plain theme,
    // expected and given colours could differ.
    return charts.map(({ chart, colors }) => {
      const look = chart.type === 'line' ? themeForLines(theme) : theme
      const found = colorsOfSeries({ ...chart, colors }, look)
      return Object.fromEntries(chart.series.map(({ name }, i) => [name, found[i]]))
    })
  }
  const [bars, lines, fewer] = colorsIn(
    chart('bar', ['Owls', 'Mice']),
    chart('line', ['Mice', 'Owls', 'Bats']),
    chart('bar', ['Bats', 'Owls']),
  )
  // Yellow lines would hardly be seen.
  expect(Object.values(lines ?? {})).not.toContain('#FFE48A')
  expect([bars, fewer].every(one => one?.Owls === lines?.Owls)).toBe(true)
  expect([bars?.Mice, fewer?.Bats]).toEqual([lines?.Mice, lines?.Bats])

  const [plain, picked, other] = colorsIn(
    chart('bar', ['Owls', 'Mice']),
    chart('bar', ['Mice', 'Owls'], 'Owls'),
    chart('bar', ['Owls', 'Mice'], 'Mice'),
  )
  // The first highlight met, Owls, becomes the main one, and its chart sets the colours that the
  // plain chart takes over. The chart that highlights Mice is skipped and keeps its own.
  expect(plain).toEqual(picked)
  expect(other?.Mice).toBe(picked?.Owls)
})
