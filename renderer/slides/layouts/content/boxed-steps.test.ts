/*
 * Checks how steps are spread over rows by feeding made-up results of drawing to the two functions
 * that choose. No shapes are drawn: the bottom edge in a result tells which attempt was chosen.
 */
import { expect, test } from 'vitest'
import type { LayoutContext } from '../context'
import { inBestRows, withoutHole } from './boxed-steps'
import type { Tried } from './step-shapes'

const context = { frame: { body: { size: 20 } } } as LayoutContext
const room = { x: 40, y: 100, w: 880, h: 380 }

// Several rows need names at least 1.1 times as large: beside 14 that is 15.4, so 22 wins and 15
// does not. A row that ends at 280 fills 180 of 380, less than 0.7 of the room, and then equal
// names are enough.
test.each([
  ['clearly larger names', 5, 14, 22, 400, 'several'],
  ['hardly larger names', 5, 14, 15, 400, 'one'],
  ['names larger than large ones', 4, 19, 24, 400, 'one'],
  ['larger names, but only three', 3, 14, 24, 400, 'one'],
  ['words that fit, where one row has no room for them', 6, undefined, 14, 400, 'several'],
  ['boxes that would leave half the page bare', 4, 19, 19, 280, 'several'],
])('in one row or in several: %s', (_, count, inOne, inSeveral, end, expected) => {
  const tryIn = (perRow: number): Tried | undefined => {
    const [size, bottom] = perRow === count ? [inOne, end] : [inSeveral, 440]
    return size ? [[], bottom, size] : undefined
  }
  const drawn = inBestRows(count, room, room, tryIn, true, context)
  expect(drawn?.[1]).toBe(expected === 'one' ? end : 440)
})

// The rows have names of 18, so steps below each other need at least 16.2. Six steps fill two rows
// of three, and the alternative is not even tried.
test.each([
  ['five, about as large', 5, 17, 'below'],
  ['five, much smaller', 5, 12, 'rows'],
  ['six, which leave no hole', 6, 17, 'rows'],
])('of two rows, steps go below each other: %s', (_, count, size, expected) => {
  const steps = Array.from({ length: count }, () => ({ label: 'Step' }))
  const drawn = withoutHole(steps, 3, [[], 1, 18], () => [[], 2, size])
  expect(drawn?.[1]).toBe(expected === 'below' ? 2 : 1)
})
