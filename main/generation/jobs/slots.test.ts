/*
 * Checks how places at a service are handed out, how a refused job is tried again, and when
 * polling gives up. No test really waits: pauses are recorded or the clock is faked. What
 * `runWithProviderSlot` has taught `JobSlots` is read off by counting how many new takes start at
 * once.
 */
import { expect, test, vi } from 'vitest'
import type { ProviderEntry } from '../../../shared/models/providers'
import { HttpError } from '../../models'
import { MediaApiError } from '../service/errors'
import { PollMisses } from '../service/polling'
import type { Workshop } from '../services'
import { JobSlots } from './job-slots'
import { runWithProviderSlot } from './provider-slot'

const { signal } = new AbortController()
/**
 * An immediate runs after the pending promise callbacks, so every take that can start has started
 * by then.
 */
const settled = () => new Promise(resolve => setImmediate(resolve))

test('places go to those who wait in the order of their arrival, one for each that is given back', async () => {
  const slots = new JobSlots()
  const leaving = new AbortController()
  const started: number[] = []
  const takes = [signal, signal, leaving.signal, signal, signal].map(async (stop, i) => {
    const release = await slots.take({ id: 'p', maxJobs: 2 }, stop, () => {})
    started.push(i)
    return release
  })
  leaving.abort()
  await expect(takes[2]).rejects.toThrow()
  const release = await takes[0]
  // The second call must not count. One place goes to 3, as 2 has left the line, and 4 keeps
  // waiting.
  release?.()
  release?.()
  await settled()
  expect(started).toEqual([0, 1, 3])
})

test('a limit that was learned never rises, and yields to the user’s', async () => {
  const slots = new JobSlots()
  const waits = vi.fn()
  const held = [slots.claim('p'), slots.claim('p'), slots.claim('p')]
  expect(slots.lowerLimit('p')).toBe(2)
  // Five now run, which would suggest a limit of 4, but the learned 2 stays. Releasing three
  // leaves two running: a take without its own limit waits, while one with `maxJobs: 3` gets in.
  held.push(slots.claim('p'), slots.claim('p'))
  slots.lowerLimit('p')
  for (const release of held.slice(2)) release()
  void slots.take({ id: 'p' }, signal, waits)
  await slots.take({ id: 'p', maxJobs: 3 }, signal, waits)
  await slots.take({ id: 'other' }, signal, waits)
  expect(waits).toHaveBeenCalledOnce()
})

/**
 * Doubling from 2 seconds is cut off at 20. Seven tries have six pauses between them.
 */
const usual = [2, 4, 8, 16, 20, 20]

test.each<[string, Error, number[], learned: number]>([
  ['is busy', new HttpError(429, ''), usual, 1],
  ['has no money for it', new HttpError(429, 'insufficient quota'), [], 3],
  ['says in a good answer that it is busy', new MediaApiError(400, '', '当前任务数已达上限'), usual, 1],
  ['takes few at once', new HttpError(500, 'exceeds max concurrency'), usual, 1],
  ['is broken', new HttpError(500, 'internal error'), [], 3],
  ['takes few a minute', new HttpError(429, 'RPM limit exceeded', 30_000), [30, 30, 30, 30, 30, 30], 3],
  ['has closed for today', new HttpError(429, 'Too many requests', 3600_000), [], 3],
])('a service that %s is asked again after these seconds', async (_, error, seconds, learned) => {
  const waits: number[] = []
  const slots = new JobSlots()
  const workshop = { slots, pause: async (ms: number) => void waits.push(ms / 1000) } as unknown as Workshop
  const run = () => Promise.reject(error)
  const asking = runWithProviderSlot({ workshop, signal }, { id: 'p' } as ProviderEntry, () => {}, run)
  await expect(asking).rejects.toThrow(error)
  expect(waits).toEqual(seconds)
  let started = 0
  // Three starts mean that no limit was learned; one means that the refusal lowered it.
  for (let i = 0; i < 3; i++) void slots.take({ id: 'p' }, signal, () => {}).then(() => started++)
  await settled()
  expect(started).toBe(learned)
})

test('a job is given up after ten denials in a row and half an hour, never for other failures', ({
  onTestFinished,
}) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const misses = new PollMisses()
  const fail = (times: number, minutes: number, status = 404) => {
    for (let i = 0; i < times; i++) {
      vi.advanceTimersByTime(minutes * 60_000)
      misses.failed(new HttpError(status, ''))
    }
  }
  // 29 denials are enough in number but too close together; nine over 90 minutes are too few. The
  // other statuses neither count nor break the row, so the last call is the tenth denial.
  fail(29, 1)
  misses.answered()
  fail(9, 10)
  for (const status of [408, 429, 502]) fail(20, 10, status)
  expect(() => fail(1, 0)).toThrow('404')
})
