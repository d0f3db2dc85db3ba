/*
 * Turns encoded samples into the bytes of one WebM file. Tracks without samples are dropped first,
 * and a track's number is its place among those left, which its entry and its blocks must share.
 * The blocks of all tracks are merged by time and cut into clusters, whose sizes then settle where
 * the cues point. Everything stays a list of parts until the end, so the order of that list is the
 * order of the file.
 */
import { type Bytes, bytesOf, concatBytes, sizeOfAll } from '../../../shared/basics/bytes'
import { opusHeadOf } from '../../../shared/studio/opus-head'
import { element, elementHeader, floatBytes } from './ebml'

export interface WebmTrack {
  kind: 'video' | 'audio'
  codec: keyof typeof codecIds
  width?: number
  height?: number
  sampleRate?: number
  channels?: number
  description?: Uint8Array
  /**
   * `ms` may have a fraction, which clustersOf rounds away. Blocks are sorted by time, so frames
   * have to be decoded in the order in which they are shown.
   */
  samples: { data: Uint8Array; ms: number; sync: boolean }[]
}

interface Cluster {
  ms: number
  /** The body of the cluster. */
  parts: Uint8Array[]
}

const codecIds = { vp9: 'V_VP9', vp8: 'V_VP8', av1: 'V_AV1', opus: 'A_OPUS' }

/** The whole file. Its cues stand in front, so a player can jump before it has seen the end. */
export function writeWebm(given: readonly WebmTrack[]): Bytes {
  const tracks = given.filter(({ samples }) => samples.length > 0)
  const front = [infoOf(tracks), element('Tracks', ...tracks.map((track, i) => trackEntry(track, i + 1)))]
  // From here on `parts` holds the header too, because cuesOf measures whole clusters to find
  // where the next one starts.
  const clusters = clustersOf(tracks).map(({ ms, parts }) => ({
    ms,
    parts: [elementHeader('Cluster', sizeOfAll(parts)), ...parts],
  }))
  // Cue positions count from the first byte of the segment's body, so the size of what stands
  // before the cues is their start.
  const segment = [...front, cuesOf(clusters, sizeOfAll(front)), ...clusters.flatMap(({ parts }) => parts)]
  return concatBytes([fileHeader(), elementHeader('Segment', sizeOfAll(segment)), ...segment])
}

function fileHeader(): Uint8Array {
  return element(
    'EBML',
    element('EBMLVersion', 1),
    element('EBMLReadVersion', 1),
    element('EBMLMaxIDLength', 4),
    element('EBMLMaxSizeLength', 8),
    element('DocType', 'webm'),
    element('DocTypeVersion', 4),
    element('DocTypeReadVersion', 2),
  )
}

function infoOf(tracks: WebmTrack[]): Uint8Array {
  // Samples carry no length, so the last one is taken to last 40 ms: if it starts at 9960, the
  // file lasts 10000.
  const last = tracks.flatMap(({ samples }) => samples).reduce((most, { ms }) => Math.max(most, ms), 0)
  return element(
    'Info',
    element('TimestampScale', 1_000_000), // a tick is a millisecond
    element('MuxingApp', 'Tavrin'),
    element('WritingApp', 'Tavrin'),
    element('Duration', floatBytes(last + 40)),
  )
}

function trackEntry(track: WebmTrack, number: number): Uint8Array {
  return element(
    'TrackEntry',
    element('TrackNumber', number),
    element('TrackUID', number),
    element('FlagLacing', 0),
    element('CodecID', codecIds[track.codec]),
    ...(track.kind === 'video' ? videoFields(track) : audioFields(track)),
  )
}

function videoFields({ codec, width = 0, height = 0, description }: WebmTrack): Uint8Array[] {
  return [
    element('TrackType', 1),
    element('Video', element('PixelWidth', width), element('PixelHeight', height)),
    ...(codec === 'av1' && description ? [element('CodecPrivate', description)] : []),
  ]
}

/**
 * The delay is 6.5 ms, or 312 samples at 48000 a second, and a reader such as readCluster moves
 * the sound earlier by it.
 */
function audioFields(track: WebmTrack): Uint8Array[] {
  const { sampleRate = 48_000, channels = 2 } = track
  return [
    element('TrackType', 2),
    element('CodecPrivate', opusHeadOf(track)),
    element('CodecDelay', 6_500_000), // nanoseconds
    element('SeekPreRoll', 80_000_000),
    element('Audio', element('SamplingFrequency', floatBytes(sampleRate)), element('Channels', channels)),
  ]
}

/** A cluster begins with every key frame, and before a block's distance from its start outgrows 16 bits. */
function clustersOf(tracks: WebmTrack[]): Cluster[] {
  // At the same millisecond video goes first, so that a key frame opens the cluster and the sound
  // of that moment lands behind it, not in the cluster before.
  const blocks = tracks
    .flatMap(({ kind, samples }, i) =>
      samples.map(({ data, ms, sync }) => ({ data, ms: Math.round(ms), sync, track: i + 1, video: kind === 'video' })),
    )
    .sort((a, b) => a.ms - b.ms || Number(b.video) - Number(a.video))
  // A block's distance is a signed 16-bit number, at most 32767. Sound alone has no key frames to
  // split at, so it gets a cluster, and with it a cue, about every five seconds.
  const longest = tracks.some(({ kind }) => kind === 'video') ? 30_000 : 4999
  const clusters: Cluster[] = []
  for (const { data, ms, sync, track, video } of blocks) {
    let cluster = clusters.at(-1)
    if (!cluster || (video && sync && ms !== cluster.ms) || ms - cluster.ms > longest) {
      cluster = { ms, parts: [element('Timestamp', ms)] }
      clusters.push(cluster)
    }
    const since = ms - cluster.ms
    // The top bit marks a track number of one byte, which is enough up to 126. The distance
    // follows with its high byte first: 1000 becomes 3 and 232.
    const head = bytesOf(0x80 | track, since >> 8, since, sync ? 0x80 : 0)
    cluster.parts.push(elementHeader('SimpleBlock', head.length + data.length), head, data)
  }
  return clusters
}

/** Cues push back the clusters that they point at: they are built again until their size stays. */
function cuesOf(clusters: Cluster[], start: number, ownSize = 0): Uint8Array {
  // Positions hold only for the `ownSize` they were built with. The first pass assumes 0; if it
  // yields 500 bytes, the next one moves every position by 500.
  let position = start + ownSize
  const points = clusters.map(({ ms, parts }) => {
    const place = element('CueTrackPositions', element('CueTrack', 1), element('CueClusterPosition', position))
    position += sizeOfAll(parts)
    return element('CuePoint', element('CueTime', ms), place)
  })
  const cues = element('Cues', concatBytes(points))
  return cues.length === ownSize ? cues : cuesOf(clusters, start, cues.length)
}
