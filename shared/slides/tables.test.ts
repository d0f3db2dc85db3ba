/*
 * Checks the looks of table columns and rows on small tables made in the tests, which share no
 * state. The first test lists columns with the alignment that they should get, turns them into
 * rows for `columnLooks` and compares the results in order, then repeats this from right to left.
 * The second asks `tableRowLook` for a head, a picked row and a last row in one theme.
 */
import { expect, test } from 'vitest'
import type { TableElement } from './elements'
import { columnLooks } from './table-columns'
import { tableRowLook } from './tables'
import { deckThemes } from './themes'

test('figures end below each other, signs stand in the middle, and all else begins below each other', () => {
  // The first column begins at the edge although it holds figures. Ranges such as "20–24" aren't
  // single numbers, and "auf Anfrage" is outvoted by two figures.
  const columns: [string[], 'l' | 'r' | 'c'][] = [
    [['12', '8', '120'], 'l'],
    [['1.200 €', '18,6 Mio. €', 'auf Anfrage'], 'r'],
    [['$14,200', '$2.1 million', '–'], 'r'],
    [['0.3 million', '–', '14.2 million'], 'r'],
    [['7.5年', '4,800万元', '**84** %'], 'r'],
    [['✓', '–', '✓'], 'c'],
    [['20–24', '0–5', '5–8'], 'l'],
    [['3 Monate lang prüfen', 'Nach 24 Stunden', 'Mai 2027'], 'l'],
    [['3–5 March', '28 May', '12. bis 14. April'], 'l'],
  ]
  const rows = [0, 1, 2].map(row => ({ cells: columns.map(([cells]) => cells[row] ?? '') }))
  const table = { cols: columns.map(() => 90), rows }
  expect(columnLooks(table).map(({ align }) => align)).toEqual(columns.map(([, align]) => align))
  // The last column is now the one that is read first, so it goes to the right.
  const leftwards = columnLooks({ ...table, rtl: true, inset: 0 })
  expect([leftwards[0], leftwards.at(-1)]).toMatchObject([{ left: 0 }, { align: 'r', right: 0 }])
})

test('the row that the slide is about is bold on a tint, and lines stand at both ends and under the head', () => {
  const rows = ['What', 'Pump', 'Filter'].map((name, i) => ({
    cells: [name, '6'],
    header: i === 0,
    hi: i === 1,
    h: 20,
  }))
  const table = { cols: [90, 90], rows } as unknown as TableElement
  const theme = deckThemes.clarity
  const [head, picked, last] = rows.map((_, i) => tableRowLook(table, i, theme))
  expect([head, picked, last]).toMatchObject([
    { bold: true, above: { color: theme.text }, below: { color: theme.accent } },
    { bold: true, fill: theme.surface, color: theme.accent },
    { bold: false, below: { color: theme.text } },
  ])
})
