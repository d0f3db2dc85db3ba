/*
 * Reads archives that fflate has made, some of them altered byte by byte into forms that other
 * programs write. The changes must keep every offset right, as readZipEntries finds its way from
 * the end of the archive to the directory and from there to each file.
 */
import { zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { readZipEntries } from './zip-entries'

/**
 * Little-endian fields in a row: the low bytes come first, so cutting eight bytes down to two
 * keeps a small value whole.
 */
const numbers = (...fields: [bytes: 2 | 4 | 8, value: number][]) =>
  Buffer.concat(
    fields.map(([bytes, value]) => {
      const field = Buffer.alloc(8)
      field.writeBigUInt64LE(BigInt(value))
      return field.subarray(0, bytes)
    }),
  )
const none = 0xffffffff

test('an archive is read that has its sizes where large ones stand, as Java writes tables', async () => {
  const text = Buffer.from('12 eggs')
  const small = Buffer.from(zipSync({ 'a.txt': text }, { level: 0 }))
  // Without a comment the end record has 22 bytes, and the directory's place stands at its byte
  // 16.
  const directory = small.readUInt32LE(small.length - 6)
  const file = small.subarray(0, directory)
  const entry = Buffer.from(small.subarray(directory, directory + 46 + 5))
  for (const field of [20, 24, 42]) entry.writeUInt32LE(none, field)
  // Size comes before packed size, the order in which numbersAt fills them. Stored text has the
  // same length for both, here 7.
  const sizes = numbers([2, 1], [2, 24], [8, text.length], [8, text.length], [8, 0])
  entry.writeUInt16LE(sizes.length, 30)
  const end = file.length + entry.length + sizes.length
  const tail = numbers(
    ...([
      [4, 0x06064b50],
      [8, 44],
      [4, 45],
      [8, 0],
      [8, 1],
      [8, 1],
      [8, entry.length + sizes.length],
    ] as [4 | 8, number][]),
    ...([
      [8, file.length],
      [4, 0x07064b50],
      [4, 0],
      [8, end],
      [4, 1],
    ] as [4 | 8, number][]),
    ...([
      [4, 0x06054b50],
      [4, 0],
      [2, 1],
      [2, 1],
      [4, none],
      [4, none],
      [2, 0],
    ] as [2 | 4, number][]),
  )
  const [found] = readZipEntries(Buffer.concat([file, entry, sizes, tail]))
  expect([found?.name, Buffer.from((await found?.unpack(100)) ?? []).toString()]).toEqual(['a.txt', '12 eggs'])
})

test('names are read that Windows has written in Chinese', () => {
  const zip = Buffer.from(zipSync({ 'abcd/a.md': new Uint8Array() })).toString('latin1')
  // Four bytes replace four, so lengths and offsets stay true.
  const written = Buffer.from(zip.replaceAll('abcd', '\xba\xcf\xcd\xac'), 'latin1')
  expect(readZipEntries(written).map(({ name }) => name)).toEqual(['合同/a.md'])
})

test.each([0, 6])(
  'a file that is larger than the room left is not unpacked, however little that is (level %d)',
  async level => {
    const [found] = readZipEntries(Buffer.from(zipSync({ 'a.txt': Buffer.from('12 eggs') }, { level: level as 0 | 6 })))
    // The text has 7 bytes. With 6 allowed, inflating may yield 7, and the length check then
    // refuses them; below zero nothing is inflated.
    expect(await Promise.all([7, 6, 0, -1, -5000].map(async most => !!(await found?.unpack(most))))).toEqual([
      true,
      false,
      false,
      false,
      false,
    ])
  },
)
