import { expect, test } from 'vitest'
import type { TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { deckThemes } from '../../../../shared/slides/themes'
import { shareWidth } from './column-widths'
import type { TextMeasurer } from './measurer'

/** All letters are half as wide as they are high. */
const m = {
  theme: deckThemes.clarity,
  width: (paras: TextPara[], { size }: { size: number }) =>
    Math.max(...paras.map(({ runs }) => 0.5 * size * runsText(runs).length)),
} as unknown as TextMeasurer

/**
 * The first row is the header, which matters because header words are measured apart from the
 * others.
 */
const widthsOf = (w: number, [header = [], ...rows]: string[][]) =>
  shareWidth([{ cells: header, header: true }, ...rows.map(cells => ({ cells }))], 16, w, m).cols

test('columns of figures are equally wide, and room goes where it saves lines', () => {
  const rows = [
    ['', 'Trial', 'Whole year', 'Whole year and Sundays'],
    ['Visits', '12', '52', '104'],
    ['Price', '£120', '£480', '£900'],
  ]
  const [, trial, ...others] = widthsOf(880, rows)
  expect(others).toEqual([trial, trial])
  // At 400 the longest heading can't set the width of all three, so the columns fall back to their
  // own needs.
  expect(new Set(widthsOf(400, rows)).size).toBeGreaterThan(2)

  const tight = [
    ['Walk', 'Lent for it', 'Cost for each class'],
    ['Touch the clay', 'Two large copies of small vases', 'free'],
    ['Paint a horizon', 'A box with all that curators need', '£40'],
  ]
  const [, , cost = 0] = widthsOf(460, tight)
  // "for each", and what is free beside it.
  expect(cost).toBeGreaterThan(8 * 8 + 22)
})

test('a sentence stays on one line where the other columns leave it the room', () => {
  // Its 53 letters take 424, more than the 360 at which a column's natural width ends, so only the
  // last argument of the call can keep it whole.
  const sentence = 'Clears the yard and builds a new road for the lorries'
  const rows = [
    ['Team', 'Task', 'Until'],
    ['Works', sentence, 'June'],
  ].map((cells, i) => ({ cells, header: i === 0 }))
  const [wide, narrow] = [700, 500].map(w => shareWidth(rows, 16, w, m, true).cols[1])
  expect(wide).toBeGreaterThan(8 * sentence.length + 20)
  expect(narrow).toBeLessThan(8 * sentence.length)
})

test('a column of Chinese has room for what other programs leave free beside figures', () => {
  // Both cells have five characters, equally wide to this measurer, so the difference comes from
  // the air added between figures and Chinese.
  const [counted = 0, written = 0] = ['15天内付', '十五天内付'].map(
    cell =>
      widthsOf(200, [
        ['词', '期'],
        ['一二三四五六', cell],
      ])[1],
  )
  expect(counted).toBeGreaterThan(written)
})
