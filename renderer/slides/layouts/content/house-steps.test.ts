/*
 * Checks two choices about steps without drawing any: whether one row gives way to several, and
 * whether two rows give way to a list. Stubs stand in for the layouts and return shapes, bottom
 * and size of names, and their bottom of 1 or 2 only marks which arrangement was picked.
 */
import { expect, test } from 'vitest'
import type { LayoutContext } from '../context'
import { inBestRows, withoutHole } from './house-steps'

const context = { wordsThere: 20 } as LayoutContext
const room = { x: 40, y: 100, w: 880, h: 380 }

test.each([
  ['clearly larger', 5, 14, 22, 'several'],
  ['hardly larger', 5, 14, 15, 'one'],
  ['larger than large ones', 4, 19, 24, 'one'],
  ['larger, but only three', 3, 14, 24, 'one'],
  ['words that fit, where one row has no room for them', 6, undefined, 14, 'several'],
])('steps stand in several rows for %s names', (_, count, inOne, inSeveral, expected) => {
  const drawn = inBestRows(
    count,
    room,
    room,
    perRow => {
      const size = perRow === count ? inOne : inSeveral
      return size ? [[], perRow === count ? 1 : 2, size] : undefined
    },
    context,
  )
  expect(drawn?.[1]).toBe(expected === 'one' ? 1 : 2)
})

test.each([
  ['five, about as large', 5, 17, 'below'],
  ['five, much smaller', 5, 12, 'rows'],
  ['six, which leave no hole', 6, 17, 'rows'],
])('of two rows, steps go below each other: %s', (_, count, size, expected) => {
  const steps = Array.from({ length: count }, () => ({ label: 'Step' }))
  // Rows with names of 18 give way from 0.9 × 18 = 16.2: 17 is enough, 12 isn't. Six fill both
  // rows of three.
  const drawn = withoutHole(steps, 3, [[], 1, 18], () => [[], 2, size])
  expect(drawn?.[1]).toBe(expected === 'below' ? 2 : 1)
})
