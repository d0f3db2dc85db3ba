/*
 * Drives the pacing helpers on a fake clock, so a wait of 100 ms passes at once and timers left
 * behind can be counted. Real timers come back after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Postponed } from './postponed'
import { Slots } from './slots'
import { within } from './within'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('slots go to those who wait, in order; one who was stopped or failed holds none', async () => {
  // At a limit of 0 nobody is admitted, so the queue can fill up and lose its stopped entry before
  // `setLimit(1)` sets it going.
  const slots = new Slots(0)
  const stop = new AbortController()
  const order: string[] = []
  const work = (name: string) => async () => void order.push(name)
  const all = Promise.allSettled([
    slots.use(() => Promise.reject(new Error('broke'))),
    slots.use(work('stopped'), stop.signal),
    slots.use(work('last')),
    slots.take(undefined, true).then(work('front')),
  ])
  stop.abort('no more')
  slots.setLimit(1)
  await vi.runAllTimersAsync()
  // `front` came through `take`, so it keeps the only slot until `give` below; the failing work
  // and `last` still wait.
  expect({ order, waiting: slots.waiting }).toEqual({ order: ['front'], waiting: 2 })
  slots.give()
  expect(await all).toMatchObject([{ reason: { message: 'broke' } }, { reason: 'no more' }, {}, {}])
  expect({ order, taken: slots.taken }).toEqual({ order: ['front', 'last'], taken: 0 })
})

test('postponed work is not put off by further changes, and not done again after it was done at once', () => {
  const work = vi.fn()
  const saving = new Postponed(work, 100)
  // Changes at 0 and 50 ms share the timer of the first, which fires at 100.
  for (let changes = 0; changes < 2; changes++) {
    saving.soon()
    vi.advanceTimersByTime(50)
  }
  expect(work).toHaveBeenCalledTimes(1)
  saving.soon()
  saving.now()
  vi.runAllTimers()
  expect(work).toHaveBeenCalledTimes(2)
})

test('a wait ends with its work, its time or its signal, and leaves no timer', async () => {
  const never = new Promise(() => {})
  const late = () => 'late'
  expect(await within(100, Promise.resolve('done'), late)).toBe('done')
  expect(await within(100, never, late, AbortSignal.abort())).toBe('late')
  expect(vi.getTimerCount()).toBe(0)
  const waiting = within(100, never, late)
  vi.advanceTimersByTime(100)
  expect(await waiting).toBe('late')
})
