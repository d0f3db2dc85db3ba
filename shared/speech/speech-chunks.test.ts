/*
 * Checks the cutting of sound by loudness. Each row builds a tone from seconds and loudness, cuts
 * it, and compares the spans as text and the WAV sizes with them. A second test cuts at pauses and
 * expects every sample back.
 */
import { expect, test } from 'vitest'
import { cutAtPauses, speechChunksOf, speechRate } from './speech-chunks'

type Piece = [seconds: number, loudness: number]

function sound(...pieces: Piece[]): Float32Array {
  return Float32Array.from(
    pieces.flatMap(([seconds, loudness]) =>
      Array.from({ length: Math.round(seconds * speechRate) }, (_, i) => loudness * Math.sin((i * Math.PI) / 20)),
    ),
  )
}

const voice = (seconds: number): Piece => [seconds, 0.3]
const quiet = (seconds: number): Piece => [seconds, 0.001]
const breath: Piece = [0.14, 0.05]

// A pause of 0.58 s is 29 frames. 12 of them still belong to the word before, and the 17 left are
// fewer than the 18 that split. With 0.6 s, 18 are left.
test.each<[string, Piece[], string]>([
  ['nothing at all', [], ''],
  ['silence', [[3, 0]], ''],
  ['an even hum', [voice(3)], ''],
  [
    'a whisper far below speech',
    [
      [1, 0],
      [1, 0.004],
    ],
    '',
  ],
  ['a short pause', [quiet(1), voice(1), quiet(0.58), voice(1), quiet(1)], '0.88-3.94'],
  ['a long pause', [quiet(1), voice(1), quiet(0.6), voice(1), quiet(1)], '0.88-2.36 2.48-3.96'],
  ['speech from the first sample on, and a click at the very end', [voice(1), quiet(2), voice(0.1)], '0-1.36'],
  [
    'speech without a pause, cut where it breathes but never early',
    [quiet(4), voice(1), breath, voice(4), breath, voice(6), breath, voice(3), quiet(1)],
    '3.88-9.2 9.2-15.34 15.34-18.78',
  ],
])('%s', (_, pieces, times) => {
  const chunks = speechChunksOf(sound(...pieces))
  expect(chunks.map(({ start, end }) => `${start}-${end}`).join(' ')).toBe(times)
  for (const { start, end, wav } of chunks) expect(wav.length).toBe(44 + Math.round((end - start) * speechRate) * 2)
})

test('a long recording is cut at its pauses, and no sample is lost', () => {
  const lengths = (...pieces: Piece[]) => cutAtPauses(sound(...pieces), 10).map(({ length }) => length / speechRate)
  // The breath covers frames 300 to 306, so the cut falls on 303, at 6.06 s. The final 80 samples
  // fill no frame but stay in the last piece.
  expect(lengths(voice(6), breath, voice(7.005))).toEqual([6.06, 7.085])
  expect(lengths(voice(0.005))).toEqual([0.005])
})
