import { asciiBytes, type Bytes, bytesOf, concatBytes, le16, zeroBytes } from '../../../shared/studio/bytes'
import { lzwEncode } from './lzw'
import { quantizeFrame } from './quantize'

const loopForEver = [bytesOf(0x21, 0xff, 11), asciiBytes('NETSCAPE2.0'), bytesOf(3, 1, 0, 0, 0)]

/** An animated GIF in which every frame has 256 colours of its own. */
export class GifWriter {
  private readonly parts: Uint8Array[]

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {
    this.parts = [asciiBytes('GIF89a'), le16(width), le16(height), zeroBytes(3), ...loopForEver]
  }

  /** `delay` is in hundredths of a second. */
  addFrame(rgba: Uint8ClampedArray, delay: number): void {
    const { width, height } = this
    const { palette, indices } = quantizeFrame(rgba, width, height)
    const control = [bytesOf(0x21, 0xf9, 4, 0), le16(delay), zeroBytes(2)]
    const descriptor = [bytesOf(0x2c), zeroBytes(4), le16(width), le16(height), bytesOf(0x87)]
    this.parts.push(...control, ...descriptor, palette, lzwEncode(indices))
  }

  finish(): Bytes {
    return concatBytes([...this.parts, bytesOf(0x3b)])
  }
}

/** Delays are whole hundredths. Each frame makes up for the rounding of those before it, so the length stays right. */
export function gifDelay(frame: number, fps: number): number {
  return Math.round((100 * (frame + 1)) / fps) - Math.round((100 * frame) / fps)
}
