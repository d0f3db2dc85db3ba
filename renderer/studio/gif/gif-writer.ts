import { asciiBytes, type Bytes, bytesOf, concatBytes, le16, zeroBytes } from '../../../shared/basics/bytes'
import { lzwEncode } from './lzw'
import { quantizeFrame } from './quantize'

const loopForEver = [bytesOf(0x21, 0xff, 11), asciiBytes('NETSCAPE2.0'), bytesOf(3, 1, 0, 0, 0)]

/** An animated GIF in which every frame has 256 colours of its own. */
export class GifWriter {
  private readonly parts: Uint8Array[]
  private last: { rgba: Uint8ClampedArray; delay: number; written: Uint8Array } | undefined

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {
    this.parts = [asciiBytes('GIF89a'), le16(width), le16(height), zeroBytes(3), ...loopForEver]
  }

  /** `delay` is in hundredths of a second. One that shows the same as the last makes that stay: photos are shown for long. */
  addFrame(rgba: Uint8ClampedArray, delay: number): void {
    const { width, height, last } = this
    if (last && last.delay + delay <= longestDelay && isSame(last.rgba, rgba)) {
      last.delay += delay
      last.written.set(le16(last.delay))
      return
    }
    const { palette, indices } = quantizeFrame(rgba, width, height)
    const written = le16(delay)
    this.last = { rgba, delay, written }
    const control = [bytesOf(0x21, 0xf9, 4, 0), written, zeroBytes(2)]
    const descriptor = [bytesOf(0x2c), zeroBytes(4), le16(width), le16(height), bytesOf(0x87)]
    this.parts.push(...control, ...descriptor, palette, lzwEncode(indices))
  }

  finish(): Bytes {
    return concatBytes([...this.parts, bytesOf(0x3b)])
  }
}

const longestDelay = 0xffff

function isSame(a: Uint8ClampedArray, b: Uint8ClampedArray): boolean {
  const [first, second] = [a, b].map(
    ({ buffer, byteOffset, length }) => new Uint32Array(buffer, byteOffset, length / 4),
  )
  return !!first && !!second && first.every((pixel, i) => pixel === second[i])
}

/** Delays are whole hundredths. Each frame makes up for the rounding of those before it, so the length stays right. */
export function gifDelay(frame: number, fps: number): number {
  return Math.round((100 * (frame + 1)) / fps) - Math.round((100 * frame) / fps)
}
