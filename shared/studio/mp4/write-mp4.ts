import { asciiBytes, type Bytes, be16, be32, be64, concatBytes, sizeOfAll, zeroBytes } from '../../basics/bytes'
import { mp4Box, mp4FullBox, unityMatrix } from './boxes'
import { type Mp4Track, type PreparedTrack, prepareMp4Track } from './track'
import { movieTicksOf, movieTimescale, trackBox } from './track-box'

interface Mp4Options {
  /** A QuickTime file. */
  qt?: boolean
}

/** The whole file, with its index in front: it plays while it loads. */
export function writeMp4(tracks: readonly Mp4Track[], options?: Mp4Options): Bytes {
  return concatBytes(mp4Parts(tracks, options))
}

/** The whole file in pieces, for whoever writes them to disk and need not hold the samples twice. */
export function mp4Parts(given: readonly Mp4Track[], { qt = false }: Mp4Options = {}): Uint8Array[] {
  const tracks = given.filter(({ samples }) => samples.length > 0).map(prepareMp4Track)
  const { data, offsets } = interleave(tracks)
  const size = sizeOfAll(data)
  const large = size + 8 + roomForIndex > 0xffffffff
  const [brand, compatible] = qt ? ['qt  ', 'qt  '] : ['isom', 'isomiso2avc1mp41']
  const fileType = mp4Box('ftyp', asciiBytes(brand), be32(512), asciiBytes(compatible))
  const dataHeader = large ? [be32(1), asciiBytes('mdat'), be64(size + 16)] : [be32(size + 8), asciiBytes('mdat')]
  const movieAt = (start: number) => {
    const placed = offsets.map(list => list.map(offset => start + offset))
    const boxes = tracks.map((track, i) => trackBox(track, { id: i + 1, offsets: placed[i] ?? [], large, qt }))
    return mp4Box('moov', movieHeader(tracks), ...boxes)
  }
  // The index tells where the samples lie, and they lie behind it: it is built once to learn its size.
  return [fileType, movieAt(sizeOfAll([fileType, movieAt(0), ...dataHeader])), ...dataHeader, ...data]
}

const roomForIndex = 64 * 2 ** 20

/** The samples of all tracks in the order in which a player needs them, and by track where each then lies. */
function interleave(tracks: PreparedTrack[]): { data: Uint8Array[]; offsets: number[][] } {
  const all = tracks
    .flatMap(({ samples, timescale }, track) =>
      samples.map(({ data, dts }) => ({ data, track, time: dts / timescale })),
    )
    .sort((a, b) => a.time - b.time)
  const offsets = tracks.map((): number[] => [])
  let at = 0
  for (const { data, track } of all) {
    offsets[track]?.push(at)
    at += data.length
  }
  return { data: all.map(({ data }) => data), offsets }
}

function movieHeader(tracks: PreparedTrack[]): Uint8Array {
  const duration = Math.max(0, ...tracks.map(movieTicksOf))
  const playing = [be32(0x10000), be16(0x100), zeroBytes(10), unityMatrix] // at normal speed and full volume
  return mp4FullBox(
    'mvhd',
    0,
    0,
    be32([0, 0, movieTimescale, duration]),
    ...playing,
    zeroBytes(24),
    be32(tracks.length + 1),
  )
}
