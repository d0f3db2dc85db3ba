/*
 * Checks isUnbroken on both sides of its limit of 5000 characters: 1250 times four characters is
 * exactly 5000 and counts, two runs of 4999 around a space do not.
 */
import { expect, test } from 'vitest'
import { isUnbroken } from './unbroken'

test.each([
  ['encoded bytes', `See: ${'aGk0'.repeat(1250)}`, true],
  ['a shorter stretch at each side of a space', `${'x'.repeat(4999)} ${'x'.repeat(4999)}`, false],
  ['a stretch behind many words', `${'word '.repeat(3000)}${'x'.repeat(5000)}`, true],
  ['Chinese, which needs no spaces', '一个很长的段落，没有空格。'.repeat(1000), false],
  ['nothing but marks', '，'.repeat(5000), true],
])('a line without a place to break: %s', (_, text, unbroken) => {
  expect(isUnbroken(text)).toBe(unbroken)
})
