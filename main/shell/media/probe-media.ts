import { type FileHandle, open } from 'node:fs/promises'
import { liesOnItsSide } from '../../../shared/media/jpeg-exif'
import type { MediaKind } from '../../../shared/models/model-kinds'

/** What the first bytes of a medium say about it, in pixels and seconds. Any number may be unknown. */
export interface MediaFacts {
  kind: MediaKind
  w?: number
  h?: number
  seconds?: number
}

type Measures = Omit<MediaFacts, 'kind'>

interface Format {
  extension: string
  /** The file's beginning, byte for byte as characters. */
  start: RegExp
  kind: MediaKind
  /** Of a large file the bytes are only its headers; `length` is that of all of it. */
  measure?(bytes: Buffer, length: number): Measures
}

/** The first match counts. */
const formats: Format[] = [
  { extension: 'png', start: /^\x89PNG/, kind: 'image', measure: b => size(b.readUInt32BE(16), b.readUInt32BE(20)) },
  { extension: 'jpg', start: /^\xff\xd8/, kind: 'image', measure: jpegSize },
  { extension: 'gif', start: /^GIF/, kind: 'image', measure: b => size(b.readUInt16LE(6), b.readUInt16LE(8)) },
  // A negative height marks a picture stored from the top down.
  { extension: 'bmp', start: /^BM/, kind: 'image', measure: b => size(b.readInt32LE(18), Math.abs(b.readInt32LE(22))) },
  { extension: 'webp', start: /^RIFF.{4}WEBP/s, kind: 'image', measure: webpSize },
  { extension: 'wav', start: /^RIFF.{4}WAVE/s, kind: 'audio', measure: wavLength },
  { extension: 'avi', start: /^RIFF.{4}AVI /s, kind: 'video', measure: atRate(250_000) },
  { extension: 'avif', start: /^.{4}ftypavi[fs]/s, kind: 'image' },
  { extension: 'heic', start: /^.{4}ftyp(hei[cx]|mif1)/s, kind: 'image' },
  { extension: 'm4a', start: /^.{4}ftypM4[AB]/s, kind: 'audio', measure: mp4Measures },
  { extension: 'mov', start: /^.{4}ftypqt {2}/s, kind: 'video', measure: mp4Measures },
  { extension: 'mp4', start: /^.{4}ftyp/s, kind: 'video', measure: mp4Measures },
  { extension: 'webm', start: /^\x1a\x45\xdf\xa3/, kind: 'video', measure: matroskaLength },
  { extension: 'ogg', start: /^OggS/, kind: 'audio', measure: atRate(16_000) },
  { extension: 'flac', start: /^fLaC/, kind: 'audio', measure: atRate(16_000) },
  { extension: 'mp3', start: /^(ID3|\xff[\xe0-\xff])/, kind: 'audio', measure: mp3Length },
  // Text, with notes of the program that has written it before the drawing.
  { extension: 'svg', start: /^(\xef\xbb\xbf)?\s*<((\?xml|!--|!doctype svg).*<)?svg[\s>]/is, kind: 'image' },
]

/** Reads headers only. Null for anything but a known medium. */
export function probeMedia(bytes: Uint8Array, length = bytes.length): MediaFacts | null {
  const format = formatOf(bytes)
  if (!format) return null
  const measures = measured(format, Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength), length)
  // An mp4 may hold nothing but sound.
  const soundOnly = format.extension === 'mp4' && /^.{8}mp42/s.test(startOf(bytes)) && measures.seconds && !measures.w
  return { kind: soundOnly ? 'audio' : format.kind, ...measures }
}

/** The file extension that the bytes deserve, whatever they were called. */
export function sniffMediaExtension(bytes: Uint8Array): string | null {
  return formatOf(bytes)?.extension ?? null
}

/** What a file is, of any size: only its headers are read. */
export async function probeMediaFile(
  path: string,
): Promise<{ length: number; extension: string | null; facts: MediaFacts | null }> {
  const file = await open(path)
  try {
    const { size: length } = await file.stat()
    const start = await bytesAt(file, 0, Math.min(length, headerRoom))
    const index = formatOf(start)?.measure === mp4Measures ? await mp4Index(file, length) : null
    const headers = index ? Buffer.concat([start.subarray(0, 12), index]) : start
    return { length, extension: sniffMediaExtension(start), facts: probeMedia(headers, length) }
  } finally {
    await file.close()
  }
}

const headerRoom = 1024 * 1024
const largestIndex = 16 * 1024 * 1024
const mostBoxes = 64

/** The box that describes the tracks. Many encoders write it last, behind all the pictures. */
async function mp4Index(file: FileHandle, length: number): Promise<Buffer | null> {
  for (let at = 0, boxes = 0; at + 16 <= length && boxes < mostBoxes; boxes++) {
    const head = await bytesAt(file, at, 16)
    const stated = head.readUInt32BE(0)
    const boxLength = stated === 1 ? Number(head.readBigUInt64BE(8)) : stated || length - at
    if (head.toString('latin1', 4, 8) === 'moov') return bytesAt(file, at, Math.min(boxLength, largestIndex))
    at += boxLength
  }
  return null
}

async function bytesAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
  return buffer.subarray(0, bytesRead)
}

function formatOf(bytes: Uint8Array): Format | undefined {
  const start = startOf(bytes)
  return start.length < 12 ? undefined : formats.find(format => format.start.test(start))
}

function startOf(bytes: Uint8Array): string {
  return Buffer.from(bytes.subarray(0, 1000)).toString('latin1')
}

function measured({ measure }: Format, bytes: Buffer, length: number): Measures {
  try {
    return measure?.(bytes, length) ?? {}
  } catch {
    return {} // cut off in the middle of its header
  }
}

function size(w: number, h: number): Measures {
  return { w, h }
}

/** A guess at the duration, from the usual number of bytes in a second. */
function atRate(perSecond: number) {
  return (_: Buffer, length: number): Measures => ({ seconds: length / perSecond })
}

function jpegSize(b: Buffer): Measures {
  let at = 2
  while (at + 10 <= b.length) {
    const marker = b[at] === 0xff ? (b[at + 1] ?? 0) : -1
    const isFrame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc
    if (isFrame) {
      const [w, h] = [b.readUInt16BE(at + 7), b.readUInt16BE(at + 5)]
      return liesOnItsSide(b) ? size(h, w) : size(w, h)
    }
    if (marker === -1 || marker === 0xff) at += 1
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) at += 2
    else at += 2 + b.readUInt16BE(at + 2)
  }
  return {}
}

function webpSize(b: Buffer): Measures {
  const chunk = b.toString('latin1', 12, 16)
  if (chunk === 'VP8X') return size(b.readUIntLE(24, 3) + 1, b.readUIntLE(27, 3) + 1)
  if (chunk === 'VP8 ') return size(b.readUInt16LE(26) & 0x3fff, b.readUInt16LE(28) & 0x3fff)
  if (chunk !== 'VP8L') return {}
  const bits = b.readUInt32LE(21)
  return size((bits & 0x3fff) + 1, ((bits >> 14) & 0x3fff) + 1)
}

function mp4Measures(b: Buffer): Measures {
  const head = b.indexOf('mvhd', 4)
  if (head < 0) return {}
  const long = b[head + 4] === 1
  const scale = b.readUInt32BE(head + (long ? 24 : 16))
  const duration = long ? Number(b.readBigUInt64BE(head + 28)) : b.readUInt32BE(head + 20)
  return { ...(scale > 0 && { seconds: duration / scale }), ...trackSize(b) }
}

/** Of the first track that has one: sound tracks have none. */
function trackSize(b: Buffer): Measures {
  for (let track = b.indexOf('tkhd', 4); track >= 0; track = b.indexOf('tkhd', track + 4)) {
    const end = track - 4 + b.readUInt32BE(track - 4)
    if (end - track < 80 || end > b.length) continue
    const [w, h] = [b.readUInt32BE(end - 8), b.readUInt32BE(end - 4)].map(fixed => Math.round(fixed / 65_536))
    if (w && h) return size(w, h)
  }
  return {}
}

function matroskaLength(bytes: Buffer): Measures {
  const b = bytes.subarray(0, headerRoom)
  const duration = b.indexOf('4489', 0, 'hex')
  if (duration < 0) return {}
  const ticks = b[duration + 2] === 0x84 ? b.readFloatBE(duration + 3) : b.readDoubleBE(duration + 3)
  const seconds = (ticks * matroskaScale(b)) / 1e9
  return Number.isFinite(seconds) && seconds > 0 ? { seconds } : {}
}

/** Nanoseconds in a tick. */
function matroskaScale(b: Buffer): number {
  const scale = b.indexOf('2ad7b1', 0, 'hex')
  const length = (b[scale + 3] ?? 0) & 0x7f
  return (scale >= 0 && length >= 1 && length <= 6 && b.readUIntBE(scale + 4, length)) || 1_000_000
}

function wavLength(b: Buffer, length: number): Measures {
  const rate = b.readUInt32LE(28)
  const data = b.subarray(0, 4096).indexOf('data', 12)
  const stated = data < 0 ? length - 44 : b.readUInt32LE(data + 4)
  return rate > 0 ? { seconds: Math.min(stated, length) / rate } : {}
}

/** In kbit/s, by their number in a frame's header. */
const mp3Bitrates = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0]

function mp3Length(b: Buffer, length: number): Measures {
  const tag = b.toString('latin1', 0, 3) === 'ID3'
  const sound = tag ? 10 + [6, 7, 8, 9].reduce((sum, at) => sum * 128 + ((b[at] ?? 0) & 0x7f), 0) : 0
  const frame = frameFrom(b, sound)
  const rate = mp3Bitrates[(b[frame + 2] ?? 0) >> 4] ?? 0
  return { seconds: rate > 0 ? ((length - frame) * 8) / (rate * 1000) : length / 16_000 }
}

function frameFrom(b: Buffer, start: number): number {
  for (let at = start; at < Math.min(start + 65_536, b.length - 2); at++) {
    if (b[at] === 0xff && ((b[at + 1] ?? 0) & 0xe0) === 0xe0) return at
  }
  return b.length
}
