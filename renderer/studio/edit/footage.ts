import type { Bytes } from '../../../shared/basics/bytes'
import { clamp, messageOf } from '../../../shared/basics/values'
import type { EditClip, EditOverlay, EditSpec } from '../../../shared/studio/edit-spec'
import type { EditJob, StudioFile } from '../../../shared/studio/jobs'
import { readUsed, type Stretch } from '../../media/read-used'
import { MovingPicture } from '../codecs/moving-picture'
import { openVideoSource } from '../codecs/open-video'
import { createContext, type Size } from '../picture/canvas'
import { croppedBy } from '../picture/clip-painter'
import { type LoadedOverlay, widthOfOverlay } from '../picture/compositor'
import { ofClip } from '../picture/of-clip'
import type { ClipVisual, ImageVisual, LoadedClip } from '../picture/timeline'
import type { RunningJob } from '../running-job'
import { outputSize } from './output-size'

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

  /** Throws once for all that can't be opened: among many photos, the user needn't look for them one by one. */
  async loadClips({ clips, output }: EditSpec): Promise<LoadedClip[]> {
    const loaded: LoadedClip[] = []
    const failures = new Set<string>()
    for (const clip of clips) {
      this.run.checkCancel()
      const part = croppedBy(clip.crop)
      const scaleOf = (picture: Size) => {
        const frame = outputSize(output, loaded[0]?.visual ?? { ...picture, kind: 'image' })
        return Math.max(frame.width / (part.width * picture.width), frame.height / (part.height * picture.height))
      }
      try {
        const visual = await this.visualOf(clip.src, clip.kind, scaleOf, `${part.width}×${part.height}`)
        loaded.push({ clip, visual: repeated(visual, clip) })
      } catch (error) {
        failures.add(messageOf(error))
      }
    }
    if (failures.size > 0) throw new Error([...failures].join('; '))
    return loaded
  }

  async loadOverlays(overlays: EditOverlay[], frame: Size): Promise<LoadedOverlay[]> {
    const loaded: LoadedOverlay[] = []
    for (const overlay of overlays) {
      const width = widthOfOverlay(frame, overlay)
      const scaleOf = (picture: Size) => width / picture.width
      const visual = await this.visualOf(overlay.src, 'overlay', scaleOf, `${width}`)
      if (visual.kind === 'image') loaded.push({ ...overlay, bitmap: visual.bitmap })
    }
    return loaded
  }

  close(): void {
    for (const visual of this.visuals.values()) if (visual.kind === 'image') visual.bitmap.close()
  }

  /** `size`: pictures of the same are shared. */
  private async visualOf(key: string, use: keyof typeof looks, scaleOf: ScaleOf, size: string): Promise<ClipVisual> {
    const name = use === 'video' ? key : `${use} ${key} ${size}`
    const visual = this.visuals.get(name) ?? (await ofClip(key, looks[use](this.source(key), scaleOf)))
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

/** How large a picture of that size will be drawn, as a factor. */
type ScaleOf = (picture: Size) => number

const looks = { image: probePicture, video: probeVideo, overlay: decodePicture }

/** A picture that moves is as good as a video. */
async function probePicture(source: Source, scaleOf: ScaleOf): Promise<ClipVisual> {
  const open = () => MovingPicture.open(source.bytes, source.type)
  const moving = await open().catch(() => null)
  if (!moving) {
    const picture = await decodePicture(source, scaleOf)
    return { ...picture, ground: groundOf(picture.bitmap) }
  }
  moving.close()
  const { width, height, round } = moving
  return { kind: 'video', open, width, height, duration: Math.max(0.2, round) }
}

/** Most logos are made for white paper: on the black of a frame they would not be seen. */
function groundOf(picture: ImageBitmap): string | undefined {
  const side = 48
  const context = createContext({ width: side, height: side }, { willReadFrequently: true })
  context.drawImage(picture, 0, 0, side, side)
  const { data } = context.getImageData(0, 0, side, side)
  let [seen, light] = [0, 0]
  for (let at = 0; at < data.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = data.subarray(at, at + 4)
    seen += alpha / 255
    light += ((0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255) * (alpha / 255)
  }
  if (seen > 0.97 * side * side) return undefined
  return light > 0.6 * seen ? '#000000' : '#ffffff'
}

/** A picture that moves begins again until its time is over. */
function repeated(visual: ClipVisual, { kind, duration }: EditClip): ClipVisual {
  if (kind !== 'image' || visual.kind !== 'video' || duration === undefined) return visual
  return { ...visual, duration: clamp(duration, 0.2, 600) }
}

/** Pictures drift a little closer while they are shown. */
const roomToZoom = 1.1

/** A photo has many times the pixels of a frame. All of them would take gigabytes, and be gone through for each frame. */
async function decodePicture({ bytes, type }: Source, scaleOf: ScaleOf): Promise<ImageVisual> {
  if (type === 'image/svg+xml') return drawSvg(bytes, scaleOf)
  const whole = await createImageBitmap(new Blob([bytes], { type: type || 'image/png' }))
  const { width, height } = whole
  const scale = scaleOf(whole) * roomToZoom
  if (scale >= 1) return { kind: 'image', bitmap: whole, width, height }
  const [resizeWidth, resizeHeight] = [Math.ceil(width * scale), Math.ceil(height * scale)]
  const bitmap = await createImageBitmap(whole, { resizeWidth, resizeHeight, resizeQuality: 'high' })
  whole.close()
  return { kind: 'image', bitmap, width, height }
}

/** As large as it will be seen, so that a logo stays sharp. */
async function drawSvg(bytes: Bytes, scaleOf: ScaleOf): Promise<ImageVisual> {
  const picture = new Image()
  // From a blob, some drawings could not be put on a canvas that is read again.
  picture.src = `data:image/svg+xml,${encodeURIComponent(new TextDecoder().decode(bytes))}`
  await picture.decode()
  const [width, height] = [picture.naturalWidth || 1200, picture.naturalHeight || 900]
  const scale = Math.min(scaleOf({ width, height }) * roomToZoom, 4096 / Math.max(width, height))
  const context = createContext({ width: Math.ceil(width * scale), height: Math.ceil(height * scale) })
  context.drawImage(picture, 0, 0, context.canvas.width, context.canvas.height)
  return { kind: 'image', bitmap: context.canvas.transferToImageBitmap(), width, height }
}

async function probeVideo({ bytes, type }: Source): Promise<ClipVisual> {
  const open = () => openVideoSource(bytes, type)
  const source = await open()
  source.close()
  const { width, height, duration } = source
  const cut = source.cut?.bind(source)
  return { kind: 'video', open, cut, width, height, duration }
}
