/*
 * Checks the tooltip layer with DOM events on a small tree that is drawn afresh before each test.
 * The clock is faked, so the 420 ms delay passes only when a test advances it. The layer hears
 * events through listeners on the document, so the tests fire them on ordinary elements and read
 * the result from the one tooltip.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TooltipLayer } from './TooltipLayer'

beforeEach(() => {
  vi.useFakeTimers()
  render(
    <>
      <button type="button" data-tip="Copy">
        <svg data-testid="icon" />
      </button>
      <input data-testid="field" />
      <TooltipLayer />
    </>,
  )
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const tip = () => screen.queryByRole('tooltip')?.textContent
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))

test('a tip shows once the pointer has rested on its target, until something happens', () => {
  fireEvent.mouseOver(screen.getByTestId('icon'))
  wait(419)
  expect(tip()).toBeUndefined()
  wait(1)
  expect(tip()).toBe('Copy')
  fireEvent.scroll(screen.getByTestId('field'))
  expect(tip()).toBeUndefined()
})

test('a tip follows its target, which may do something else by now', async () => {
  fireEvent.mouseOver(screen.getByTestId('icon'))
  wait(420)
  // A MutationObserver reports in a microtask, so the act is awaited before the new text is read.
  await act(async () => screen.getByRole('button').setAttribute('data-tip', 'Copied'))
  expect(tip()).toBe('Copied')
})

test('a target reached by the Tab key shows its tip, too', () => {
  fireEvent.keyUp(screen.getByRole('button'), { key: 'Tab' })
  wait(420)
  expect(tip()).toBe('Copy')
})

test('a target that is gone by then shows nothing', () => {
  const row = document.body.appendChild(document.createElement('p'))
  row.dataset.tip = 'Row'
  fireEvent.mouseOver(row)
  // Removing the row fires no event and leaves the timer running; the check when it fires keeps
  // the tip away.
  row.remove()
  wait(500)
  expect(tip()).toBeUndefined()
})
