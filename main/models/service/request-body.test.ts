/*
 * Checks how `jsonBody` sends texts and files. `stored` writes bytes to a temporary file, and
 * `piecesOf` puts that file into a request and returns the pieces of its body. The tests join
 * these pieces, or stop between them.
 */
import { mkdtempSync, readdirSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { base64Later, jsonBody } from './request-body'

function stored(bytes: Buffer): string {
  const folder = mkdtempSync(join(tmpdir(), 'body-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const path = join(folder, 'a.mp4')
  writeFileSync(path, bytes)
  return path
}

async function piecesOf(path: string): Promise<AsyncIterable<Uint8Array>> {
  const { body } = await jsonBody({ data: base64Later(path) })
  if (typeof body !== 'function') throw new Error('The file is not read piece by piece')
  return body()
}

// The short lengths cover every remainder of three. 800,000 bytes are two full pieces of 393,216
// and one of 13,568, whose last two bytes are left for another read.
test.each([0, 1, 2, 3, 4, 800_000])('a file of %i bytes is sent as it is', async length => {
  const bytes = Buffer.alloc(length, 'frames')
  const sent = await buffer(await piecesOf(stored(bytes)))
  expect(sent.toString() === JSON.stringify({ data: bytes.toString('base64') })).toBe(true)
})

test('half a character is not sent, nor a zero byte', async () => {
  // The cut after two UTF-16 units leaves the first half of the emoji.
  expect(await jsonBody([{ text: '猫🐈'.slice(0, 2) }])).toEqual({ body: '[{"text":"猫\ufffd"}]' })
  expect(await jsonBody('nginx\0-g\0\0')).toEqual({ body: '"nginx␀-g␀"' })
})

test.skipIf(process.platform !== 'linux')('a request that is given up halfway leaves no file open', async () => {
  const path = stored(Buffer.alloc(800_000))
  const pieces = (await piecesOf(path))[Symbol.asyncIterator]()
  // The first step gives the text before the file, the second the file's first piece, so the
  // reading stops in the middle of the file.
  for (let i = 0; i < 2; i++) await pieces.next()
  const isOpen = (id: string) => {
    try {
      return readlinkSync(`/proc/self/fd/${id}`) === path
    } catch {
      return false // it was the list's own
    }
  }
  expect(readdirSync('/proc/self/fd').filter(isOpen)).toEqual([])
})
