/*
 * Checks which size usualWords finds for slides that hold one text each.
 */
import { expect, test } from 'vitest'
import type { LaidSlide, TextElement } from '../../../shared/slides/elements'
import { usualWords } from './words-sizes'

const slideOf = (size: number, name = 'Content'): LaidSlide => {
  const text: TextElement = { t: 'text', name, x: 0, y: 0, w: 9, h: 9, size, line: size, color: '#000000', paras: [] }
  return { els: [text], notes: '' }
}

// With 28 as the largest, the limit is 0.85 × 28 = 23.8: 25 and 27 count, 18 doesn't, and one size
// alone gives undefined.
test.each([
  ['hardly differ in size have one', [28, 25, 27], 25],
  ['of a much fuller slide count for that alone', [28, 18, 26], 26],
  ['stand on one slide only are as they are', [28, 18], undefined],
])('words that %s', (_, sizes, usual) => {
  expect(usualWords([slideOf(12, 'Caption'), ...sizes.map(size => slideOf(size))])).toBe(usual)
})
