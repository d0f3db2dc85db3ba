/*
 * Follows late components from the first drawing through loading, failure and retry. Each test
 * makes its own late component, so no loaded code carries over.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onFirstUse } from './on-first-use'

function Words({ text }: { text?: string }) {
  return <b>{text?.trim() ?? JSON.parse('')}</b>
}

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(cleanup)

test('the code is fetched once, by the first use; later uses are drawn at once', async () => {
  const load = vi.fn(async () => ({ Words }))
  const Late = onFirstUse(load, 'Words')
  expect(load).not.toHaveBeenCalled()
  // Both are mounted before the code has come, so they share one pending load.
  render([<Late key="a" text="one" />, <Late key="b" text="two" />])
  await screen.findByText('two')
  // Read without waiting: a component mounted after the load starts out as loaded.
  expect(render(<Late text="three" />).container.textContent).toBe('three')
  expect(load).toHaveBeenCalledOnce()
})

test('code that does not come leaves a note, from which it is asked for again', async () => {
  // Only the first call rejects; the retry reaches the working loader.
  const load = vi.fn(async () => ({ Words })).mockRejectedValueOnce(new Error('gone'))
  const Late = onFirstUse(load, 'Words')
  render(<Late text="here" />)
  fireEvent.click(await screen.findByRole('button', { name: '重试' }))
  await screen.findByText('here')
})

test('what cannot be drawn leaves its neighbours alone, and is tried again when it changes', async () => {
  const Late = onFirstUse(async () => ({ Words }), 'Words')
  // Loaded ahead, so the first drawing below already meets the error instead of drawing nothing.
  await Late.preload()
  const page = (text?: string) => (
    <>
      <p>before</p>
      <Late text={text} />
    </>
  )
  const { container, rerender } = render(page())
  expect(container.textContent).toBe('before这部分显示不出来重试')
  // Drawing again with the same text must keep the note; only a changed one brings another try.
  rerender(page())
  expect(container.textContent).toBe('before这部分显示不出来重试')
  rerender(page('mended'))
  expect(container.textContent).toBe('beforemended')
})
