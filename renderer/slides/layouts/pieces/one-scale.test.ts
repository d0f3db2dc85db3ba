/*
 * Checks that setOnOneScale gives comparable charts common ends, and leaves alone those whose
 * values are too far apart. It changes the elements in place, so the same objects are read
 * afterwards.
 */
import { expect, test } from 'vitest'
import type { ChartElement, SlideElement } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { plotOf } from '../../charts/plot'
import { setOnOneScale } from './one-scale'

const size = { w: 400, h: 200 }

const chart = (unit: string, ...values: number[]) =>
  ({
    t: 'chart',
    chart: { type: 'line', labels: ['May', 'June', 'July'], series: [{ name: 'Owls', values }], unit },
  }) as unknown as ChartElement

const topOf = (element: ChartElement) =>
  plotOf({ ...element.chart, lang: 'en', ends: element.ends }, pickDeckTheme({}), size).ticks.at(-1)

test('charts of one unit beside each other have one scale, unless one would be flat on it', () => {
  const [large, small, tons, tiny] = [
    chart('%', 14, 10, 8.5),
    chart('%', 7, 6.8, 5.7),
    chart('t', 900, 700, 500),
    chart('t', 3, 2, 1),
  ]
  setOnOneScale([large, small, tons, tiny] as SlideElement[])
  expect(topOf(small)).toBe(topOf(large))
  // For %, 4 × 7 is at least 14, so both charts span 5.7 to 14. For t, 4 × 3 is less than 900, so
  // neither gets ends.
  expect([small.ends, tons.ends, tiny.ends]).toEqual([[5.7, 14], undefined, undefined])
})
