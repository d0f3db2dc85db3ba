/*
 * Checks that jsonPieces yields the same data as JSON.stringify, in pieces of bounded length.
 */
import { expect, test } from 'vitest'
import { jsonPieces } from './json-pieces'

test('the pieces, each encoded by itself, read as the same data', () => {
  // Three characters in front make each cut, at multiples of 32768, split a duck in two.
  const long = `"\n\\${'🦆'.repeat(100_000)}`
  const data = { long, 'a"b': [undefined, null, Number.NaN, [], {}, new Date(0)], gone: undefined, in: [{ long }] }
  const pieces = jsonPieces(data)
  const read = JSON.parse(Buffer.concat(pieces.map(piece => Buffer.from(piece))).toString())
  expect(read).toEqual(JSON.parse(JSON.stringify(data)))
  expect(Math.max(...pieces.map(piece => piece.length))).toBeLessThan(70_000)
})
