import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { MemoryFileCard } from './MemoryFileCard'

test('a vast file that somebody put there opens with its first lines', () => {
  const body = Array.from({ length: 60_000 }, (_, n) => `- fact ${n}`).join('\n')
  const file = { path: '/profile.md', description: '', body, version: '1', lines: 60_000, updatedAt: 0 }
  render(<MemoryFileCard file={file} />)
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toHaveLength(301)
  screen.getByText('fact 0')
  screen.getByText('…还有 59700 行')
})
