/*
 * Renders ErrorCard with a kind outside its tables and expects the whole text and the retry
 * button.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { newVariant } from '../../../shared/chat/conversation'
import { ErrorCard } from './ErrorCard'

test('a failure that only a later version knows can be read, and tried again', () => {
  const failed = {
    ...newVariant('model', 'Service'),
    error: 'Too sleepy, see <https://a.test>',
    errorKind: 'tired' as never,
  }
  render(<ErrorCard v={failed} msgId="a" />)
  expect(screen.getByRole('alert').textContent).toContain('Too sleepy, see <https://a.test>')
  expect(screen.getByRole('button', { name: '重试' })).toBeTruthy()
})
