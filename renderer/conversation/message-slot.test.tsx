/*
 * Draws a single slot under a made-up thread context, to check what stands in for a message that
 * is not drawn and how high that may be.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Message } from '../../shared/chat/conversation'
import { MessageSlot, ThreadViewContext } from './MessageSlot'

test('a screen reader finds the messages that are too far away to be drawn', () => {
  const message: Message = { id: 'a', role: 'user', text: 'Hi', createdAt: 0 }
  render(
    <ThreadViewContext value={{ isOpening: () => false, count: () => 1 }}>
      <MessageSlot message={message} last={false}>
        Hi
      </MessageSlot>
    </ThreadViewContext>,
  )
  // The heading names who speaks, while the slot's children are left out.
  expect(screen.getByRole('heading').textContent).toBe('你')
  expect(screen.queryByText('Hi')).toBe(null)
})

test('the longest chat stays lower than what a browser can lay out', () => {
  const message: Message = { id: 'a', role: 'user', text: 'Hi\n'.repeat(500), createdAt: 0 }
  const { container } = render(
    <ThreadViewContext value={{ isOpening: () => false, count: () => 200_000 }}>
      <MessageSlot message={message} last={false}>
        Hi
      </MessageSlot>
    </ThreadViewContext>,
  )
  // Chromium caps a height at about 33.5 million pixels. With 200,000 messages each slot has to
  // stay below 165 pixels, even for a text of 500 lines.
  expect(Number.parseFloat((container.firstElementChild as HTMLElement).style.height) * 200_000).toBeLessThan(33e6)
})
