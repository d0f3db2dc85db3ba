/*
 * Writes the `trak` box, which tells a player when each sample of a track is decoded and shown,
 * and where it lies. It needs a track that `prepareMp4Track` has given decoding times, and the
 * offsets of its samples in the finished file. Times inside the media count in the track's own
 * ticks, while the header and the edit's duration count in the movie's.
 */
import { asciiBytes, be16, be32, be64, concatBytes, zeroBytes } from '../../basics/bytes'
import { mp4Box, mp4FullBox, unityMatrix } from './boxes'
import { sampleEntryBox } from './sample-entries'
import type { PreparedTrack } from './track'

export interface TrackPlace {
  id: number
  /** Where in the file each of its samples lies. */
  offsets: number[]
  /** The offsets need 64 bits. */
  large: boolean
  qt: boolean
}

export const movieTimescale = 1000

/**
 * 135,000 ticks at 90,000 a second become 1500.
 */
export function movieTicksOf({ length, timescale }: PreparedTrack): number {
  return Math.round((length / timescale) * movieTimescale)
}

const kinds = {
  video: { handler: 'vide', name: 'VideoHandler', group: 0, volume: 0, header: mp4FullBox('vmhd', 0, 1, zeroBytes(8)) },
  audio: {
    handler: 'soun',
    name: 'SoundHandler',
    group: 1,
    volume: 0x100,
    header: mp4FullBox('smhd', 0, 0, zeroBytes(4)),
  },
}

/**
 * Flag 1 of `url ` means that the samples are in this same file, so no address follows.
 */
const mediaInThisFile = mp4Box('dinf', mp4FullBox('dref', 0, 0, be32(1), mp4FullBox('url ', 0, 1)))
/**
 * "und", as three letters of five bits each, counted from 1 for "a".
 */
const undeterminedLanguage = 0x55c4

export function trackBox(track: PreparedTrack, place: TrackPlace): Uint8Array {
  const { width = 0, height = 0, timescale, length, skipped } = track
  const { handler, name, group, volume, header } = kinds[track.kind]
  const duration = movieTicksOf(track)
  // Sides are 16.16 fixed point, and the volume is 8.8, so 0x100 is full.
  const playing = [be16(0), be16(group), be16(volume), be16(0), unityMatrix, be32([width * 65_536, height * 65_536])]
  const component = place.qt ? asciiBytes('mhlr') : zeroBytes(4)
  // The edit list mixes two clocks: `duration` is in movie ticks, but `skipped` in the track's.
  // The media header counts the skipped part too, as those samples are still in the file.
  return mp4Box(
    'trak',
    mp4FullBox('tkhd', 0, 3, be32([0, 0, place.id, 0, duration, 0, 0]), ...playing),
    mp4Box('edts', mp4FullBox('elst', 0, 0, be32([1, duration, skipped]), be16(1), be16(0))),
    mp4Box(
      'mdia',
      mp4FullBox('mdhd', 0, 0, be32([0, 0, timescale, length + skipped]), be16(undeterminedLanguage), be16(0)),
      mp4FullBox('hdlr', 0, 0, component, asciiBytes(handler), zeroBytes(12), asciiBytes(`${name}\0`)),
      mp4Box('minf', header, mediaInThisFile, sampleTableBox(track, place)),
    ),
  )
}

/** Every sample is a chunk of its own. */
function sampleTableBox(track: PreparedTrack, { offsets, large }: TrackPlace): Uint8Array {
  const { samples, first, lead } = track
  // A sample lasts until the next is decoded. Only the last one uses its own duration.
  const durations = samples.map(({ dts, duration }, i) => (samples[i + 1]?.dts ?? dts + duration) - dts)
  // `lead` keeps these from going below zero. Samples shown at 0, 9000, 3000, 6000 are decoded at
  // 0, 3000, 6000, 9000; with a lead of 3000 the delays are 3000, 9000, 0, 0.
  const delays = samples.map(({ pts, dts }) => pts - first + lead - dts)
  // Sample numbers start at 1. Where all are key frames the table is left out, which players read
  // as just that.
  const keys = samples.flatMap(({ sync }, i) => (sync ? [i + 1] : []))
  const count = be32(samples.length)
  const boxes = [
    mp4FullBox('stsd', 0, 0, be32(1), sampleEntryBox(track)),
    runsBox('stts', 0, durations),
    delays.some(Boolean) && runsBox('ctts', 1, delays),
    track.kind === 'video' && keys.length < samples.length && mp4FullBox('stss', 0, 0, be32(keys.length), be32(keys)),
    mp4FullBox('stsc', 0, 0, be32([1, 1, 1, 1])),
    mp4FullBox('stsz', 0, 0, be32(0), count, be32(samples.map(({ data }) => data.length))),
    large
      ? mp4FullBox('co64', 0, 0, count, concatBytes(offsets.map(be64)))
      : mp4FullBox('stco', 0, 0, count, be32(offsets)),
  ]
  return mp4Box('stbl', ...boxes.filter(box => box !== false))
}

function runsBox(type: string, version: number, values: number[]): Uint8Array {
  const runs = runLengths(values)
  return mp4FullBox(type, version, 0, be32(runs.length), be32(runs.flat()))
}

/**
 * 3000, 9000, 0, 0 becomes [1, 3000], [1, 9000], [2, 0]. Order matters, so only neighbours are
 * merged.
 */
function runLengths(values: number[]): [count: number, value: number][] {
  const runs: [number, number][] = []
  for (const value of values) {
    const last = runs.at(-1)
    if (last?.[1] === value) last[0]++
    else runs.push([1, value])
  }
  return runs
}
