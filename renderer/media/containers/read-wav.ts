/*
 * Walks the chunks of a WAV file to the sound data, then works out packets as offsets into the
 * file, copying no samples. Data counts only once a format chunk has been seen; otherwise, or for
 * a format not handled here, the result is empty.
 */
import { asciiOf, viewOf } from '../../../shared/basics/bytes'
import type { DemuxedFile, Packet } from './demuxed-file'

const momentsInPacket = 4096
const [floats, extended] = [3, 0xfffe]

/** Uncompressed sound, as one chunk behind another that describes it. */
export function demuxWav(bytes: Uint8Array): DemuxedFile {
  const view = viewOf(bytes)
  let format: number | undefined
  for (let at = 12; at + 8 <= bytes.length; ) {
    const [type, length] = [asciiOf(bytes.subarray(at, at + 4)), view.getUint32(at + 4, true)]
    const body = at + 8
    if (type === 'fmt ') format = body
    // A length that reaches beyond the file is cut to what is there.
    if (type === 'data' && format) return soundIn(view, format, body, Math.min(length, bytes.length - body))
    // Chunks are padded to an even length: one of 5 bytes takes 6.
    at = body + length + (length % 2)
  }
  return {}
}

function soundIn(view: DataView, format: number, start: number, length: number): DemuxedFile {
  const [told = 0, channels = 0] = [0, 2].map(at => view.getUint16(format + at, true))
  // The extended form keeps the real kind at the start of its sub-format.
  const kind = told === extended ? view.getUint16(format + 24, true) : told
  const [rate, bits] = [view.getUint32(format + 4, true), view.getUint16(format + 14, true)]
  const plain = { size: bits / 8, float: kind === floats, highFirst: false }
  const step = plain.size * channels
  if ((kind !== 1 && kind !== floats) || !rate || !step || bits > 32 || bits % 8) return {}
  // Leaves out an incomplete last moment.
  const count = Math.floor(length / step)
  // For example, 10,000 moments give packets of 4096, 4096 and 1808.
  const packets = Array.from({ length: Math.ceil(count / momentsInPacket) }, (_, i): Packet => {
    const first = i * momentsInPacket
    const size = Math.min(momentsInPacket, count - first) * step
    return { offset: start + first * step, size, us: (first / rate) * 1e6 }
  })
  return count > 0
    ? { sound: { codec: 'wav', rate, channels, plain, start: 0, end: (count / rate) * 1e6, packets } }
    : {}
}
