import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'

/** The real pictures and videos that the practice service hands out. */

/** 640 × 360, two seconds. */
export const practiceClip = readFileSync(new URL('./clip.mp4', import.meta.url))

/** Hills at dusk, in other colours for each number. */
export async function practicePicture(number: number, ratio = 1): Promise<Buffer> {
  const { default: sharp } = await import('sharp')
  const hue = (number * 47 + 20) % 360
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${Math.round(360 * ratio)}" height="360" viewBox="0 0 100 100" preserveAspectRatio="xMidYMid slice">
    <linearGradient id="sky" x2="0" y2="1"><stop stop-color="hsl(${hue + 190},45%,45%)"/><stop offset=".8" stop-color="hsl(${hue},85%,78%)"/></linearGradient>
    <path d="M0 0h100v100H0z" fill="url(#sky)"/><circle cx="62" cy="50" r="9" fill="#fff6dd"/>
    <path d="M0 66 24 48l22 16 18-8 36 16v28H0z" fill="hsl(${hue + 200},25%,32%)"/><path d="M0 78q40-18 100 4v18H0z" fill="hsl(${hue + 200},30%,18%)"/>
  </svg>`
  return sharp(Buffer.from(drawing)).png().toBuffer()
}

interface Sending {
  /** Filled up with empty boxes, which players skip. */
  megabytes?: number
  ignoresRanges?: boolean
  /** Half is sent, then nothing. */
  stalls?: boolean
}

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
  if (stalls) return void reply.write(practiceClip.subarray(0, practiceClip.length / 2))
  const pieces = [practiceClip.subarray(from), ...Array.from({ length: megabytes }, () => emptyBox)]
  await pipeline(Readable.from(pieces), reply).catch(() => {}) // the program may be ended meanwhile
}
