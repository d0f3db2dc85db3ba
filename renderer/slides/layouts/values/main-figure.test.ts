/*
 * Checks which figure of a chart's remark is set large and what text is left around it, then the
 * figure taken from the highlighted bar when the remark has none. Both tests share one bar chart,
 * which the second varies by spreading it.
 */
import { expect, test } from 'vitest'
import type { ChartSpec } from '../../../../shared/slides/deck'
import { figureOfBar, mainFigure } from './main-figure'

/**
 * The highlight picks the third value, 1390; only digits are compared, so "1,390" in a remark
 * matches it.
 */
const chart: ChartSpec = {
  type: 'bar',
  labels: ['2023', '2024', '2025'],
  series: [{ name: 'Loans', values: [64, 98, 1390] }],
  highlight: '2025',
}

// "73 litres a day less" is over 14 characters, so mid-sentence it yields nothing, while at the
// start the bare "73" is enough.
test.each([
  ['From 64 to 1,390 in 2025', undefined, ''],
  ['From 64 to 1,390. Nobody had hoped for that.', '1,390', 'Nobody had hoped for that.', 'From 64 to'],
  ['Owls hear better: **15 times**!', '15 times', '', 'Owls hear better:'],
  ['Loans rose by 14%.', '14%', '', 'Loans rose by'],
  ['**+62%** more than in 2022, or 35 a day', '+62%', 'more than in 2022, or 35 a day'],
  ['Za rok z **2,1** na **3,7 mil. Kč**', '3,7 mil. Kč', '', 'Za rok z 2,1 na'],
  ['Frames cost **4.7 million** more. All else saves **8.4 million**.', undefined, ''],
  ['All of them lend more than 10 % longer', undefined, ''],
  ['12 or 14 each', undefined, ''],
  ['In July, homes used **73 litres a day less** than before', undefined, ''],
  ['That saves each home **73 litres** of water', undefined, ''],
  ['**73 litres a day less** than before', '73', 'litres a day less than before'],
  ['**3 statt 14 Tage** auf ein neues Rad', '3 statt 14 Tage', 'auf ein neues Rad'],
  ['Since the 4th quarter of 2024', undefined, ''],
  ['4주차에 390명이 왔어요', '390명', '4주차에 390명이 왔어요'],
])('of "%s", what stands large is %s', (remark, text, rest, lead?: string) => {
  // An undefined `text` expects undefined; `toEqual` ignores an undefined `lead`.
  expect(mainFigure(remark, chart)).toEqual(text && { text, rest, lead })
})

test('a remark without a figure has that of the bar that counts over it, as it is written there', () => {
  expect(figureOfBar({ ...chart, unit: '%' }, { main: 'de-DE' })).toBe('1.390 %')
  expect(figureOfBar({ ...chart, unit: '%' }, { main: 'de-DE', group: '’' })).toBe('1’390 %')
  // Without a highlight no label matches, so there is no value.
  expect(figureOfBar({ ...chart, highlight: undefined }, { main: 'de-DE' })).toBeUndefined()
  expect(figureOfBar({ ...chart, series: [...chart.series, ...chart.series] }, { main: 'de-DE' })).toBeUndefined()
})
