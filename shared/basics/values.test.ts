/*
 * Pins the edge cases of cutting texts, reading numbers and taking a key out of pasted text, with
 * literal inputs throughout.
 */
import { expect, test } from 'vitest'
import { ellipsize, finiteNumber, firstCharacters, keyIn, lastCharacters } from './values'

// The emoji takes two UTF-16 units, so a limit of 2 falls inside it and leaves just "a".
test('no cut goes through an emoji', () => {
  expect([1, 2, 3].map(length => firstCharacters('a😀b', length))).toEqual(['a', 'a', 'a😀'])
  expect([1, 2, 3].map(length => lastCharacters('a😀b', length))).toEqual(['b', 'b', '😀b'])
  expect([3, 4, 5].map(length => ellipsize('a😀bc', length))).toEqual(['a…', 'a😀…', 'a😀bc'])
})

test('a number may come as a text, but what only converts to 0 is none', () => {
  expect([1.5, ' 2 ', '0'].map(finiteNumber)).toEqual([1.5, 2, 0])
  for (const none of ['', ' ', null, false, [], 'Infinity', '3 s']) expect(finiteNumber(none)).toBeUndefined()
})

// Wrappings may be stacked: `export `, the name up to `=` and the quote go in one repeated match.
test.each([
  ['Bearer sk-1'],
  ['export MAKER_API_KEY="sk-1"'],
  ['"Authorization: Bearer sk-1",'],
  ['API Key：sk-1'],
  ['密钥：sk-1'],
  ['\u200bsk-\u200b1\ufeff'],
  ['sk-1\n'],
])('the key in "%s" is found', text => expect(keyIn(text)).toBe('sk-1'))

// A label needs `:` or `=` behind it, `bearer` a blank.
test('a key that looks like more stays whole', () => {
  for (const key of ['key-1:secret==', 'token', 'bearer', 'a1.b2/c+d=', 'my_key_2']) expect(keyIn(key)).toBe(key)
})
