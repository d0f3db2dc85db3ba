import type { EncoderPlan } from './encoder-plan'
import { type EncodedChunk, Encoding } from './encoding'

export interface EncodedVideo {
  plan: EncoderPlan
  chunks: (EncodedChunk & { duration: number })[]
  description?: Uint8Array
}

/** How many frames there are from one key frame to the next. */
export const framesBetweenKeys = (fps: number) => Math.round(2 * fps)

/** As cameras and players have it. */
const limitedRange = { matrix: 'rgb', primaries: 'bt709', transfer: 'bt709', fullRange: false } as const

/** Whether a decoded frame has the very colours in which we write, so that it need not go through a canvas. */
export function hasOurColours({ format, colorSpace }: VideoFrame): boolean {
  const { matrix, primaries, transfer, fullRange } = colorSpace
  const isHd = [matrix, primaries, transfer].every(part => part === 'bt709')
  return isHd && fullRange === false && (format === 'I420' || format === 'NV12')
}

/** Encodes frames that follow each other at an even rate. The number of the first tells what time it has. */
export class VideoEncodeSession {
  private readonly encoding: Encoding<VideoFrame>
  private readonly pixels: Uint8Array

  constructor(
    private readonly plan: EncoderPlan,
    private readonly fps: number,
    private next = 0,
  ) {
    this.pixels = new Uint8Array(4 * plan.config.width * plan.config.height)
    this.encoding = new Encoding(outputs => {
      const encoder = new VideoEncoder(outputs)
      encoder.configure(plan.config)
      return encoder
    }, 3)
  }

  /** What the canvas shows now, or a frame as it is. Waits while the encoder is busy. */
  async add(picture: OffscreenCanvas | VideoFrame): Promise<void> {
    const index = this.next++
    const times = { timestamp: this.timeOf(index), duration: this.timeOf(1) }
    const frame = picture instanceof VideoFrame ? new VideoFrame(picture, times) : await this.frameOf(picture, times)
    return this.encoding.add(frame, { keyFrame: index % framesBetweenKeys(this.fps) === 0 })
  }

  async finish(): Promise<EncodedVideo> {
    await this.encoding.finish()
    const chunks = this.encoding.chunks.map(chunk => ({ ...chunk, duration: chunk.duration || this.timeOf(1) }))
    return { plan: this.plan, chunks, description: this.encoding.description }
  }

  close(): void {
    this.encoding.close()
  }

  /**
   * A frame right from a canvas is encoded in the full colour range, and players that don't expect that crush the
   * shadows.
   */
  private async frameOf(canvas: OffscreenCanvas, times: { timestamp: number; duration: number }): Promise<VideoFrame> {
    const drawn = new VideoFrame(canvas, times)
    try {
      await drawn.copyTo(this.pixels)
      const format = drawn.format?.startsWith('BGR') ? 'BGRX' : 'RGBX'
      const size = { codedWidth: canvas.width, codedHeight: canvas.height }
      return new VideoFrame(this.pixels, { ...times, ...size, format, colorSpace: limitedRange })
    } finally {
      drawn.close()
    }
  }

  private timeOf(frame: number): number {
    return Math.round((frame / this.fps) * 1e6)
  }
}
