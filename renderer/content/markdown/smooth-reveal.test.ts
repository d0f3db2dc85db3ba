/*
 * Checks the pace of `revealStep` for one frame of 16.7 ms.
 */
import { expect, test } from 'vitest'
import { revealStep } from './smooth-reveal'

test('the text shown catches up, faster once it is whole, and never shows half a character', () => {
  const text = 'a'.repeat(1000)
  const step = (shown: number, streaming: boolean) => revealStep(text, shown, 16.7, streaming) - shown
  expect(step(0, true)).toBeGreaterThan(step(900, true))
  expect(step(0, false)).toBeGreaterThan(2 * step(0, true))
  expect(step(999, true)).toBe(1)
  // The least step, 1.5 rounded up, ends inside the duck, so 2 becomes 3.
  expect(revealStep('a🦆b', 0, 16.7, true)).toBe(3)
})
