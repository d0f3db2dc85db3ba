import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getStoreState, setStoreState } from './renderer-store'
import { showToast } from './toasts'

beforeEach(() => {
  vi.useFakeTimers()
  setStoreState(() => ({ toasts: [] }))
})
afterEach(() => vi.useRealTimers())

const shown = () => getStoreState().toasts.map(({ text, again = 0, leaving = false }) => ({ text, again, leaving }))

test('the same message again keeps its toast for another full life, unless it is leaving or can be acted on', () => {
  showToast('Saved')
  showToast('Saved', 'error')
  showToast('Saved', 'info', { action: { label: 'Undo', run: () => {} } })
  expect(getStoreState().toasts).toHaveLength(3)

  vi.advanceTimersByTime(2000)
  showToast('Saved')
  vi.advanceTimersByTime(2300)
  expect(shown()).toEqual([{ text: 'Saved', again: 1, leaving: false }])

  vi.advanceTimersByTime(100)
  showToast('Saved')
  expect(shown()).toEqual([
    { text: 'Saved', again: 1, leaving: true },
    { text: 'Saved', again: 0, leaving: false },
  ])
  vi.advanceTimersByTime(2600)
  expect(shown()).toEqual([])
})

test('what came while the user was away is told once, and leaves the screen usable', () => {
  const action = { label: 'Open', run: () => {} }
  for (const news of [1, 2, 3, 4, 5, 6, 7, 7, 7])
    showToast(`News ${news}`, 'info', { of: 'chat', action, life: 60_000 })
  vi.advanceTimersByTime(1000)
  expect(shown().map(({ text }) => text)).toEqual([5, 6, 7].map(news => `News ${news}`))
})
