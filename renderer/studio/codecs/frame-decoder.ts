import { WakeUp } from '../../../shared/studio/wake-up'
import { type DemuxedVideo, type Rotation, uprightSize } from '../../media/containers/demuxed-file'
import { readRest } from '../../media/read-used'
import { colourSpaceOf } from './colour-space'
import { supports } from './encoder-plan'
import { timeRounding, type VideoPart, type VideoSource } from './video-source'

const mostChunksWaiting = 4
const mostFramesWaiting = 8

/** Decodes forwards, a few frames ahead. Going back starts anew from a key frame. */
export class FrameDecoder implements VideoSource {
  readonly width: number
  readonly height: number
  readonly duration: number
  readonly rotation: Rotation
  private decoder: VideoDecoder
  /** The next sample for the decoder. */
  private next = 0
  /** The decoder began at a later key frame than the first. */
  private jumped = false
  /** Decoded and not yet due, in their order. */
  private queue: VideoFrame[] = []
  private shown: VideoFrame | undefined
  private flushed = false
  private failure: Error | undefined
  private readonly news = new WakeUp()

  /** Nothing when the browser can't decode it. */
  static async open(bytes: Uint8Array, video: DemuxedVideo): Promise<FrameDecoder | undefined> {
    const { codec, width, height, shownWidth, description } = video
    const size = width && height ? { codedWidth: width, codedHeight: height } : {}
    const shown = shownWidth && height ? { displayAspectWidth: shownWidth, displayAspectHeight: height } : {}
    const config = { codec, description, ...size, ...shown, colorSpace: colourSpaceOf(bytes, video) }
    return (await supports(VideoDecoder, config)) ? new FrameDecoder(bytes, video, config) : undefined
  }

  private constructor(
    private readonly bytes: Uint8Array,
    private readonly video: DemuxedVideo,
    private readonly config: VideoDecoderConfig,
  ) {
    const upright = uprightSize({ ...video, width: video.shownWidth || video.width })
    this.width = upright.width
    this.height = upright.height
    this.rotation = video.rotation
    this.duration = video.samples.reduce((end, { us, dur }) => Math.max(end, us + dur), 0) / 1e6
    this.decoder = this.start(0)
  }

  async seek(time: number): Promise<void> {
    this.close()
    this.decoder = this.start(time)
  }

  async frameAt(time: number): Promise<VideoFrame | undefined> {
    const due = (time + timeRounding) * 1e6
    try {
      return await this.decodeUntil(due)
    } catch (error) {
      if (!this.jumped) throw error
      // Some videos have key frames that still lean on what came before. They can only be read from their start.
      await readRest(this.bytes)
      await this.seek(Number.NEGATIVE_INFINITY)
      return this.decodeUntil(due)
    }
  }

  close(): void {
    for (const frame of [this.shown, ...this.queue]) frame?.close()
    this.shown = undefined
    this.queue = []
    if (this.decoder.state !== 'closed') this.decoder.close()
  }

  cut(from: number, to: number): VideoPart {
    const { samples, description } = this.video
    const first = this.startFor(from)
    // The frames just before a key frame may follow it in the file.
    const after = samples.findIndex(({ sync, us }, i) => i > first && sync && us > (to + 1) * 1e6)
    const used = samples.slice(first, after < 0 ? undefined : after + 1)
    const start = used.reduce((least, { offset }) => Math.min(least, offset), Number.POSITIVE_INFINITY)
    const end = used.reduce((most, { offset, size }) => Math.max(most, offset + size), 0)
    const moved = used.map(sample => ({ ...sample, offset: sample.offset - start }))
    const video = { ...this.video, description: description?.slice(), samples: moved } // a view would take its whole file along
    return { bytes: this.bytes.slice(start, end), video }
  }

  private async decodeUntil(due: number): Promise<VideoFrame | undefined> {
    for (;;) {
      if (this.failure) throw this.failure
      while (this.queue[0] && (this.queue[0].timestamp <= due || !this.shown)) {
        this.shown?.close()
        this.shown = this.queue.shift()
      }
      this.feed()
      // Only a later frame proves that none between is still to come.
      if (this.queue.length > 0 || this.flushed) return this.shown
      if (this.next < this.video.samples.length) await this.news.next()
      else await this.flush()
    }
  }

  /** The sample with which decoding begins for that time. */
  private startFor(time: number): number {
    const { samples } = this.video
    const key = samples.findLastIndex(({ sync, us }) => sync && us <= time * 1e6)
    // A recording may begin in the middle of a stream, with frames that can't be decoded.
    return key >= 0
      ? key
      : Math.max(
          0,
          samples.findIndex(({ sync }) => sync),
        )
  }

  private start(time: number): VideoDecoder {
    this.next = this.startFor(time)
    this.jumped = this.next > this.startFor(Number.NEGATIVE_INFINITY)
    this.failure = undefined
    this.flushed = false
    const decoder = new VideoDecoder({
      output: frame => {
        this.queue.push(frame)
        this.queue.sort((a, b) => a.timestamp - b.timestamp)
        this.news.wake()
      },
      error: error => {
        this.failure = error
        this.news.wake()
      },
    })
    decoder.addEventListener('dequeue', this.news.wake)
    decoder.configure(this.config)
    return decoder
  }

  private feed(): void {
    while (this.decoder.decodeQueueSize < mostChunksWaiting && this.queue.length < mostFramesWaiting) {
      const sample = this.video.samples[this.next]
      if (!sample) return
      const { offset, size, us, dur, sync } = sample
      const data = this.bytes.subarray(offset, offset + size)
      this.decoder.decode(new EncodedVideoChunk({ type: sync ? 'key' : 'delta', timestamp: us, duration: dur, data }))
      this.next++
    }
  }

  private async flush(): Promise<void> {
    await this.decoder.flush()
    this.flushed = true
  }
}
