/*
 * Checks the sniffed extension and the measured facts against tiny files built by hand. The
 * helpers join text, numbers and zeros into just those header fields that the probe reads, at the
 * offsets where it looks for them; the rest stays zero.
 */
import { expect, test } from 'vitest'
import { type MediaFacts, probeMedia, sniffMediaExtension } from './probe-media'

type Piece = string | number[] | Buffer

/** Characters stand for one byte each. */
const bytes = (...pieces: Piece[]) =>
  Buffer.concat(pieces.map(piece => (typeof piece === 'string' ? Buffer.from(piece, 'latin1') : Buffer.from(piece))))
const u32 = (value: number) => {
  const number = Buffer.alloc(4)
  number.writeUInt32BE(value)
  return number
}
const double = (value: number) => {
  const number = Buffer.alloc(8)
  number.writeDoubleBE(value)
  return number
}
const zeros = (length: number) => Buffer.alloc(length)
/**
 * The box is 4 + 4 + 76 + 8 = 92 bytes long, with the size in its last eight. Width and height are
 * 16.16 fixed-point, so 1280 is written as 1280 * 65,536.
 */
const track = (w: number, h: number) => bytes(u32(92), 'tkhd', zeros(76), u32(w * 65_536), u32(h * 65_536))
const movie = (brand: string, ...tracks: Buffer[]) =>
  bytes(u32(20), 'ftyp', brand, zeros(8), zeros(4), 'mvhd', zeros(12), u32(1000), u32(5500), zeros(80), ...tracks)
/**
 * Version 1 of the header has a 64-bit duration: the words 1 and 0 make 2 ** 32 ticks, at 1000 a
 * second.
 */
const longMovie = bytes(u32(20), 'ftypisom', zeros(12), 'mvhd', [1], zeros(19), u32(1000), u32(1), u32(0), track(8, 4))

// Some sums behind the rows: the bmp height 0xffffffec is -20 and counts as 20; webp stores 639
// and 479, one less than the size; the mp3 byte 0x90 selects 128 kbit/s, so 1,000,000 bytes last
// 62.5 seconds. The 13-byte png is recognised, but ends before its size.
test.each<[string, Buffer, MediaFacts | null]>([
  ['png', bytes('\x89PNG', zeros(12), u32(640), u32(480)), { kind: 'image', w: 640, h: 480 }],
  // A progressive picture, behind a comment and fill bytes.
  [
    'jpg',
    bytes('\xff\xd8\xff\xfe\0\x04ab\xff\xff\xc2\0\x11\x08\x01\xe0\x02\x80', zeros(9)),
    { kind: 'image', w: 640, h: 480 },
  ],
  // A camera that was held upright.
  [
    'jpg',
    bytes(
      '\xff\xd8\xff\xe1\0\x22Exif\0\0MM\0\x2a\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06',
      zeros(6),
      '\xff\xc0\0\x11\x08\x01\xe0\x02\x80',
      zeros(9),
    ),
    { kind: 'image', w: 480, h: 640 },
  ],
  ['bmp', bytes('BM', zeros(16), [10, 0, 0, 0, 0xec, 0xff, 0xff, 0xff]), { kind: 'image', w: 10, h: 20 }],
  ['webp', bytes('RIFF', zeros(4), 'WEBPVP8X', zeros(8), [0x7f, 2, 0, 0xdf, 1, 0]), { kind: 'image', w: 640, h: 480 }],
  ['avif', bytes(u32(20), 'ftypavif', zeros(20)), { kind: 'image' }],
  ['mp4', movie('mp42', track(0, 0), track(1280, 720)), { kind: 'video', seconds: 5.5, w: 1280, h: 720 }],
  ['mp4', movie('mp42', track(0, 0)), { kind: 'audio', seconds: 5.5 }],
  ['m4a', movie('M4A '), { kind: 'audio', seconds: 5.5 }],
  ['mp4', longMovie, { kind: 'video', seconds: 2 ** 32 / 1000, w: 8, h: 4 }],
  ['webm', bytes('\x1a\x45\xdf\xa3', zeros(10), '\x44\x89\x88', double(12_345)), { kind: 'video', seconds: 12.345 }],
  ['wav', bytes('RIFF', zeros(4), 'WAVEfmt ', zeros(12), [0, 0, 0, 0], zeros(60)), { kind: 'audio' }],
  ['mp3', bytes('\xff\xfb\x90', zeros(999_997)), { kind: 'audio', seconds: 62.5 }],
  ['png', bytes('\x89PNG', zeros(9)), { kind: 'image' }],
  ['svg', bytes('\xef\xbb\xbf<?xml version="1.0"?>\n<!-- drawn -->\n<svg width="9">'), { kind: 'image' }],
])('%s is known by its first bytes', (extension, file, facts) => {
  expect([sniffMediaExtension(file), probeMedia(file)]).toEqual([extension, facts])
})

test('other files are no media', () => {
  expect(probeMedia(bytes('<!doctype html><title>Not found</title><svg>'))).toBeNull()
})
