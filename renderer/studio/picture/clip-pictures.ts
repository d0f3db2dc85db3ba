import type { VideoSource } from '../codecs/video-source'
import type { ClipPicture } from './clip-painter'
import { FrameCanvas } from './frame-canvas'
import { ofClip } from './of-clip'
import type { PlacedClip } from './timeline'

/** A clip is opened this many seconds before it begins. */
const openAhead = 0.5

/** The pictures of an edit's clips, as time goes on. Only the clips around that time hold a decoder. */
export class ClipPictures {
  /** The keys of the sources that failed to open. Their clips have no pictures. */
  readonly unopened = new Set<string>()
  /** Null for a clip that has had its turn. */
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
    const { clip, visual, at, from, speed } = placed
    if (visual.kind === 'image')
      return { image: visual.bitmap, width: visual.width, height: visual.height, rotation: 0 }
    const open = this.sources.get(placed)
    if (!open) return undefined
    const { source, canvas } = open
    const { rotation, duration } = source
    const wanted = Math.min(from + Math.max(0, time - at) * speed, duration - 0.001)
    const frame = await ofClip(clip.src, source.frameAt(wanted))
    if (frame instanceof VideoFrame) {
      return { image: await canvas.drawable(frame), width: frame.displayWidth, height: frame.displayHeight, rotation }
    }
    return frame && { image: frame, width: frame.width, height: frame.height, rotation }
  }

  close(): void {
    for (const open of this.sources.values()) open?.source.close()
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
