/*
 * Checks reading in pieces on real files: small fills of the buffer must join up to the same text,
 * and lines must be found in a file larger than `largestRoom`.
 */
import { closeSync, openSync } from 'node:fs'
import { expect, test } from 'vitest'
import { encodeLikeFile } from '../../shell/disk/text-encoding'
import { linesOf } from '../files/lines-of'
import { Workspace } from '../workspace.fixture'
import { textPieces } from './text-pieces'

test.each(['utf8', 'utf8bom', 'gb18030', 'utf-16le'] as const)(
  'a long text in %s comes in pieces that begin with a line, and no letter is lost between them',
  encoding => {
    const lines = Array.from({ length: 4000 }, (_, i) => `第${i}行：你好，世界`)
    const space = new Workspace({ 'long.log': encodeLikeFile(lines.join('\n'), encoding) })
    const file = openSync(space.path('long.log'), 'r')
    // The odd size cuts a two-byte UTF-16 unit at the end of the first fill, so the decoder has to
    // carry half of it over to the next.
    const pieces = [...textPieces(file, Buffer.alloc(10_001))]
    closeSync(file)
    expect(pieces.length).toBeGreaterThan(5)
    expect(pieces.map(({ text }) => text).join('')).toBe(lines.join('\n'))
    for (const { text, before } of pieces) expect(text.startsWith(`${lines[before]}`)).toBe(true)
  },
)

test('some lines of a text that is too long to be held, also of one without any line ends', () => {
  const space = new Workspace({ 'long.json': `{\n${'x'.repeat(45_000_000)}\n}\n` })
  const some = (start: number, mostLetters = 5) => {
    const file = openSync(space.path('long.json'), 'r')
    const found = linesOf({ file, start, count: 2, mostLetters })
    closeSync(file)
    return found
  }
  // One letter more than `mostLetters` comes back: six for five.
  expect(some(1)).toEqual({ lines: ['{', 'xxxxxx'], total: 3 })
  // The last line end opens an empty line, which is given but not counted in `total`.
  expect(some(3)).toEqual({ lines: ['}', ''], total: 3 })
  expect(some(9)).toEqual({ lines: [], total: 3 })
})
