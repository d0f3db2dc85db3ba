/*
 * Runs generated tones and hand-set peaks through stretching, mixing and limiting, then measures
 * the samples. Tones have strength 0.5, so doubled readings give 1 for full level.
 */
import { expect, test } from 'vitest'
import { strengthOf } from '../../../tests/media/ffmpeg'
import { limitPeaks } from './dynamics'
import { type MusicBed, mixAudio } from './mix-audio'
import { type Stereo, samplesIn, silence } from './stereo'
import { timeStretch } from './time-stretch'

function sine(hertz: number, seconds: number): Stereo {
  const wave = Float32Array.from(
    { length: samplesIn(seconds) },
    (_, i) => 0.5 * Math.sin((2 * Math.PI * hertz * i) / 48_000),
  )
  return [wave, wave.slice()]
}

/** A click is a step far larger than those of the tone. */
const largestStep = (sound: Float32Array) =>
  sound.reduce((most, sample, i) => Math.max(most, Math.abs(sample - (sound[i - 1] ?? sample))), 0)

test.each([0.25, 0.8, 1.5, 4])('at speed %s a tone keeps its pitch and its strength', speed => {
  const [left] = timeStretch(sine(330, 2), speed)
  expect(left.length).toBe(Math.floor(96_000 / speed))
  expect(strengthOf(left, 330, 0.2)).toBeCloseTo(0.5, 1)
  // The ends are left out: the first window's faint start is muted, and the last pieces run out of
  // input. A 330 Hz tone itself steps by at most about 0.022.
  expect(largestStep(left.subarray(480, -4800))).toBeLessThan(0.03)
})

test('music loops without a click, or ends where it does, and too little of it is no sound', () => {
  const bed: MusicBed = {
    pcm: sine(333, 0.75),
    volume: 1,
    at: 0.5,
    end: 3,
    fadeIn: 0,
    fadeOut: 0.1,
    loop: true,
    duck: true,
  }
  const levels = (sound = new Float32Array()) =>
    [0.3, 0.6, 1.4, 2.7, 3.2].map(time => Math.round(2 * strengthOf(sound, 333, time)))
  // 0.75 s holds 249.75 waves, so bare repetition would jump; the seam has to hide that. Without
  // clips, `duck` has no effect.
  const [looped = new Float32Array()] = mixAudio([], bed, 4) ?? []
  expect(levels(new Float32Array(looped))).toEqual([0, 1, 1, 1, 0])
  expect(largestStep(looped.subarray(samplesIn(0.51)))).toBeLessThan(0.03)
  expect(levels(new Float32Array(mixAudio([], { ...bed, loop: false }, 4)?.[0] ?? []))).toEqual([0, 1, 0, 0, 0])
  // 0.1 s is 4800 samples, below the minimum of two seams, 7680.
  expect(mixAudio([], { ...bed, pcm: sine(333, 0.1) }, 4)).toBeUndefined()
})

test('the sound is turned down just before a peak, and recovers slowly', () => {
  const mix = silence(48_000)
  mix[0].fill(0.5)
  mix[1].set([1.9, 0, 0, -3.8, 1], 1000)
  limitPeaks(mix)
  // The left channel is a constant 0.5, so doubling it reads the gain. Peaks at 1000 and 1003 act
  // 192 samples early; 3840 samples after the second, 1 − 0.75 / e ≈ 0.724.
  const gains = [807, 808, 811, 1003, 1003 + 3840, 47_999].map(at => 2 * (mix[0][at] ?? 0))
  expect(gains).toEqual([1, 0.5, 0.25, 0.25, 0.724, 1].map(gain => expect.closeTo(gain, 2)))
  expect(Math.max(...mix[1].map(Math.abs))).toBeCloseTo(0.95, 5)
})
