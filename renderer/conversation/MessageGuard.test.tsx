/*
 * Checks with one guarded message that its failure leaves the neighbour standing and that new
 * children end the notice.
 */
import { render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { MessageGuard } from './MessageGuard'

function Message({ text }: { text?: string }) {
  return <p>{text?.trim() ?? JSON.parse('')}</p>
}

test('a message that cannot be drawn leaves the others alone, and is tried again when it changes', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const thread = (text?: string) => (
    <>
      <p>before</p>
      <MessageGuard>
        <Message text={text} />
      </MessageGuard>
    </>
  )
  const { container, rerender } = render(thread())
  expect(container.textContent).toBe('before这条消息显示不出来')
  // Each call of `thread` makes new elements, so the guard tries again, fails again and must
  // return to its notice.
  rerender(thread())
  expect(container.textContent).toBe('before这条消息显示不出来')
  rerender(thread('mended'))
  expect(container.textContent).toBe('beforemended')
})
