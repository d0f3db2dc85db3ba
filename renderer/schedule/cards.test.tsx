/*
 * Checks the line that schedule tools show in a conversation: that its wording follows the clock,
 * and that a reminder missing from the store's list is reported as gone. Cards are rendered
 * through the shared fixture, whose line() gives the parts of the text by position.
 */
import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ScheduleToolMeta } from '../../shared/schedule'
import { call, line, showCall } from '../conversation/card.fixture'
import { setStoreState } from '../state'

// The next test reads Date.now(), so a fake clock must not outlast its test.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

// The stored label of the first case says 明天, yet the later text must say 今天: repeating the label
// would fail.
test.each<[string, Partial<ScheduleToolMeta>, string, string]>([
  [
    'scheduled_task_create',
    { op: 'task', name: '看牙', label: '一次：明天 09:00' },
    '「看牙」 一次：明天 09:00',
    '「看牙」 一次：今天 09:00',
  ],
  ['cron_create', { op: 'cron', title: '看牙' }, '看牙 · 明天 09:00', '看牙 · 今天 09:00'],
])('what %s has planned for tomorrow is for today after midnight', async (tool, plan, before, after) => {
  vi.useFakeTimers({ now: new Date('2025-06-02 23:59') })
  const nextAt = new Date('2025-06-03 09:00').getTime()
  showCall(call(tool, {}, { meta: { kind: 'schedule', nextAt, recurring: false, ...plan } as ScheduleToolMeta }))
  expect(line()[1]).toBe(before)
  // Two minutes take the clock from 23:59 to 00:01, past midnight, while nextAt stays the same.
  await act(() => vi.advanceTimersByTimeAsync(120_000))
  expect(line()[1]).toBe(after)
})

test('the card of a reminder that is gone before its time says so', async () => {
  // Called several times in one test, so it removes the previous card before showing another.
  const says = async (meta: Partial<ScheduleToolMeta>, ...ids: string[]) => {
    cleanup()
    showCall(
      call('cron_create', {}, { meta: { kind: 'schedule', op: 'cron', id: 'tea', ...meta } as ScheduleToolMeta }),
    )
    await act(() => setStoreState(() => ({ crons: { chat: { crons: ids.map(id => ({ id }) as never), loop: null } } })))
    return line()[2]
  }
  const later = { recurring: false, nextAt: Date.now() + 60_000 }
  expect([await says(later, 'tea'), await says(later), await says({ recurring: true })]).toEqual([
    '',
    '已失效',
    '已失效',
  ])
  // A single reminder whose time has passed is expected to be off the list, so nothing is said.
  expect(await says({ recurring: false, nextAt: Date.now() - 1 })).toBe('')
})
