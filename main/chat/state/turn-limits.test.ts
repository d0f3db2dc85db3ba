/*
 * Puts limitsOf through one table row per case. Since toMatchObject compares only the fields a row
 * lists, a row leaves the other limits open.
 */
import { expect, test } from 'vitest'
import type { PowerLimits } from '../../../shared/settings/power'
import { limitsOf } from './turn-limits'

const online = { isWork: false, budget: 300_000, isLocal: false }
const local = { ...online, isLocal: true }
/**
 * Its budget of 0 has to win over the 300,000 of the surroundings, because a request with a power
 * mode brings its own.
 */
const save: PowerLimits = { mode: 'save', window: 100_000, foldAt: 30_000, steps: 20, workSteps: 100, budget: 0 }
const full: PowerLimits = { ...save, mode: 'full', window: 1_000_000 }

// Page sizes are a fifth of the window, then clamped: research alone counts with 128,000 and gets
// 25,600, full power would get 200,000 but stops at 40,000, and 8192 gives 1638, raised to 2000.
test.each([
  ['nothing said', {}, online, { steps: 8, foldAt: 40_000, budget: 300_000, localWindow: 0 }],
  ['folders open', {}, { ...online, isWork: true }, { steps: 40 }],
  ['deep research', { research: true }, online, { steps: 40, reading: { full: true, pageChars: 25_600 } }],
  ['a power mode', { power: save }, online, { steps: 20, foldAt: 30_000, budget: 0, reading: { full: false } }],
  ['a power mode and folders', { power: save }, { ...online, isWork: true }, { steps: 100 }],
  ['full power', { power: full }, online, { reading: { full: true, pageChars: 40_000, resultChars: 80_000 } }],
  ['a guessed window on this computer', { power: full }, local, { localWindow: 0 }],
  ['a known one', { power: { ...full, window: 50_000, sure: true as const } }, local, { localWindow: 50_000 }],
  [
    'a small one',
    { power: full },
    { ...local, ollamaContext: 8192 },
    { localWindow: 8192, reading: { full: false, pageChars: 2000, resultChars: 30_000 } },
  ],
])('limits with %s', (_, request, surroundings, expected) => {
  expect(limitsOf(request, surroundings)).toMatchObject(expected)
})
