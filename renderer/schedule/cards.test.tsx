import { act, cleanup } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { ScheduleToolMeta } from '../../shared/schedule'
import { call, line, showCall } from '../conversation/card.fixture'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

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
  await act(() => vi.advanceTimersByTimeAsync(120_000))
  expect(line()[1]).toBe(after)
})
