/*
 * Checks how shares are written and how the ring opens and closes. The second test fills the store
 * with one provider, one model and one answer that carries its context usage, then drives the ring
 * by pointer and click on fake time, reading the open state from aria-expanded.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { newAnswerMessage } from '../../../shared/chat/conversation'
import type { ContextUsage } from '../../../shared/chat/turn-events'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { setStoreState } from '../../state'
import { ContextUsageRing } from './ContextUsageRing'
import { formatPercent } from './format-percent'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

// The values sit around the limits where the format changes: 0.992 keeps a decimal, while 0.996 is
// past 0.995 and reads '>99%'.
test.each([
  [0, '0%'],
  [0.00004, '<0.1%'],
  [0.0123, '1.2%'],
  [0.5, '50%'],
  [0.992, '99.2%'],
  [0.996, '>99%'],
  [1.34, '134%'],
])('a share of %d reads %s', (share, text) => {
  expect(formatPercent(share)).toBe(text)
})

test('the ring opens for a visit of the pointer, and stays after a press', () => {
  // Must come before the pointer events, so that the ring's delays run on the fake clock.
  vi.useFakeTimers()
  fakeBridge()
  const model = { id: 'some-model', enabled: true, vision: false, context: 100_000 }
  const provider = {
    id: 'p',
    name: '',
    preset: 'custom',
    baseURL: 'http://p/v1',
    apiKey: '',
    enabled: true,
    models: [model],
  }
  // The window of 0 plays no part in the shares: they divide by the model's 100,000, so 150,000
  // used gives 150%.
  const context: ContextUsage = {
    used: 150_000,
    window: 0,
    parts: { system: 30_000, tools: 0, messages: 120_000, media: 0 },
    estimated: true,
  }
  const answer = newAnswerMessage('some-model', '')
  answer.variants[0].context = context
  setStoreState(() => ({
    settings: { ...settingsDefaults, providers: [provider] },
    currentId: 'a',
    cache: { a: { messages: [answer], folders: [] } as never },
  }))
  render(<ContextUsageRing />)
  const ring = screen.getByLabelText('上下文已用 150%')
  const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  const isOpen = () => ring.getAttribute('aria-expanded') === 'true'

  // Opening takes 220 ms: after 200 it is still closed, after 230 it is open.
  fireEvent.pointerEnter(ring)
  pass(200)
  expect(isOpen()).toBe(false)
  pass(30)
  expect(isOpen()).toBe(true)
  // Each row's text runs together: '30k30%' is 30k tokens and 30%, '00%' is 0 tokens and 0%.
  expect([...document.querySelectorAll('.ctx li')].map(row => row.textContent)).toEqual([
    '系统提示30k30%',
    '工具00%',
    '对话120k120%',
    '图片与媒体00%',
    '剩余00%',
  ])
  fireEvent.pointerLeave(ring)
  pass(400)
  expect(isOpen()).toBe(false)

  // The click pins it, so the 400 ms after leaving, well past the closing delay of 160, change
  // nothing.
  fireEvent.click(ring)
  fireEvent.pointerLeave(ring)
  pass(400)
  expect(isOpen()).toBe(true)
  fireEvent.click(ring)
  expect(isOpen()).toBe(false)
})
