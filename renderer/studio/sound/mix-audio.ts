import { duckEnvelope, limitPeaks } from './dynamics'
import { type Stereo, samplesIn, silence } from './stereo'
import { timeStretch } from './time-stretch'

/** Times are seconds. */
export interface ClipSound {
  /** The stretch of its source that is used. */
  pcm: Stereo
  speed: number
  volume: number
  /** When it begins in the finished video. */
  at: number
  dur: number
  fadeIn: number
  fadeOut: number
  /** The transitions by which it comes and goes. */
  xIn: number
  xOut: number
}

export interface MusicBed {
  /** From where it begins on, as much as is needed. */
  pcm: Stereo
  volume: number
  /** When it begins in the finished video. */
  at: number
  end: number
  fadeIn: number
  fadeOut: number
  loop: boolean
  duck: boolean
}

/** The end of looped music runs into its beginning for this many seconds. */
export const loopSeam = 0.08
const seam = samplesIn(loopSeam)

/** The sound of the whole video. Nothing when there is none. */
export function mixAudio(clips: ClipSound[], music: MusicBed | undefined, total: number): Stereo | undefined {
  if (clips.length === 0 && !music) return undefined
  const mix = silence(Math.max(1, samplesIn(total)))
  const withClips = clips.map(clip => addClip(mix, clip)).includes(true)
  const withMusic = music && addMusic(mix, music, music.duck && withClips)
  if (!withClips && !withMusic) return undefined
  limitPeaks(mix)
  return mix
}

/** Answers whether there was anything to add. */
function addClip([mixLeft, mixRight]: Stereo, clip: ClipSound): boolean {
  if (clip.pcm[0].length < 16) return false
  const [left, right] = timeStretch(clip.pcm, clip.speed)
  const start = samplesIn(clip.at)
  const count = Math.min(left.length, samplesIn(clip.dur), mixLeft.length - start)
  const [fadeIn = 0, fadeOut = 0, xIn = 0, xOut = 0] = [clip.fadeIn, clip.fadeOut, clip.xIn, clip.xOut].map(samplesIn)
  for (let i = 0; i < count; i++) {
    const fades = ramp(i, fadeIn) * ramp(count - i, fadeOut)
    const gain = clip.volume * fades * equalPower(i, xIn) * equalPower(count - i, xOut)
    mixLeft[start + i] = (mixLeft[start + i] ?? 0) + (left[i] ?? 0) * gain
    mixRight[start + i] = (mixRight[start + i] ?? 0) + (right[i] ?? 0) * gain
  }
  return true
}

function addMusic(mix: Stereo, music: MusicBed, duck: boolean): boolean {
  const [start, end] = [samplesIn(music.at), Math.min(mix[0].length, samplesIn(music.end))]
  const [span, available] = [end - start, music.pcm[0].length]
  if (span <= 0 || available <= 2 * seam) return false
  const envelope = duck ? duckEnvelope(mix, start, end) : undefined
  const [fadeIn, fadeOut] = [samplesIn(music.fadeIn), samplesIn(music.fadeOut)]
  const [count, period] = music.loop ? [span, available - seam] : [Math.min(span, available), available]
  for (const channel of [0, 1] as const) {
    const [into, samples] = [mix[channel], music.pcm[channel]]
    for (let i = 0; i < count; i++) {
      const place = i % period
      const begun = i < period ? 1 : ramp(place, seam)
      const tail = begun < 1 ? (samples[place + period] ?? 0) * (1 - begun) : 0
      const gain = music.volume * ramp(i, fadeIn) * ramp(span - i, fadeOut) * (envelope?.[i] ?? 1)
      into[start + i] = (into[start + i] ?? 0) + ((samples[place] ?? 0) * begun + tail) * gain
    }
  }
  return true
}

/** The volume near an edge: from 0 to 1 within `length` samples. */
function ramp(distance: number, length: number): number {
  return distance < length ? distance / length : 1
}

/** Two sounds that cross like this are as loud together as each alone. */
function equalPower(distance: number, length: number): number {
  return distance < length ? Math.sin((distance / length) * (Math.PI / 2)) : 1
}
