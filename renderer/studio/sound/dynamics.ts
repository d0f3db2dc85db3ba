import { approachRate, type Stereo, samplesIn } from './stereo'

const ducking = { block: samplesIn(0.02), loud: 0.02, gain: 0.3, down: approachRate(0.12), up: approachRate(0.5) }
const limiter = { ceiling: 0.95, lookAhead: samplesIn(0.004), release: approachRate(0.08) }

/** A gain for every sample of that span: low while the sound is loud there. */
export function duckEnvelope([left, right]: Stereo, start: number, end: number): Float32Array {
  const envelope = new Float32Array(Math.max(0, end - start))
  let gain = 1
  for (let from = start; from < end; from += ducking.block) {
    const to = Math.min(end, from + ducking.block)
    let energy = 0
    for (let i = from; i < to; i++) energy += (left[i] ?? 0) ** 2 + (right[i] ?? 0) ** 2
    const target = Math.sqrt(energy / (2 * (to - from))) > ducking.loud ? ducking.gain : 1
    for (let i = from; i < to; i++) {
      gain += (target - gain) * (target < gain ? ducking.down : ducking.up)
      envelope[i - start] = gain
    }
  }
  return envelope
}

/** Turns the sound down just before a peak that would clip, and slowly up again. */
export function limitPeaks([left, right]: Stereo): void {
  const { ceiling, lookAhead, release } = limiter
  // The peaks ahead that no higher one follows: so the first is the highest, and one pass does it.
  const peaks: { at: number; gain: number }[] = []
  let gain = 1
  for (let at = -lookAhead; at < left.length; at++) {
    const ahead = at + lookAhead
    const peak = ahead < left.length ? Math.max(Math.abs(left[ahead] ?? 0), Math.abs(right[ahead] ?? 0)) : 0
    if (peak > ceiling) {
      while ((peaks.at(-1)?.gain ?? 0) >= ceiling / peak) peaks.pop()
      peaks.push({ at: ahead, gain: ceiling / peak })
    }
    if (peaks[0] && peaks[0].at < at) peaks.shift()
    if (at < 0) continue
    const needed = peaks[0]?.gain ?? 1
    gain = needed < gain ? needed : gain + (needed - gain) * release
    left[at] = (left[at] ?? 0) * gain
    right[at] = (right[at] ?? 0) * gain
  }
}
