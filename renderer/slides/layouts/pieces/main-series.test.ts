/*
 * Checks which series of a chart is made strong, by its title and the names of the series.
 */
import { expect, test } from 'vitest'
import type { SlideElement } from '../../../../shared/slides/elements'
import { seriesInFront, withMainSeries } from './main-series'

// A series that is there for comparison isn't picked even if the title names it: "We stayed within
// budget" makes Costs strong. Where the title names none of several, the first measured one is
// taken, as Coffee is under "Drinks". A highlight that is already set stays, and a single series
// gets none.
test.each([
  ['Faults fall by half', ['Year before the alarm', 'First year with it'], undefined, 'First year with it'],
  ['Prices cut our margin', ['Budget', 'Margin'], undefined, 'Margin'],
  ['We stayed within budget', ['Budget', 'Costs'], undefined, 'Costs'],
  ['Tea now leads', ['Coffee', 'Tea', 'Milk'], undefined, 'Tea'],
  ['Drinks', ['Coffee', 'Tea', 'Milk'], undefined, 'Coffee'],
  ['Marks in maths', ['Without a tutor', 'With one'], undefined, 'With one'],
  ['Деньги', ['До ремонта', 'Доходы'], undefined, 'Доходы'],
  ['Tea now leads', ['Coffee', 'Tea'], 'Coffee', 'Coffee'],
  ['Drinks', ['Cups'], undefined, undefined],
])('under "%s", of %j with %s picked out, %s is strong', (title, names, highlight, main) => {
  const series = names.map(name => ({ name, values: [1, 2] }))
  const words = { t: 'text', name: 'Title', paras: [{ runs: [{ text: title }] }] } as SlideElement
  expect(withMainSeries({ type: 'bar', labels: ['a', 'b'], series, highlight }, [words]).highlight).toBe(main)
})

test("in a company's template, one series is in front only where the slide or the others say so", () => {
  // No slide is passed, so the names alone decide.
  const frontOf = (...names: string[]) =>
    seriesInFront({ type: 'line', labels: ['a'], series: names.map(name => ({ name, values: [1] })) }, [])
  // Orders is the only one beside a plan. Tea and Milk are equals, so neither is in front, and
  // there is no fallback to the first here.
  expect([frontOf('Plan', 'Orders'), frontOf('Tea', 'Milk'), frontOf('Cups')]).toEqual(['Orders', undefined, undefined])
})
