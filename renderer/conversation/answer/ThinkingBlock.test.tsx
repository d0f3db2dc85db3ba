import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { ThinkingBlock } from './ThinkingBlock'

afterEach(cleanup)

test.each([
  [64_000, '已思考 1 分 4 秒'],
  [undefined, '思考'], // cut off by the program's end, and looked at days later
])('a thought that ended at %s is headed %s', (endedAt, head) => {
  const part = { type: 'reasoning' as const, text: 'hm', startedAt: 0, endedAt }
  render(<ThinkingBlock part={part} live={false} idPrefix="a" max={false} />)
  expect(screen.getByRole('button').textContent).toBe(head)
})
