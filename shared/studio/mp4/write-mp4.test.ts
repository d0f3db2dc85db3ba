/*
 * Writes small files from made-up tracks and reads numbers back from the bytes. `track` builds the
 * input, `fields` finds a box by its type and returns its 32-bit fields, and each test compares
 * these with values worked out by hand.
 */
import { expect, test } from 'vitest'
import { concatBytes, viewOf } from '../../basics/bytes'
import type { Mp4Track } from './track'
import { mp4Parts, writeMp4 } from './write-mp4'

const track = (kind: Mp4Track['kind'], timescale: number, times: number[], data = Uint8Array.of(0)): Mp4Track => ({
  kind,
  codec: kind === 'video' ? 'avc' : 'aac',
  timescale,
  samples: times.map((pts, i) => ({ data, pts, duration: 1000, sync: i === 0 })),
})

/** The 32-bit fields of the first box of that type, after its version. */
function fields(file: Uint8Array, type: string): number[] | undefined {
  // The size stands in the four bytes before the type. Size, type and version with flags take 12
  // bytes, so the fields begin 8 bytes after the type.
  const at = Buffer.from(file).indexOf(type)
  if (at < 0) return undefined
  const view = viewOf(file)
  return Array.from({ length: (view.getUint32(at - 4) - 12) / 4 }, (_, i) => view.getUint32(at + 8 + 4 * i))
}

test('frames that are shown out of their order are delayed, and the edit list takes the delay back', () => {
  const file = writeMp4([track('audio', 48_000, []), track('video', 90_000, [500, 3500, 1500, 2500])])
  // Decoding at 0, 1000, 2000, 3000 puts the frames 500, 2500, -500 and -500 off; adding 500 lifts
  // the lowest to 0. The first frame then shows at 1000, where the edit starts.
  expect(['stts', 'ctts', 'stss', 'elst'].map(type => fields(file, type))).toEqual([
    [1, 4, 1000],
    [3, 1, 1000, 1, 3000, 2, 0],
    [1, 1],
    [1, 44, 1000, 0x10000],
  ])
  expect([fields(file, 'mdhd')?.[3], fields(file, 'mvhd')?.at(-1)]).toEqual([5000, 2])
})

test('what only gets a decoder going is not played', () => {
  const file = writeMp4([{ ...track('audio', 1000, [0, 1000, 2000]), runUp: 312 }])
  expect([fields(file, 'elst'), fields(file, 'mdhd')?.[3]]).toEqual([[1, 2688, 312, 0x10000], 3000])
})

test('tracks are interleaved by seconds', () => {
  const video = track('video', 90_000, [0, 44_100, 45_900], Uint8Array.of(1))
  const file = writeMp4([video, track('audio', 48_000, [0, 24_000], Uint8Array.of(2))])
  // The video samples lie at 0, 0.49 and 0.51 s, the audio at 0 and 0.5 s. At 0 the stable sort
  // keeps the order of the tracks.
  expect([...file.subarray(-5)]).toEqual([1, 2, 1, 2, 1])
  expect(fields(file, 'stco')).toEqual([3, file.length - 5, file.length - 3, file.length - 1])
})

test('beyond 4 GB, places and sizes get 64 bits', () => {
  const times = Array.from({ length: 4097 }, (_, i) => i)
  const front = concatBytes(mp4Parts([track('video', 1, times, new Uint8Array(2 ** 20))]).slice(0, -times.length))
  // The last sample starts 4096 MiB, exactly 2^32, after the front: high word 1, low word the
  // front's length.
  expect([fields(front, 'stco'), fields(front, 'co64')?.slice(-2)]).toEqual([undefined, [1, front.length]])
  expect(viewOf(front).getBigUint64(front.length - 8)).toBe(BigInt(4097 * 2 ** 20 + 16))
})
