/*
 * Checks that only blanks may stand before a line's first Hebrew letter.
 */
import { expect, test } from 'vitest'
import { beginsAtRight } from './right-to-left'

test('of the lines of a file, sentences run from the right, and code does not', () => {
  expect(['  שלום (Dana)', '# שלום', 'x = "שלום"'].map(beginsAtRight)).toEqual([true, false, false])
})
