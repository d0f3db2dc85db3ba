/*
 * Checks that a card shows a bounded number of lines and that an unsaved draft outlives the card.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { MemoryFileCard } from './MemoryFileCard'

afterEach(cleanup)

test('a vast file that somebody put there opens with its first lines', () => {
  const body = Array.from({ length: 60_000 }, (_, n) => `- fact ${n}`).join('\n')
  const file = { path: '/profile.md', description: '', body, version: '1', lines: 60_000, updatedAt: 0 }
  render(<MemoryFileCard file={file} />)
  // 300 facts and one closing item that counts the other 59700. Nothing is clicked, so the card is
  // open by its path alone.
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toHaveLength(301)
  screen.getByText('fact 0')
  screen.getByText('…还有 59700 行')
})

test('what was typed is there when the settings open again, until it is cancelled', () => {
  const file = { path: '/profile.md', description: '', body: '- one', version: '1', lines: 1, updatedAt: 0 }
  const field = () => screen.getByRole('textbox') as HTMLTextAreaElement
  const opened = render(<MemoryFileCard file={file} />)
  fireEvent.click(screen.getByText('编辑'))
  fireEvent.change(field(), { target: { value: '- one\n- two' } })
  opened.unmount()
  // The file has changed in the meantime, but the kept draft wins over the new body.
  render(<MemoryFileCard file={{ ...file, body: '- learned' }} />)
  expect(field().value).toBe('- one\n- two')
  // Cancelling drops the draft, so the facts of the current file appear. It also leaves no draft
  // behind under this path for a later test.
  fireEvent.click(screen.getByText('取消'))
  screen.getByText('learned')
})
