/*
 * Runs isNeverCounted on slides whose XML is written from their number, counted from 1.
 */
import { expect, test } from 'vitest'
import { isNeverCounted } from './never-counted'

// On the fifth slide the 5 of 9.5 is no page number, as a digit and a point precede it.
test.each([
  ['places that nobody used', 9, () => '<a:t>2025</a:t><a:t>We have 9.5</a:t>', true],
  ['numbers in their places', 9, () => '<p:ph type="sldNum"/>', false],
  ['numbers typed by hand', 9, (i: number) => `<a:t>${i} | Our year</a:t>`, false],
  ['a few examples', 3, () => '', false],
])('a talk is known to have been given without page numbers: %s', (_, count, write, expected) => {
  const slides = Array.from({ length: count }, (_, i) => ({ part: `${i}`, layout: '', rels: {}, xml: write(i + 1) }))
  expect(isNeverCounted(slides)).toBe(expected)
})
