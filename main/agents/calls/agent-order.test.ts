/*
 * Checks through readOrder how a description becomes a label.
 */
import { expect, test } from 'vitest'
import { readOrder } from './agent-order'

test('a long description is shown cut, with a sign of it and no half emoji', () => {
  const label = (description: string) => readOrder({ description, prompt: 'Go' }, 0).label
  expect(label('Compare  the\ntrains')).toBe('Compare the trains')
  // The emoji takes two UTF-16 units, so with the ellipsis the text would pass 80; it is dropped
  // whole.
  expect(label(`${'x'.repeat(78)}🦆 and more`)).toBe(`${'x'.repeat(78)}…`)
})
