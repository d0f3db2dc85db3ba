import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Message } from '../../shared/chat/conversation'
import { MessageSlot, OpeningContext } from './MessageSlot'

test('a screen reader finds the messages that are too far away to be drawn', () => {
  const message: Message = { id: 'a', role: 'user', text: 'Hi', createdAt: 0 }
  render(
    <OpeningContext value={() => false}>
      <MessageSlot message={message} last={false}>
        Hi
      </MessageSlot>
    </OpeningContext>,
  )
  expect(screen.getByRole('heading').textContent).toBe('你')
  expect(screen.queryByText('Hi')).toBe(null)
})
