/*
 * Checks retryPause at fixed clock values: per service, and up to the cap.
 */
import { expect, test } from 'vitest'
import { retryPause } from './retry-pause'

test('those who are refused together come back one after another, and no one else waits for them', () => {
  const pauses = (service: string, now: number) => retryPause(service, 2000, 1000, now)
  expect([0, 0, 10, 20].map(now => pauses('busy', now))).toEqual([2000, 3000, 3990, 4980])
  expect(pauses('busy', 60_000)).toBe(2000)
  expect(pauses('other', 20)).toBe(2000)
  // The 59th call reaches 60,000 (2000 + 58 × 1000); the cap holds the later ones there.
  expect(Math.max(...Array.from({ length: 200 }, () => pauses('crowded', 0)))).toBe(60_000)
})
