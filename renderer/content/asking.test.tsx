/*
 * Tests two ways of waiting for an answer: a hook that loads a value, and a button that puts a
 * question before its action. Both get a fake request whose promises stay open until the test
 * settles them, so the order of answers and failures is chosen here and not left to timing. The
 * button's question and its error toast are read from the shared state.
 */
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { getStoreState } from '../state'
import { ActionButton } from './ActionButton'
import { useLoaded } from './use-loaded'

/** Requests that the test answers in the order it likes. */
function requests() {
  const open: { resolve(answer: string): void; reject(error: Error): void }[] = []
  const ask = vi.fn(() => new Promise<string>((resolve, reject) => open.push({ resolve, reject })))
  return { open, ask }
}

test('of several loads only the newest counts, and one that fails leaves what was there', async () => {
  const { open, ask } = requests()
  const { result, rerender } = renderHook(folder => useLoaded(ask, folder), { initialProps: 'a' })
  rerender('b')
  // The newer request is answered first. If the late answer for 'a' still counted, it would
  // replace 'of b'.
  await act(async () => open[1]?.resolve('of b'))
  await act(async () => open[0]?.resolve('of a'))
  expect(result.current).toMatchObject({ value: 'of b', error: '' })

  act(() => result.current.reload())
  await act(async () => open[2]?.reject(new Error('no disk')))
  expect(result.current).toMatchObject({ value: 'of b', error: 'no disk' })
})

test('a button asks first, works once at a time, and can be pressed again after it has told of a failure', async () => {
  const { open, ask } = requests()
  render(
    <ActionButton question={{ title: 'Sure?' }} action={ask}>
      Clear
    </ActionButton>,
  )
  const button = screen.getByRole('button')
  const isBusy = () => button.getAttribute('aria-disabled') === 'true'
  // Declined first, then accepted: two clicks, but one call of `ask`, whose open promise keeps the
  // button busy.
  for (const sure of [false, true]) {
    fireEvent.click(button)
    await act(async () => getStoreState().confirm?.resolve(sure))
  }
  expect([ask.mock.calls.length, isBusy()]).toEqual([1, true])

  await act(async () => open[0]?.reject(new Error('in use')))
  expect(getStoreState().toasts).toMatchObject([{ text: 'in use', kind: 'error' }])
  expect(isBusy()).toBe(false)
})
