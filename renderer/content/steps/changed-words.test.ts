/*
 * Pins down how changedWords pairs old lines with new ones and which pieces it marks. The helper
 * turns short strings into rows and writes changed pieces in brackets; a row without pieces stays
 * undefined.
 */
import { expect, test } from 'vitest'
import type { DiffRow } from '../../../shared/workspace'
import { changedWords } from './changed-words'

test('in a changed line, only the words that came or went are marked', () => {
  const marked = (...lines: string[]) => {
    // The first character is the kind of the row, the rest its text.
    const rows = lines.map(line => ({ t: line[0], s: line.slice(1) }) as DiffRow)
    const words = changedWords(rows)
    return rows.map((_, i) =>
      words
        .get(i)
        ?.map(({ text, changed }) => (changed ? `[${text}]` : text))
        .join(''),
    )
  }
  expect(marked(' a', '-As you see, the biomass grew a lot.', '+The biomass grew.', ' z')).toEqual([
    undefined,
    '[As you see, the] biomass grew[ a lot].',
    '[The] biomass grew.',
    undefined,
  ])
  // Two lines gone and two added pair up in order: row 0 with row 2, row 1 with row 3.
  expect(marked('-付款期限为30天', '-x = 1', '+付款期限为60天', '+x = 2')).toEqual([
    '付款期限为[30]天',
    'x = [1]',
    '付款期限为[60]天',
    'x = [2]',
  ])
  expect(marked('-Fee: £1,250.00 a year', '+Fee: £1,350.00 a year')).toEqual([
    'Fee: £[1,250.00] a year',
    'Fee: £[1,350.00] a year',
  ])
  const clause = (days: string) => `§ 1 ${'and so on '.repeat(99)}within ${days} days`
  const [, now = ''] = marked(`-${clause('30')}`, `+${clause('14')}`)
  expect(now).toMatch(/^§ 1 and so .{0,200} … .{0,200} so on within \[14\] days$/)
  // The first pair shares no word, and the last line has no counterpart.
  expect(marked('-one thing', '+quite another', '-left alone')).toEqual([undefined, undefined, undefined])
  expect(marked('-one', '-two', '+one two')).toEqual([undefined, undefined, undefined]) // which stands for which?
})
