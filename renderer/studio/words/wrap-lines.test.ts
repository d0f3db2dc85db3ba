/*
 * Checks where lines break, with a measure that counts a character as one, so a line has room for
 * six.
 */
import { expect, test } from 'vitest'
import { wrapTextLines } from './wrap-lines'

test.each([
  ['to be, or not to be', ['to be,', 'or not', 'to be']],
  ['a lighthouse\n\nby  the sea ', ['a', 'lighthouse', 'by', 'the', 'sea']],
  ['海边的一天过，很慢。”好', ['海边的一天', '过，很慢。”', '好']],
  ['ภาษาไทยไม่มี', ['ภาษา', 'ไทย', 'ไม่มี']],
  ['用Tavrin。剪', ['用', 'Tavrin。', '剪']],
])('%j is broken into %j', (text, lines) => {
  // "lighthouse" is ten wide and still stays whole on its own line.
  expect(wrapTextLines({ measureText: ({ length }) => ({ width: length }) }, text, 6)).toEqual(lines)
})
