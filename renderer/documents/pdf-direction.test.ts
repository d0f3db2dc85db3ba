import { expect, test } from 'vitest'
import { inReadingOrder } from './pdf-direction'

/** A line as it is drawn, from the left. */
function read(...drawn: string[]): string {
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
