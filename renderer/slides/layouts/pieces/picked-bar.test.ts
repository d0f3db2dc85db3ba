/*
 * Tries tiny bar charts to see which series a slide is about, which words name the values over
 * them and whether the unit is still shown. The slide elements are cast, since they have just the
 * few fields set here.
 */
import { expect, test } from 'vitest'
import type { ChartSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { sayingWhat, withUnitOnce } from './measured'
import { seriesThatCounts } from './picked-bar'

// Words under three letters don't count, so "Weekday, 5 to 8 pm" is found by "weekday" alone.
// "Checked" wins although "Not checked" shares that word, since the title has it whole. With no
// name in the title, 2025 and 2026 differ only in a growing number, so the last is taken.
test.each<[string, string[], string | undefined]>([
  ['Waiting grew on weekday evenings', ['Weekday, 5 to 8 pm', 'Saturday'], 'Weekday, 5 to 8 pm'],
  ['Zadar grew most', ['2025', '2026'], '2026'],
  ['Zadar grew most', ['Now', 'From April'], undefined],
  ['Guests and beds', ['Guests', 'Beds'], undefined],
  ['Checked boats sink less often', ['Not checked', 'Checked'], 'Checked'],
])('"%s" is about the one of its series %j that it names, or about the last year: %s', (text, names, counts) => {
  const chart: ChartSpec = { type: 'bar', labels: ['May'], series: names.map(name => ({ name, values: [1] })) }
  const title = { t: 'text', name: 'Title', paras: [{ runs: [{ text }] }] } as SlideElement
  expect(seriesThatCounts(chart, [title])).toBe(counts)
})

test.each([
  ['Guests in July', 'Guests of all towns in July', undefined],
  ['Guests in July', 'Without children', 'Guests in July'],
])('over a chart stands "%s", unless the line below says it: %s', (name, caption, axis) => {
  const chart: ChartSpec = { type: 'bar', labels: ['Sisak'], series: [{ name, values: [1] }] }
  const below = { t: 'text', name: 'Caption', paras: [{ runs: [{ text: caption }] }] } as SlideElement
  expect(sayingWhat(chart, [below]).axis).toBe(axis)
  expect(sayingWhat({ ...chart, axis: name }, [below]).axis).toBe(axis)
  // A heading over it says so too, and what stands beside it doesn't.
  const heading = { t: 'text', y: 80, h: 30, paras: [{ runs: [{ text: `${name}, by town` }] }] } as SlideElement
  // The heading ends at 80 + 30 = 110: a chart that starts at 120 has it above, one that starts at
  // 90 has it beside.
  expect([120, 90].map(top => sayingWhat(chart, [heading], top).axis)).toEqual([undefined, name])
  // Alone, "(thousand)" would say nothing.
  expect(sayingWhat({ ...chart, unit: 'thousand' }, [below]).axis).toBe(name)
})

// A unit goes if the axis has it as a word, even after "£". The "m" that begins "Metres" is none,
// and "%" stays anyway.
test.each([
  ['Honey (kg)', 'kg', undefined],
  ['Claims, £m, by year', 'm', undefined],
  ['Wait in min', 'min', undefined],
  ['Metres run', 'm', 'm'],
  ['Share, %', '%', '%'],
])('under "%s", numbers in %s have the unit %s', (axis, unit, shown) => {
  const chart: ChartSpec = { type: 'bar', labels: ['A'], series: [{ name: 'a', values: [1] }], axis, unit }
  expect(withUnitOnce(chart, []).unit).toBe(shown)
})
