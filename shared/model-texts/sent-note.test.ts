/*
 * Holds momentText to the system's own English weekday names over 2000 consecutive local noons,
 * then checks its layout once and its speed against toLocaleDateString.
 */
import { expect, test } from 'vitest'
import { momentText } from './sent-note'

test('a moment is told with its weekday, so quickly that thousands of messages can have theirs', () => {
  // Day numbers past the end of January roll over into later months and years.
  const noons = Array.from({ length: 2000 }, (_, day) => new Date(2025, 0, day + 1, 12).getTime())
  const timed = (tell: (time: number) => string) => {
    const start = performance.now()
    return { told: noons.map(tell), took: performance.now() - start }
  }
  const system = timed(time => new Date(time).toLocaleDateString('en', { weekday: 'long' }))
  const ours = timed(momentText)
  expect(ours.told.map(text => text.split(' ')[1])).toEqual(system.told)
  expect(ours.told[0]).toMatch(/^2025-01-01 Wednesday 12:00, UTC/)
  expect(ours.took).toBeLessThan(system.took / 2)
})
