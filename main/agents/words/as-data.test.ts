/*
 * Checks that asData replaces the opening bracket of block tags, even behind gaps or in full
 * width, and spares ordinary tags.
 */
import { expect, test } from 'vitest'
import { asData } from './as-data'

test('a tag is found behind any amount of white space, and endless white space takes no time', () => {
  const gap = ' '.repeat(400_000)
  expect(asData(`<${gap}b <${gap}/${gap}agent-result>`).replaceAll(gap, '_')).toBe('<_b ‹_/_agent-result>')
  expect(asData('<\u200b/agent-result> ＜/agent-result>')).toBe('‹\u200b/agent-result> ‹/agent-result>')
})
