import { webmCodecString } from './codec-strings'
import type { DemuxedVideo, VideoSample } from './demuxed-video'
import { type EbmlElement, EbmlReader, ids } from './ebml'

interface WebmVideoTrack extends DemuxedVideo {
  number: number
  /** The number of the sound's track. */
  soundNumber: number
}

/** The first video track of a WebM or Matroska file. Of a damaged file, what can be read. */
export function demuxWebmVideo(bytes: Uint8Array): DemuxedVideo | undefined {
  const track = readWebm(new EbmlReader(bytes))
  if (!track?.codec || track.samples.length === 0) return undefined
  fillDurations(track.samples)
  return track
}

function readWebm(reader: EbmlReader): WebmVideoTrack | undefined {
  const header = reader.elementAt(0, reader.bytes.length)
  const segment = header?.id === ids.EBML ? reader.elementAt(header.end, reader.bytes.length) : undefined
  if (segment?.id !== ids.Segment) return undefined
  let track: WebmVideoTrack | undefined
  let tickInUs = 1000
  for (let part = reader.elementAt(segment.body, segment.end); part; ) {
    if (part.id === ids.Info) tickInUs = reader.uint(reader.child(part, 'TimestampScale')) / 1000 || tickInUs
    if (part.id === ids.Tracks) track ??= videoTrackIn(reader, part)
    const end = part.id === ids.Cluster && track ? readCluster(reader, part, track, tickInUs) : part.end
    part = reader.elementAt(end, segment.end)
  }
  return track
}

function videoTrackIn(reader: EbmlReader, tracks: EbmlElement): WebmVideoTrack | undefined {
  const ofType = (type: number) =>
    [...reader.children(tracks)].find(
      entry => entry.id === ids.TrackEntry && reader.uint(reader.child(entry, 'TrackType')) === type,
    )
  const [entry, sound] = [ofType(1), ofType(2)]
  if (!entry) return undefined
  const [video, codecPrivate] = [reader.child(entry, 'Video'), reader.child(entry, 'CodecPrivate')]
  const record = codecPrivate && reader.bodyOf(codecPrivate).slice()
  const codec = webmCodecString(reader.text(reader.child(entry, 'CodecID')), record)
  const [width = 0, height = 0, shownWidth, shownHeight] = (
    ['PixelWidth', 'PixelHeight', 'DisplayWidth', 'DisplayHeight'] as const
  ).map(name => reader.uint(reader.child(video, name)))
  return {
    number: reader.uint(reader.child(entry, 'TrackNumber')),
    soundNumber: reader.uint(reader.child(sound, 'TrackNumber')),
    codec,
    width,
    height,
    // In pixels, or only their proportion.
    shownWidth: shownWidth && shownHeight ? Math.round((height * shownWidth) / shownHeight) : undefined,
    rotation: 0,
    description: codec.startsWith('vp') ? undefined : record,
    samples: [],
  }
}

const topLevel = [ids.Cluster, ids.Cues, ids.Tags, ids.Chapters, ids.Attachments, ids.Info, ids.Tracks, ids.SeekHead]
const [keyFlag, lacingFlags] = [0x80, 0x06]

/** Adds its frames to the track. Answers where it ends: one without a size, where the next part of the file begins. */
function readCluster(reader: EbmlReader, cluster: EbmlElement, track: WebmVideoTrack, tickInUs: number): number {
  let time = 0
  for (const child of reader.children(cluster)) {
    if (cluster.open && topLevel.includes(child.id)) return child.start
    if (child.id === ids.Timestamp) time = reader.uint(child)
    const grouped = child.id === ids.BlockGroup
    const block = grouped ? reader.child(child, 'Block') : child.id === ids.SimpleBlock && child
    if (!block || child.cut) continue
    const { value: number, end: at } = reader.numberAt(block.body)
    const [high = 0, low = 0, flags = 0] = reader.bytes.subarray(at, at + 3)
    const us = Math.round((time + (((high << 24) >> 16) | low)) * tickInUs)
    if (number === track.soundNumber) track.soundStart ??= us
    if (number !== track.number || flags & lacingFlags || at + 3 >= block.end) continue
    const sync = grouped ? !reader.child(child, 'ReferenceBlock') : (flags & keyFlag) !== 0
    track.samples.push({ offset: at + 3, size: block.end - at - 3, us, dur: 0, sync })
  }
  return cluster.end
}

/** Each sample lasts until the next one is shown, and the last as long as they do on average. */
function fillDurations(samples: VideoSample[]): void {
  const shown = samples.toSorted((a, b) => a.us - b.us)
  const span = (shown.at(-1)?.us ?? 0) - (shown[0]?.us ?? 0)
  const usual = shown.length > 1 ? Math.round(span / (shown.length - 1)) : 40_000
  for (const [i, sample] of shown.entries()) sample.dur = (shown[i + 1]?.us ?? sample.us + usual) - sample.us
}
