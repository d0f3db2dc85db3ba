import type { Bytes } from '../../../shared/basics/bytes'
import { timeRounding, type VideoSource } from './video-source'

/** Browsers show a frame that is to last less than this for a tenth of a second. */
const shortestFrame = 0.011

/** A picture that moves, as a GIF can. It begins again whenever it is over. */
export class MovingPicture implements VideoSource {
  readonly duration = Number.POSITIVE_INFINITY
  readonly rotation = 0
  readonly width: number
  readonly height: number
  private index = 0

  /** Fails for one that stands still. */
  static async open(data: Bytes, type: string): Promise<MovingPicture> {
    const decoder = new ImageDecoder({ data, type })
    try {
      await Promise.all([decoder.completed, decoder.tracks.ready])
      return new MovingPicture(decoder, await endsOfFrames(decoder), (await decoder.decode()).image)
    } catch (error) {
      decoder.close()
      throw error
    }
  }

  private constructor(
    private readonly decoder: ImageDecoder,
    /** When each frame ends, in seconds. */
    private readonly ends: number[],
    private frame: VideoFrame,
  ) {
    this.width = frame.displayWidth
    this.height = frame.displayHeight
  }

  /** How long it takes until it begins again. */
  get round(): number {
    return this.ends.at(-1) ?? 0
  }

  async seek(): Promise<void> {}

  async frameAt(time: number): Promise<VideoFrame> {
    const due = (time + timeRounding) % this.round
    const frameIndex = this.ends.findIndex(end => due < end)
    if (frameIndex !== this.index) {
      const { image } = await this.decoder.decode({ frameIndex })
      this.frame.close()
      this.frame = image
      this.index = frameIndex
    }
    return this.frame
  }

  close(): void {
    this.frame.close()
    this.decoder.close()
  }
}

async function endsOfFrames(decoder: ImageDecoder): Promise<number[]> {
  const count = decoder.tracks.selectedTrack?.frameCount ?? 0
  if (count < 2) throw new Error('a picture that stands still')
  const ends: number[] = []
  for (let frameIndex = 0; frameIndex < count; frameIndex++) {
    const { image } = await decoder.decode({ frameIndex })
    const seconds = (image.duration ?? 0) / 1e6
    ends.push((ends.at(-1) ?? 0) + (seconds < shortestFrame ? 0.1 : seconds))
    image.close()
  }
  return ends
}
