import { clamp } from '../../../shared/basics/values'
import type { EditClip, VideoTransition } from '../../../shared/studio/edit-spec'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'
import type { VideoSource } from '../codecs/video-source'
import type { Size } from './canvas'

/** A clip's source, once it has been looked into. */
export type ClipVisual = ImageVisual | VideoVisual

export interface ImageVisual extends Size {
  kind: 'image'
  bitmap: ImageBitmap
  /** The colour on which a picture that one sees through can be seen. */
  ground?: string
}

export interface VideoVisual extends Size {
  kind: 'video'
  /** Seconds. */
  duration: number
  open(): Promise<VideoSource>
  cut?: VideoSource['cut']
}

export interface LoadedClip {
  clip: EditClip
  visual: ClipVisual
}

/** Times are seconds. */
export interface PlacedClip extends LoadedClip {
  /** When it begins in the finished video. */
  at: number
  dur: number
  /** When it begins in its source. */
  from: number
  speed: number
  /** The transitions by which it comes, and goes. */
  tin?: PlacedTransition
  tout?: PlacedTransition
}

export interface PlacedTransition {
  type: VideoTransition
  d: number
}

export interface Timeline {
  placed: PlacedClip[]
  total: number
}

const shortest = 0.05

/**
 * Places the clips one after the other. A transition takes at most half of both its clips, so no more than two ever
 * overlap.
 */
export function placeClips(clips: LoadedClip[]): Timeline {
  const placed: PlacedClip[] = []
  let total = 0
  for (const loaded of clips) {
    const part = usedPart(loaded)
    const previous = placed.at(-1)
    const tin = previous && transitionOf(previous, part.dur)
    if (previous) previous.tout = tin
    const at = total - (tin?.d ?? 0)
    placed.push({ ...loaded, ...part, at, tin })
    total = at + part.dur
  }
  return { placed, total }
}

function usedPart({ clip, visual }: LoadedClip): Pick<PlacedClip, 'from' | 'dur' | 'speed'> {
  if (visual.kind === 'image') return { from: 0, dur: clamp(clip.duration ?? 3, 0.2, 600), speed: 1 }
  const { duration } = visual
  const { src, start = 0, end = duration } = clip
  if (duration > 0 && Math.max(0, start) >= Math.min(end, duration)) {
    const length = `the video is ${duration.toFixed(1)} s long`
    throw new Error(`${src}: there is nothing from ${start} s to ${end} s (both are times in the source; ${length})`)
  }
  const speed = clamp(clip.speed ?? 1, 0.25, 4)
  const from = clamp(start, 0, duration - shortest)
  const to = clamp(end, from + shortest, duration)
  return { from, dur: (to - from) / speed, speed }
}

function transitionOf({ clip: { transition }, dur }: PlacedClip, nextDur: number): PlacedTransition | undefined {
  const d = Math.min(transition?.duration ?? 0, dur / 2, nextDur / 2, 3)
  return transition && d > 0.02 ? { type: transition.type, d } : undefined
}

/** The lines on the finished video. Those that have the times of a `source` follow its clips, cut or sped up. */
export function cuesOnTimeline(given: SubtitleCue[], source: string | undefined, placed: PlacedClip[]): SubtitleCue[] {
  const cues = given.filter(({ start, end, text }) => end > start && text.trim())
  if (source === undefined) return cues
  return placed
    .filter(({ clip }) => clip.src === source)
    .flatMap(({ at, dur, from, speed }) =>
      cues.flatMap(cue => {
        const [start, end] = [Math.max(cue.start, from), Math.min(cue.end, from + dur * speed)]
        if (end - start <= shortest) return []
        return [{ start: at + (start - from) / speed, end: at + (end - from) / speed, text: cue.text }]
      }),
    )
    .sort((a, b) => a.start - b.start)
}
