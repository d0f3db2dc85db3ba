import type { Bytes } from '../../../shared/studio/bytes'
import type { EditClip, EditOverlay, EditSpec } from '../../../shared/studio/edit-spec'
import type { EditJob, StudioFile } from '../../../shared/studio/jobs'
import { clamp } from '../../../shared/values'
import { readUsed, type Stretch } from '../../media/read-used'
import { MovingPicture } from '../codecs/moving-picture'
import { openVideoSource } from '../codecs/open-video'
import type { LoadedOverlay } from '../picture/compositor'
import { ofClip } from '../picture/of-clip'
import type { ClipVisual, LoadedClip } from '../picture/timeline'
import type { RunningJob } from '../running-job'

interface Source extends StudioFile {
  bytes: Bytes
}

/** The files of an edit. Each is read and looked into once, however often it is used. */
export class Footage {
  /** The keys of videos whose sound the browser can't decode. Their clips are silent. */
  readonly unheard = new Set<string>()
  private readonly sources = new Map<string, Source>()
  private readonly visuals = new Map<string, ClipVisual>()

  constructor(private readonly run: RunningJob) {}

  async read({ spec, files }: EditJob): Promise<void> {
    const { clips, overlays, music } = spec
    const keys = new Set([...clips, ...overlays, ...(music ? [music] : [])].map(({ src }) => src))
    for (const key of keys) {
      this.run.checkCancel()
      this.run.progress('load', this.sources.size, keys.size)
      const { name = key, type = '', size = 0 } = files[key] ?? {}
      const read = async (part?: { start: number; end: number }) => {
        const bytes = await this.run.read(key, part)
        if (!bytes) throw new Error(`file not found: ${name}`)
        return bytes
      }
      const used = size > mostReadWhole && usedOf(key, spec)
      this.sources.set(key, { name, type, size, bytes: (used && (await readUsed(size, read, used))) || (await read()) })
    }
  }

  source(key: string): Source {
    const source = this.sources.get(key)
    if (!source) throw new Error(`file not found: ${key}`)
    return source
  }

  async loadClips(clips: EditClip[]): Promise<LoadedClip[]> {
    const loaded: LoadedClip[] = []
    for (const clip of clips) {
      this.run.checkCancel()
      loaded.push({ clip, visual: repeated(await this.visualOf(clip.src, clip.kind), clip) })
    }
    return loaded
  }

  /** The overlays without those that can't be decoded. */
  async loadOverlays(overlays: EditOverlay[]): Promise<LoadedOverlay[]> {
    const loaded: LoadedOverlay[] = []
    for (const overlay of overlays) {
      const visual = await this.visualOf(overlay.src, 'overlay').catch(() => undefined)
      if (visual?.kind === 'image') loaded.push({ ...overlay, bitmap: visual.bitmap })
    }
    return loaded
  }

  close(): void {
    for (const visual of this.visuals.values()) if (visual.kind === 'image') visual.bitmap.close()
  }

  private async visualOf(key: string, use: keyof typeof looks): Promise<ClipVisual> {
    const name = `${use} ${key}`
    const visual = this.visuals.get(name) ?? (await ofClip(key, looks[use](this.source(key))))
    this.visuals.set(name, visual)
    return visual
  }
}

/** Of a larger video, only what is used is read. */
const mostReadWhole = 16 * 2 ** 20

/** The stretches of a video that are seen. Nothing when it may be needed whole. */
function usedOf(key: string, { clips, music }: EditSpec): Stretch[] | undefined {
  const uses = clips.filter(({ src }) => src === key)
  if (music?.src === key || uses.some(({ kind }) => kind !== 'video')) return undefined
  return uses.map(({ start = 0, end = Number.POSITIVE_INFINITY }) => ({ start, end: Math.max(start, end) }))
}

const looks = { image: probePicture, video: probeVideo, overlay: decodePicture }

/** A picture that moves is as good as a video. */
async function probePicture(source: Source): Promise<ClipVisual> {
  const open = () => MovingPicture.open(source.bytes, source.type)
  const moving = await open().catch(() => null)
  if (!moving) return decodePicture(source)
  moving.close()
  const { width, height, round } = moving
  return { kind: 'video', open, width, height, duration: Math.max(0.2, round) }
}

/** A picture that moves begins again until its time is over. */
function repeated(visual: ClipVisual, { kind, duration }: EditClip): ClipVisual {
  if (kind !== 'image' || visual.kind !== 'video' || duration === undefined) return visual
  return { ...visual, duration: clamp(duration, 0.2, 600) }
}

async function decodePicture({ bytes, type }: Source): Promise<ClipVisual> {
  const bitmap = await createImageBitmap(new Blob([bytes], { type: type || 'image/png' }))
  return { kind: 'image', bitmap, width: bitmap.width, height: bitmap.height }
}

async function probeVideo({ bytes, type }: Source): Promise<ClipVisual> {
  const open = () => openVideoSource(bytes, type)
  const source = await open()
  source.close()
  const { width, height, duration } = source
  const cut = source.cut?.bind(source)
  return { kind: 'video', open, cut, width, height, duration }
}
