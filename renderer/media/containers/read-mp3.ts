import { asciiOf } from '../../../shared/basics/bytes'
import type { DemuxedFile, Packet } from './demuxed-file'

interface Frame {
  size: number
  /** Moments of sound, and how many of them a second has. */
  length: number
  rate: number
  channels: 1 | 2
}

/** An MP3 file is nothing but frames, with tags before and after them. */
export function demuxMp3(bytes: Uint8Array): DemuxedFile {
  const start = tagLength(bytes)
  const first = frameAt(bytes, start)
  if (!first) return {}
  const { rate, channels } = first
  const delay = encoderDelay(bytes.subarray(start, start + first.size))
  const packets: Packet[] = []
  // The frame that tells the delay has no sound.
  let [at, moments] = delay === undefined ? [start, 0] : [start + first.size, -delay]
  while (at < bytes.length) {
    const frame = frameAt(bytes, at)
    if (frame && at + frame.size <= bytes.length) {
      packets.push({ offset: at, size: frame.size, us: (moments / rate) * 1e6 })
      moments += frame.length
    }
    at += frame?.size ?? 1
  }
  const end = (moments / rate) * 1e6
  return packets.length > 0 ? { sound: { codec: 'mp3', rate, channels, start: 0, end, packets } } : {}
}

/** Of an ID3 tag in front. Its size is written in groups of seven bits. */
function tagLength(bytes: Uint8Array): number {
  if (asciiOf(bytes.subarray(0, 3)) !== 'ID3') return 0
  return 10 + bytes.subarray(6, 10).reduce((size, byte) => size * 128 + byte, 0)
}

/** In thousands of bits a second: of MPEG 1, and of the later versions for low rates. */
const bitrates = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
]
const rates = [44_100, 48_000, 32_000]
/** By the version's number, how much lower its rates are. */
const divisors = [4, undefined, 2, 1]

function frameAt(bytes: Uint8Array, at: number): Frame | undefined {
  const [sync = 0, kind = 0, speed = 0, mode = 0] = bytes.subarray(at, at + 4)
  const [divisor, isLayer3] = [divisors[(kind >> 3) & 3], ((kind >> 1) & 3) === 1]
  const bitrate = bitrates[divisor === 1 ? 0 : 1]?.[speed >> 4]
  const fullRate = rates[(speed >> 2) & 3]
  if (sync !== 0xff || kind < 0xe0 || !isLayer3 || !divisor || !bitrate || !fullRate) return undefined
  const [rate, length] = [fullRate / divisor, divisor === 1 ? 1152 : 576]
  const size = Math.floor((length * bitrate * 125) / rate) + ((speed >> 1) & 1)
  return { size, length, rate, channels: mode >> 6 === 3 ? 1 : 2 }
}

/** What the decoder itself puts before the sound. */
const decoderDelay = 529

/** How much there is before the sound, if the first frame tells it: most encoders leave such a note there. */
function encoderDelay(frame: Uint8Array): number | undefined {
  const note = /Xing|Info/.exec(asciiOf(frame.subarray(0, 64)))
  if (!note) return undefined
  const [high = 0, low = 0] = frame.subarray(note.index + 141)
  return (high << 4) + (low >> 4) + decoderDelay
}
