import { expect, test } from 'vitest'
import { narrowest } from './leave'

test.each([
  ['ask', 'full', 'auto', 'ask'],
  ['full', undefined, 'auto', undefined],
  ['auto', undefined, 'full', 'auto'],
  ['auto', undefined, 'ask', 'ask'], // the settings may change to "full" before it begins
  [undefined, undefined, 'ask', undefined],
] as const)('work that is bound to %s and %s, with %s in the settings, goes by %s', (one, other, mode, wanted) => {
  for (const terms of [
    [one, other],
    [other, one],
  ] as const) {
    expect(narrowest({ wsMode: terms[0] }, { wsMode: terms[1] }, { mode }).wsMode).toBe(wanted)
  }
})
