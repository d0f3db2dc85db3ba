/*
 * Leads the prompt through several versions and phases on fake timers, checking when it appears
 * and when it keeps quiet. The steps of the test build on one another, since localStorage
 * remembers versions across them.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateState } from '../../shared/updates'
import { fakeBridge } from '../../tests/fake-bridge'
import { setStoreState } from '../state'
import { UpdatePrompt } from './UpdatePrompt'

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  fakeBridge({ updateInstall: () => ({ ok: true }) })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * The first `act` lets the effect start its timer, and the second moves 2000 ms on, past the
 * prompt's wait of 1500.
 */
function become(update: Partial<UpdateState>) {
  act(() => setStoreState(() => ({ update: { phase: 'ready', current: '1.0', ...update } })))
  act(() => void vi.advanceTimersByTime(2000))
}
const title = () => screen.queryByText(/^Tavrin /)?.textContent

test('each version is told of once, when it can be had', () => {
  render(<UpdatePrompt />)
  become({ phase: 'downloading', version: '1.1' })
  expect(title()).toBeUndefined()
  // The blank line takes no place, the indented bullet is cut too, and "More" is dropped as the
  // fourth line.
  become({ version: '1.1', notes: '· Faster\n\n- Smaller\n * Quieter\nMore' })
  expect(title()).toBe('Tavrin 1.1 已准备好')
  expect(screen.getAllByRole('listitem').map(line => line.textContent)).toEqual(['Faster', 'Smaller', 'Quieter'])
  fireEvent.click(screen.getByText('稍后'))
  // Outlasts the 260 ms for which a closed card lingers.
  act(() => void vi.advanceTimersByTime(300))
  expect(title()).toBeUndefined()

  // Remounting loses the component's state, so only localStorage can keep 1.1 quiet.
  cleanup()
  render(<UpdatePrompt />)
  become({ version: '1.1' })
  expect(title()).toBeUndefined()
  become({ phase: 'available', manual: true, version: '1.2' })
  expect(title()).toBe('Tavrin 1.2 可以更新了')

  become({ version: '1.3' })
  // Restarting leaves the card open but remembers 1.3, so it does not return after the check.
  fireEvent.click(screen.getByText('重启更新'))
  expect(title()).toBe('Tavrin 1.3 已准备好')
  become({ phase: 'checking' })
  become({ version: '1.3' })
  expect(title()).toBeUndefined()
})
