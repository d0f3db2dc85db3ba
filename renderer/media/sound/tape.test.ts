/*
 * Feeds sine tones to a Tape and compares what it gives with the formula of the same wave, or with
 * silence.
 */
import { expect, test } from 'vitest'
import { Tape } from './tape'

/** A packet of a tone that goes on from one to the next. */
const packet = (rate: number, time: number, length: number, hertz = 440) =>
  Float32Array.from({ length }, (_, i) => 0.5 * Math.sin(2 * Math.PI * hertz * (time + i / rate)))

test.each([
  [44_100, 48_000],
  [48_000, 16_000],
  [11_025, 48_000],
  [48_000, 48_000],
])('sound of %i samples a second keeps its pitch, strength and place at %i', (from, to) => {
  const tape = new Tape({ rate: to, channels: 1 }, 1, 2)
  // Three seconds go in for a tape of the middle one, so its edges have sound on both sides.
  for (let i = 0; i < 3 * from; i += 1000) {
    // A file that counts in milliseconds.
    const time = Math.round((1000 * i) / from) / 1000
    // The wave follows the exact time, while the tape is told the rounded one: 0.023 for 0.022676.
    // That is within `trifle`, so the run goes on.
    tape.put([packet(from, i / from, Math.min(1000, 3 * from - i))], from, time)
  }
  const [samples = new Float32Array()] = tape.end(0)
  const error = samples.map((sample, i) => Math.abs(sample - 0.5 * Math.sin(2 * Math.PI * 440 * (1 + i / to))))
  expect([samples.length, Math.max(...error)]).toEqual([to, expect.closeTo(0, 2)])
})

test('pitches that the new rate cannot hold are gone', () => {
  const tape = new Tape({ rate: 16_000, channels: 1 }, 0, 1)
  // 16000 samples a second hold pitches up to 8000 hertz, so 12000 must vanish.
  tape.put([packet(48_000, 0, 48_000, 12_000)], 48_000, 0)
  expect(Math.max(...(tape.end(0)[0]?.subarray(100, -100) ?? [1]))).toBeLessThan(0.001)
})
