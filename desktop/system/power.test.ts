/*
 * Tests the detection of sleep with fake timers, which have to be in place before `ComputerPower`
 * reads the clock and starts its interval.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ComputerPower } from './power'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tells once that the computer has slept', () => {
  const resumed = vi.fn()
  new ComputerPower().on('resumed', resumed)
  vi.advanceTimersByTime(60_000)
  expect(resumed).not.toHaveBeenCalled()
  // Moves the clock without running timers, as sleep does. The next beat finds a gap of 3605
  // seconds, over the 30 allowed; later gaps are 5 again.
  vi.setSystemTime(Date.now() + 3_600_000)
  vi.advanceTimersByTime(60_000)
  expect(resumed).toHaveBeenCalledOnce()
})
