/*
 * Gives a bar chart of two series different theme colours on a grey ground and checks which series
 * the warning names.
 */
import { expect, test } from 'vitest'
import type { ChartElement } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { tellOfAlikeSeries } from './series-apart'

test('series that nobody can tell apart, or see at all, are told by their names', () => {
  const series = ['Owls', 'Bats'].map(name => ({ name, values: [1, 2] }))
  const chart: ChartElement = {
    ...{ t: 'chart', x: 50, y: 100, w: 500, h: 300 },
    chart: { type: 'bar', labels: ['May', 'June'], series },
  }
  const toldWith = (colors: string[], text = '#606060') => {
    const told: string[] = []
    const theme = { ...pickDeckTheme({}), bg: '#707070', text, series: colors }
    tellOfAlikeSeries({ els: [chart] }, theme, words => told.push(words))
    return told
  }
  expect(toldWith(['#FFFFFF', '#202020'])).toEqual([])
  // One colour is given for two series, and it is the second that must be named.
  expect(toldWith(['#FFFFFF'])).toEqual([expect.stringContaining('"Bats"')])
  // This differs from the ground #707070 by 16 in blue alone, so the first series is the faint
  // one.
  expect(toldWith(['#707080'])).toEqual([expect.stringContaining('"Owls"')])
})
