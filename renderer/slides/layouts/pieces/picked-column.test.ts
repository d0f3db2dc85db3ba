/*
 * Checks which column a slide's title singles out, by its option letter or by a word, counted from
 * 0 with a blank head included.
 */
import { expect, test } from 'vitest'
import type { SlideElement, TableElement } from '../../../../shared/slides/elements'
import { columnThatCounts } from './picked-column'

// An "A" that opens the title is no option. "Pupils" is in the last title too, but those columns
// aren't compared with each other, so none counts.
test.each([
  ['Option B lasts longest', ['Prices of May', 'A Patch', 'B: Rock', 'C'], 2],
  ['A wall for sixty years', ['', 'A Patch', 'B Rock'], undefined],
  ['We ask for variant A', ['', 'Variant A', 'Variant B'], 1],
  ['Renting costs half as much', ['', 'Buying', 'Renting'], 2],
  ['Buying or renting?', ['', 'Buying', 'Renting'], undefined],
  ['More pupils walk', ['School', 'Pupils', 'Change'], undefined],
])('under "%s", the column that counts in %j is %s', (title, header, column) => {
  const table = {
    cols: header.map(() => 90),
    rows: [{ cells: header, header: true, h: 20 }],
  } as unknown as TableElement
  const words = { t: 'text', name: 'Title', paras: [{ runs: [{ text: title }] }] } as SlideElement
  expect(columnThatCounts(table, [words])).toBe(column)
})
