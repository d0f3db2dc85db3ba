import { hasOurColours } from '../codecs/encode-video'
import type { VideoSource } from '../codecs/video-source'
import { type Context, createContext, type Size } from './canvas'
import type { ClipPicture } from './clip-painter'
import { ofClip } from './of-clip'
import type { PlacedClip } from './timeline'

/** A clip is opened this many seconds before it begins. */
const openAhead = 0.5

/** The pictures of an edit's clips, as time goes on. Only the clips around that time hold a decoder. */
export class ClipPictures {
  /** The keys of the sources that failed to open. Their clips have no pictures. */
  readonly unopened = new Set<string>()
  /** The open clips. Null for one that has had its turn. */
  private readonly sources = new Map<PlacedClip, { source: VideoSource; canvas: FrameCanvas } | null>()

  constructor(private readonly clips: PlacedClip[]) {}

  async ready(time: number): Promise<void> {
    for (const placed of this.clips) {
      const over = time >= placed.at + placed.dur
      if (over && placed !== this.clips.at(-1)) {
        this.sources.get(placed)?.source.close()
        this.sources.set(placed, null)
      } else if (time >= placed.at - openAhead && !this.sources.has(placed)) await this.open(placed)
    }
  }

  async frameOf(placed: PlacedClip, time: number): Promise<ClipPicture | undefined> {
    const { visual } = placed
    if (visual.kind === 'image')
      return { image: visual.bitmap, width: visual.width, height: visual.height, rotation: 0, ground: visual.ground }
    const open = this.sources.get(placed)
    if (!open) return undefined
    const { rotation } = open.source
    const frame = await this.decoded(placed, time)
    if (frame instanceof VideoFrame) {
      const image = await open.canvas.drawable(frame)
      return { image, width: frame.displayWidth, height: frame.displayHeight, rotation }
    }
    return frame && { image: frame, width: frame.width, height: frame.height, rotation }
  }

  /** The clip's frame as it was decoded, where that is exactly what a canvas of that size would show. */
  async untouched(placed: PlacedClip, time: number, { width, height }: Size): Promise<VideoFrame | undefined> {
    const { crop, zoom, fade_in = 0, fade_out = 0 } = placed.clip
    const since = time - placed.at
    if (crop || zoom || since < fade_in || placed.dur - since < fade_out) return undefined
    if (this.sources.get(placed)?.source.rotation !== 0) return undefined
    const frame = await this.decoded(placed, time)
    if (!(frame instanceof VideoFrame) || !hasOurColours(frame)) return undefined
    const isWhole = [frame.displayWidth, frame.visibleRect?.width].every(side => side === width)
    return isWhole && [frame.displayHeight, frame.visibleRect?.height].every(side => side === height)
      ? frame
      : undefined
  }

  close(): void {
    for (const open of this.sources.values()) open?.source.close()
  }

  private async decoded(placed: PlacedClip, time: number): Promise<VideoFrame | ImageBitmap | undefined> {
    const { clip, at, from, speed } = placed
    const source = this.sources.get(placed)?.source
    if (!source) return undefined
    const wanted = Math.min(from + Math.max(0, time - at) * speed, source.duration - 0.001)
    return ofClip(clip.src, source.frameAt(wanted))
  }

  private async open(placed: PlacedClip): Promise<void> {
    const { clip, visual, from } = placed
    if (visual.kind !== 'video') return
    let source: VideoSource | undefined
    try {
      source = await visual.open()
      if (from > 0.01) await source.seek(from)
      this.sources.set(placed, { source, canvas: new FrameCanvas() })
    } catch (error) {
      console.warn('a clip could not be opened', error)
      source?.close()
      this.sources.set(placed, null)
      this.unopened.add(clip.src)
    }
  }
}

/**
 * Makes the frames of one video quick to draw. Drawing a frame that the processor has decoded takes the browser five
 * to ten times as long as handing out its pixels and drawing those.
 */
class FrameCanvas {
  private held: { frame: VideoFrame; pixels: ImageData; context: Context } | undefined

  /** Good until the next call. */
  async drawable(frame: VideoFrame): Promise<CanvasImageSource> {
    if (this.held?.frame === frame) return this.held.context.canvas
    const { width = 0, height = 0 } = frame.visibleRect ?? {}
    // Frames of other formats lie in the graphics card, which draws them best. Older browsers convert none.
    if (frame.format !== 'I420' || frame.allocationSize({ format: 'RGBA' }) !== 4 * width * height) return frame
    const { pixels, context } =
      this.held?.pixels.width === width && this.held.pixels.height === height
        ? this.held
        : { pixels: new ImageData(width, height), context: createContext({ width, height }, { alpha: false }) }
    await frame.copyTo(pixels.data, { format: 'RGBA' })
    context.putImageData(pixels, 0, 0)
    this.held = { frame, pixels, context }
    return context.canvas
  }
}
