/*
 * Checks that words listed in drawing order, with only positions and sizes to go by, come back as
 * a person would read them. One helper lays words side by side for lines with Hebrew or Arabic;
 * the last test places each word by hand.
 */
import { expect, test } from 'vitest'
import { inReadingOrder } from './pdf-direction'

/** A line as it is drawn, from the left. */
function read(...drawn: string[]): string {
  // Words touch, so a blank word, once dropped, leaves a gap of 5, which is above 10 / 7 and
  // becomes a space again.
  let x = 0
  const words = drawn.map(str => {
    const width = str.length * 5
    x += width
    return { str, transform: [10, 0, 0, 10, x - width, 0], width, height: 10, hasEOL: false }
  })
  return inReadingOrder(words)
    .map(({ str }) => str)
    .join('')
}

test.each([
  ['a title with brackets', ['(', 'טיוטה', ')', ' ', 'מחיר', ' ', 'הצעת'], 'הצעת מחיר (טיוטה)'],
  ['brackets by their meaning', [')', 'טיוטה', '(', ' ', 'הצעת'], 'הצעת (טיוטה)'],
  ['foreign names', ['.', 'דוח', ' ', 'Anna', ' ', 'Hill', ' ', 'של'], 'של Anna Hill דוח.'],
  ['Arabic letters as they are drawn', ['ﻢ', 'ﻜ', 'ﻟ', ' ', 'ا', 'ﺮ', 'ﻜ', 'ﺷ'], 'شكرا لكم'],
  ['an English line', ['We say ', 'עולם', ' ', 'שלום', ' now ', '(1)'], 'We say שלום עולם now (1)'],
  ['English with letters one by one', ['We say ', ...'םולש', ' ', 'to you'], 'We say שלום to you'],
  ['cells of a table', ['50', ' ', 'מחיר'], 'מחיר 50'],
])('a line of a PDF is read in its order: %s', (_name, drawn, text) => {
  expect(read(...drawn)).toBe(text)
})

test('quotation marks of another typeface stand in the gaps that a Chinese line has for them', () => {
  const word = (str: string, x: number, width: number) => ({
    ...{ str, width, transform: [10, 0, 0, 10, x, 0], height: 10, hasEOL: false },
  })
  // The long word has 27 half-widths of 5. Its gaps at 40 and 85 hold the marks and are cut there;
  // the one at 110 is empty, so its space stays.
  const drawn = [word('“', 40, 5), word(' ', 45, 40), word('”', 85, 5), word('价格为 建议零售 价格 供参考', 10, 135)]
  const text = inReadingOrder(drawn).map(({ str }) => str)
  expect(text.join('')).toBe('价格为“建议零售”价格 供参考')
})
