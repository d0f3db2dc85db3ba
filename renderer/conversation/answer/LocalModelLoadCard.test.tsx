/*
 * Renders the ready stage with since and until 12.4 seconds apart but a minute ago: the card must
 * say 12, not 60.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { LocalModelLoadCard } from './LocalModelLoadCard'

test('once the model is there, the card keeps saying how long that took', () => {
  const since = Date.now() - 60_000
  render(<LocalModelLoadCard progress={{ label: '', stage: 'ready', since, until: since + 12_400 }} />)
  expect(screen.getByRole('status').textContent).toContain('用了 12 秒')
})
