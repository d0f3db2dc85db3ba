/** Where people speak in a sound. It is told by loudness alone: loud music counts as speech. */
import { encodeWav, samplesIn } from '../media/wav'

export interface SpeechChunks {
  /** In the order of time. */
  chunks: SpeechChunk[]
  /** Of the whole sound, in seconds. */
  duration: number
  /** Whether the file has any sound. */
  audio: boolean
}

export interface SpeechChunk {
  /** Seconds from the file's beginning. */
  start: number
  end: number
  wav: Uint8Array
}

/** Samples a second: what recognisers listen to. */
export const speechRate = 16_000

/** All else counts in frames of 20 ms. */
const frameLength = 320
const framesPerSecond = speechRate / frameLength
/** Words fade out: so many frames after a loud one still belong to it. */
const hangover = 12
/** A shorter pause does not end a stretch. */
const shortestGap = 18
const shortestStretch = 12
const padding = 6

/** Frames from the first up to, and without, the second. */
type Stretch = [first: number, end: number]

/** The stretches of speech in mono samples at `speechRate`, none longer than `most` seconds without its padding. */
export function speechChunksOf(samples: Float32Array, most = 7): SpeechChunk[] {
  const energies = frameEnergies(samples)
  const pieces = loudStretches(energies).flatMap(stretch => splitStretch(stretch, energies, most))
  return pieces.flatMap(([first, end], i) => {
    const from = Math.max(pieces[i - 1]?.[1] ?? 0, first - padding) * frameLength
    const to = Math.min(pieces[i + 1]?.[0] ?? energies.length, end + padding) * frameLength
    if (to - from < speechRate / 4) return []
    return { start: from / speechRate, end: to / speechRate, wav: encodeWav(samples.subarray(from, to), speechRate) }
  })
}

/** All samples, in pieces of at most `most` seconds that meet at quiet moments. */
export function cutAtPauses(samples: Float32Array, most: number): Float32Array[] {
  const energies = frameEnergies(samples)
  const starts = splitStretch([0, energies.length], energies, most).map(([first]) => first * frameLength)
  return starts.map((start, i) => samples.subarray(start, starts[i + 1]))
}

/** A recording of ours, in pieces of at most `most` seconds. */
export function cutRecording(wav: Uint8Array, most: number): { wav: Uint8Array; seconds: number }[] {
  return cutAtPauses(samplesIn(wav), most).map(samples => ({
    wav: encodeWav(samples, speechRate),
    seconds: samples.length / speechRate,
  }))
}

/** What was heard in the pieces of a sound. Chinese and Japanese are written without blanks. */
export function joinedTexts(texts: string[]): string {
  const unspaced = /[\u3000-\u9fff\uff00-\uffef]/
  return texts.reduce((all, text) => {
    const gap = unspaced.test(all.slice(-1)) || unspaced.test(text.slice(0, 1)) ? '' : ' '
    return (all + gap + text).trim()
  }, '')
}

/** In dB. */
function frameEnergies(samples: Float32Array): Float64Array {
  const energies = new Float64Array(Math.floor(samples.length / frameLength))
  for (let frame = 0; frame < energies.length; frame++) {
    let sum = 0
    for (let i = frame * frameLength; i < (frame + 1) * frameLength; i++) sum += (samples[i] ?? 0) ** 2
    energies[frame] = 10 * Math.log10(sum / frameLength + 1e-10)
  }
  return energies
}

/** What is loud depends on the sound's own quiet and loud moments. Nothing is, where nothing stands out. */
function thresholdOf(energies: Float64Array): number {
  const sorted = energies.toSorted()
  const [floor = -100, peak = -100] = [0.15, 0.98].map(rank => sorted[Math.floor(rank * sorted.length)])
  if (peak < -48 || peak - floor < 8) return Number.POSITIVE_INFINITY
  return Math.max(floor + Math.min(14, 0.35 * (peak - floor)), -52)
}

function loudStretches(energies: Float64Array): Stretch[] {
  const threshold = thresholdOf(energies)
  const stretches: Stretch[] = []
  energies.forEach((energy, frame) => {
    if (energy <= threshold) return
    const end = Math.min(frame + 1 + hangover, energies.length)
    const last = stretches.at(-1)
    if (last && frame - last[1] < shortestGap) last[1] = end
    else stretches.push([frame, end])
  })
  return stretches.filter(([first, end]) => end - first >= shortestStretch)
}

function splitStretch([first, end]: Stretch, energies: Float64Array, most: number): Stretch[] {
  const longest = Math.max(1, Math.round(most * framesPerSecond))
  const shortest = Math.max(1, Math.round(0.4 * longest))
  const pieces: Stretch[] = []
  let start = first
  while (end - start > longest) {
    const cut = quietestFrame(energies, start + shortest, start + longest)
    pieces.push([start, cut])
    start = cut
  }
  return [...pieces, [start, end]]
}

/** Judged with three neighbours on each side: a single quiet frame may lie inside a word. */
function quietestFrame(energies: Float64Array, first: number, end: number): number {
  let quietest = { frame: first, sum: Number.POSITIVE_INFINITY }
  for (let frame = first; frame < end; frame++) {
    let sum = 0
    for (let i = frame - 3; i <= frame + 3; i++) sum += energies[Math.min(Math.max(i, 0), energies.length - 1)] ?? 0
    if (sum < quietest.sum) quietest = { frame, sum }
  }
  return quietest.frame
}
