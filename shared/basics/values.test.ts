import { expect, test } from 'vitest'
import { ellipsize, finiteNumber, firstCharacters, lastCharacters } from './values'

test('no cut goes through an emoji', () => {
  expect([1, 2, 3].map(length => firstCharacters('a😀b', length))).toEqual(['a', 'a', 'a😀'])
  expect([1, 2, 3].map(length => lastCharacters('a😀b', length))).toEqual(['b', 'b', '😀b'])
  expect([3, 4, 5].map(length => ellipsize('a😀bc', length))).toEqual(['a…', 'a😀…', 'a😀bc'])
})

test('a number may come as a text, but what only converts to 0 is none', () => {
  expect([1.5, ' 2 ', '0'].map(finiteNumber)).toEqual([1.5, 2, 0])
  for (const none of ['', ' ', null, false, [], 'Infinity', '3 s']) expect(finiteNumber(none)).toBeUndefined()
})
