/** Left and right, of the same length. Full scale is ±1. */
export type Stereo = readonly [Float32Array, Float32Array]

export const sampleRate = 48_000

export function samplesIn(seconds: number): number {
  return Math.round(seconds * sampleRate)
}

export function silence(length: number): Stereo {
  return [new Float32Array(length), new Float32Array(length)]
}

/** How far a value moves towards its goal with each sample, to get most of the way in that time. */
export function approachRate(seconds: number): number {
  return 1 - Math.exp(-1 / (seconds * sampleRate))
}
