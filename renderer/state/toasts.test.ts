/*
 * Checks how showToast merges repeats and limits news about chats, on fake timers so that seconds
 * pass at once. The tests read the store back through shown, which fills in the defaults of again
 * and leaving.
 */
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

  // The repeat at 2000 ms starts a new life of 2600 ms, the last 280 of them for the way out: at
  // 4300 ms the toast still stands, at 4400 it is leaving.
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

test('what came while the user was away is told once, and leaves the screen usable, but takes no other notice away', () => {
  const action = { label: 'Open', run: () => {} }
  showToast('Not understood', 'error', { action, life: 60_000 })
  for (const news of [1, 2, 3, 4, 5, 6, 7, 7, 7])
    showToast(`News ${news}`, 'info', { of: 'chat', action, life: 60_000 })
  // Longer than the way out, so News 1 to 4 are gone by now.
  vi.advanceTimersByTime(1000)
  for (const other of ['Saved', 'Copied', 'Moved']) showToast(other)
  const texts = ['Not understood', 'News 5', 'News 6', 'News 7', 'Saved', 'Copied', 'Moved']
  expect(shown()).toMatchObject(texts.map(text => ({ text, leaving: false })))
})
