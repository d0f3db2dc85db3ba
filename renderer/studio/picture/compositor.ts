/*
 * Makes the picture of an edit for one moment. `draw` lets the clip sources open and close for
 * that time, then takes the cheapest way that fits: the decoded frame itself, the canvas as it
 * stands, or a full redraw with clips lowest, then overlays, texts and the subtitle. Canvas,
 * `still` and subtitle layouts carry over between calls, so each draw must finish before the next,
 * and time should move forward, since clips that are over get closed.
 */
import { clamp } from '../../../shared/basics/values'
import type { EditOverlay, EditText } from '../../../shared/studio/edit-spec'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'
import type { FilmPicture } from '../film'
import { drawSubtitle, layOutSubtitle, type SubtitleLayout } from '../words/subtitle'
import { boxOfText, drawTextOverlay } from '../words/text-overlay'
import { anchorBox, type Box, type Context, fillBox, isolated, type Size, wholeOf } from './canvas'
import { ClipPainter } from './clip-painter'
import type { ClipPictures } from './clip-pictures'
import { progressOf } from './easing'
import type { PlacedClip } from './timeline'
import { type Layer, transitionLayers } from './transitions'

/** All that is to be seen in an edit, with the times of the finished video. */
export interface Scene {
  placed: PlacedClip[]
  pictures: ClipPictures
  overlays: LoadedOverlay[]
  texts: EditText[]
  cues: SubtitleCue[]
}

export interface LoadedOverlay extends EditOverlay {
  bitmap: ImageBitmap
}

/** Draws the frames of an edit, one after the other. */
export class Compositor {
  private readonly painter: ClipPainter
  private readonly cueLayouts = new Map<SubtitleCue, SubtitleLayout>()
  /** The clip whose picture fills the canvas and stays as it is. */
  private still: PlacedClip | undefined

  constructor(
    private readonly context: Context,
    private readonly scene: Scene,
  ) {
    this.painter = new ClipPainter(context)
  }

  /** Most frames of most videos are those of a clip: these it answers as they are, without drawing them. */
  async draw(time: number): Promise<FilmPicture> {
    const { context, scene } = this
    // The end is left out: of two texts that meet at 5 seconds, the second alone shows at 5.
    const showing = ({ start, end }: { start: number; end: number }) => start <= time && time < end
    const [overlays, texts, cue] = [
      scene.overlays.filter(showing),
      scene.texts.filter(showing),
      scene.cues.find(showing),
    ]
    // This has to come before frames are asked for: a video clip without an open source yields
    // none.
    await scene.pictures.ready(time)
    const clips = this.clipsAt(time)
    // Anything on top of the clips leaves `alone` undefined, which rules out both shortcuts below.
    const [alone, second] = overlays.length + texts.length > 0 || cue ? [] : clips
    const frame = alone && !second && (await scene.pictures.untouched(alone, time, context.canvas))
    if (frame) return frame
    const still = alone && !second && isStill(alone, time) ? alone : undefined
    // Frames passed on untouched never reach the canvas, so it still holds this clip even if some
    // came in between.
    if (still && still === this.still) return context.canvas
    // Any other drawing resets this, so that a still clip is painted afresh afterwards.
    this.still = still
    await this.drawClips(clips, time)
    for (const overlay of overlays) isolated(context, () => drawOverlay(context, overlay, time))
    for (const text of texts) isolated(context, () => drawTextOverlay(context, text, time))
    if (cue) isolated(context, () => drawSubtitle(context, this.layoutOf(cue)))
    return context.canvas
  }

  /** One, or the two of a transition. */
  private clipsAt(time: number): PlacedClip[] {
    const { placed } = this.scene
    const active = placed.filter(({ at, dur }) => at <= time && time < at + dur)
    // Where no clip covers the time, the last in the list stands in.
    return active.length > 0 ? active.slice(0, 2) : placed.slice(-1)
  }

  private async drawClips(pair: PlacedClip[], time: number): Promise<void> {
    const { context, painter } = this
    const { pictures } = this.scene
    const frames = await Promise.all(pair.map(clip => pictures.frameOf(clip, time)))
    const frame = wholeOf(context.canvas)
    // Hides the previous drawing where a picture is missing or see-through.
    fillBox(context, frame, '#000')
    // Layers are painted in list order, so a white one veils those before it.
    for (const [what, look] of this.layersOf(pair[1], time)) {
      const [clip, picture] = what === 'old' ? [pair[0], frames[0]] : [pair[1], frames[1]]
      if (what === 'white') fillBox(context, frame, `rgba(255,255,255,${look?.alpha?.toFixed(4)})`)
      else if (clip && picture) painter.draw(clip, picture, time, look)
    }
  }

  /** Where a line stands for all its time: clear of every text and picture that appears meanwhile. */
  private layoutOf(cue: SubtitleCue): SubtitleLayout {
    const { context, scene } = this
    const known = this.cueLayouts.get(cue)
    if (known) return known
    // Touching is not overlapping: a cue from 2 to 4 ignores a text that starts at 4.
    const meanwhile = ({ start, end }: { start: number; end: number }) => start < cue.end && cue.start < end
    const pictures = scene.overlays.filter(meanwhile).map(overlay => boxOfOverlay(context.canvas, overlay))
    // Beside a text the line would be read as a part of it.
    const texts = scene.texts
      .filter(meanwhile)
      .map(text => ({ ...boxOfText(context, text), x: 0, width: context.canvas.width }))
    const layout = layOutSubtitle(context, cue.text, [...pictures, ...texts])
    this.cueLayouts.set(cue, layout)
    return layout
  }

  private layersOf(coming: PlacedClip | undefined, time: number): Layer[] {
    // A clip on its own counts as the old one and gets no special look.
    if (!coming) return [['old']]
    const { type = 'crossfade', d = 0 } = coming.tin ?? {}
    // The transition starts with the coming clip: if that begins at 10, time 10.5 is half a second
    // into `d`.
    return transitionLayers(type, progressOf(time - coming.at, d), this.context.canvas)
  }
}

function isStill({ clip, visual, at, dur }: PlacedClip, time: number): boolean {
  const { zoom, fade_in = 0, fade_out = 0 } = clip
  // A fade changes the picture from frame to frame. An image shown for 5 seconds with fades of 1
  // is still from 1 to 4.
  return visual.kind === 'image' && !zoom && time - at >= fade_in && at + dur - time >= fade_out
}

export function widthOfOverlay(frame: Size, { width: share = 0.18 }: EditOverlay): number {
  // On a frame 1920 wide the default gives 345.6 pixels, and a share above 1 is held at the full
  // width.
  return frame.width * clamp(share, 0.02, 1)
}

function boxOfOverlay(frame: Size, overlay: LoadedOverlay): Box {
  const { bitmap, position = 'top-right' } = overlay
  const width = widthOfOverlay(frame, overlay)
  const size = { width, height: (width * bitmap.height) / bitmap.width }
  // The margin is a twentieth of the shorter side, 54 pixels at 1920×1080.
  return anchorBox(position, frame, size, 0.05 * Math.min(frame.width, frame.height))
}

function drawOverlay(context: Context, overlay: LoadedOverlay, time: number): void {
  const { bitmap, start, end, opacity = 1 } = overlay
  const { x, y, width, height } = boxOfOverlay(context.canvas, overlay)
  // A fade takes at most a quarter of the time shown: 0.8 seconds give 0.2 instead of 0.3.
  const fade = Math.min(0.3, (end - start) / 4)
  // The nearer end counts, so one expression fades both in and out.
  context.globalAlpha = clamp(opacity, 0, 1) * progressOf(Math.min(time - start, end - time), fade)
  context.drawImage(bitmap, x, y, width, height)
}
