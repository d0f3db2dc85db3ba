/*
 * Checks how the text of a Range header becomes inclusive byte positions, 999 being the last of
 * 1000.
 */
import { expect, test } from 'vitest'
import { partAsked } from './send-file'

// Without a first number the last bytes are meant: `bytes=-500` starts at 1000 - 500 = 500.
test.each([
  ['bytes=0-', { start: 0, end: 999 }],
  ['bytes=10-19', { start: 10, end: 19 }],
  ['bytes=10-5000', { start: 10, end: 999 }],
  ['bytes=-500', { start: 500, end: 999 }],
  ['bytes=-5000', { start: 0, end: 999 }],
  [' bytes=999-999 ', { start: 999, end: 999 }],
  ['bytes=1000-', 'outside'],
  ['bytes=20-10', 'outside'],
  ['bytes=0-1,5-6', null],
  ['bytes=-', null],
  ['lines=1-2', null],
])('%s of 1000 bytes', (range, part) => {
  expect(partAsked(range, 1000)).toEqual(part)
})
