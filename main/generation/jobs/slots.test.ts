import { expect, test, vi } from 'vitest'
import type { ProviderEntry } from '../../../shared/providers'
import { HttpError } from '../../models'
import { MediaApiError } from '../service/errors'
import { PollMisses } from '../service/polling'
import type { Makers } from '../services'
import { JobSlots } from './job-slots'
import { isBusyRefusal, runWithProviderSlot } from './provider-slot'

const { signal } = new AbortController()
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
  held.push(slots.claim('p'), slots.claim('p'))
  slots.lowerLimit('p')
  for (const release of held.slice(2)) release()
  void slots.take({ id: 'p' }, signal, waits)
  await slots.take({ id: 'p', maxJobs: 3 }, signal, waits)
  await slots.take({ id: 'other' }, signal, waits)
  expect(waits).toHaveBeenCalledOnce()
})

test.each([
  [new HttpError(429, ''), true],
  [new HttpError(429, 'insufficient quota'), false],
  [new MediaApiError(400, '', '当前任务数已达上限'), true],
  [new HttpError(500, 'exceeds max concurrency'), true],
  [new HttpError(500, 'internal error'), false],
])('%s %# is worth waiting for: %s', (error, expected) => expect(isBusyRefusal(error)).toBe(expected))

test('a service that stays busy is tried seven times', async () => {
  const waits: number[] = []
  const makers = { slots: new JobSlots(), pause: async (ms: number) => void waits.push(ms / 1000) } as unknown as Makers
  const run = () => Promise.reject(new HttpError(429, ''))
  await expect(runWithProviderSlot({ makers, signal }, { id: 'p' } as ProviderEntry, () => {}, run)).rejects.toThrow(
    '429',
  )
  expect(waits).toEqual([2, 4, 8, 16, 20, 20])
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
  fail(29, 1)
  misses.answered()
  fail(9, 10)
  for (const status of [408, 429, 502]) fail(20, 10, status)
  expect(() => fail(1, 0)).toThrow('404')
})
