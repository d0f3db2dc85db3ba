import type { EncoderPlan } from './encoder-plan'
import { type EncodedChunk, Encoding } from './encoding'

export interface EncodedVideo {
  plan: EncoderPlan
  chunks: (EncodedChunk & { duration: number })[]
  description?: Uint8Array
}

const secondsBetweenKeys = 2

/** Encodes frames that follow each other at an even rate. */
export class VideoEncodeSession {
  private readonly encoding: Encoding<VideoFrame>
  private count = 0

  constructor(
    private readonly plan: EncoderPlan,
    private readonly fps: number,
  ) {
    this.encoding = new Encoding(outputs => {
      const encoder = new VideoEncoder(outputs)
      encoder.configure(plan.config)
      return encoder
    }, 3)
  }

  /** What the canvas shows now. Waits while the encoder is busy. */
  add(canvas: OffscreenCanvas): Promise<void> {
    const index = this.count++
    const frame = new VideoFrame(canvas, { timestamp: this.timeOf(index), duration: this.timeOf(1) })
    return this.encoding.add(frame, { keyFrame: index % Math.round(secondsBetweenKeys * this.fps) === 0 })
  }

  async finish(): Promise<EncodedVideo> {
    await this.encoding.finish()
    const chunks = this.encoding.chunks.map(chunk => ({ ...chunk, duration: chunk.duration || this.timeOf(1) }))
    return { plan: this.plan, chunks, description: this.encoding.description }
  }

  close(): void {
    this.encoding.close()
  }

  private timeOf(frame: number): number {
    return Math.round((frame / this.fps) * 1e6)
  }
}
