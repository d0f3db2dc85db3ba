/*
 * Paints still pictures from generated SVG and sends a stored clip over HTTP, whole or from a byte
 * offset. Pictures are rendered anew on each call, while the clip and its filler are read or built
 * once and shared by all replies. A reply can be made large, deaf to ranges or stuck half-way.
 */
import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { landscape } from './landscape'

/** The real pictures and videos that the practice service hands out. */

/** 640 × 360, two seconds. */
export const practiceClip = readFileSync(new URL('./clip.mp4', import.meta.url))

export async function practicePicture(number: number, ratio = 1, height = 360): Promise<Buffer> {
  const { default: sharp } = await import('sharp')
  const drawing = landscape(number, { width: Math.round(height * ratio), height })
  return sharp(Buffer.from(drawing)).png().toBuffer()
}

interface Sending {
  /** Filled up with empty boxes, which players skip. */
  megabytes?: number
  ignoresRanges?: boolean
  /** Half is sent, then nothing. */
  stalls?: boolean
}

/**
 * An MP4 box begins with its size as four big-endian bytes and then its type; the rest stays zero.
 */
const emptyBox = Buffer.alloc(1024 ** 2)
emptyBox.writeUInt32BE(emptyBox.length)
emptyBox.write('free', 4)

export async function sendClip(request: IncomingMessage, reply: ServerResponse, sending: Sending): Promise<void> {
  const { megabytes = 0, ignoresRanges, stalls } = sending
  const from = ignoresRanges ? 0 : Number(/bytes=(\d+)-/.exec(request.headers.range ?? '')?.[1] ?? 0)
  const total = practiceClip.length + megabytes * emptyBox.length
  reply.writeHead(from ? 206 : 200, {
    'Content-Type': 'video/mp4',
    'Content-Length': total - from,
    ...(from && { 'Content-Range': `bytes ${from}-${total - 1}/${total}` }),
  })
  // The full length was promised and the reply is not ended, so the client keeps waiting.
  if (stalls) return void reply.write(practiceClip.subarray(0, practiceClip.length / 2))
  let skipped = 0
  // Cuts `from` bytes off the front across pieces: with a clip of 300 bytes and `from` 500, the
  // clip is left empty and the first box loses 200.
  const pieces = [practiceClip, ...Array.from({ length: megabytes }, () => emptyBox)].map(piece => {
    const rest = piece.subarray(Math.max(0, from - skipped))
    skipped += piece.length
    return rest
  })
  await pipeline(Readable.from(pieces), reply).catch(() => {}) // the program may be ended meanwhile
}
