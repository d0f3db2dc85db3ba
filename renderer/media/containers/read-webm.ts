import { lookUp } from '../../../shared/basics/look-up'
import { webmCodecString } from './codec-strings'
import type { DemuxedFile, DemuxedSound, DemuxedVideo, Packet, SoundFormat, VideoSample } from './demuxed-file'
import { type EbmlElement, EbmlReader, ids } from './ebml'
import { framesIn } from './lacing'

/** Of each kind the first track, with its number in the file. */
interface WebmTracks {
  video?: DemuxedVideo & { number: number }
  /** `delay`: the track is heard so much earlier than its packets say, which begin with what the decoder needs. */
  sound?: DemuxedSound & { number: number; delay: number }
}

/** The tracks of a WebM or Matroska file. Of a damaged file, what can be read. */
export function demuxWebm(bytes: Uint8Array): DemuxedFile {
  const { video, sound } = readWebm(new EbmlReader(bytes))
  if (video) fillDurations(video.samples)
  if (sound) sound.end = endOf(sound.packets)
  return {
    video: video?.codec && video.samples.length > 0 ? video : undefined,
    sound: sound && sound.packets.length > 0 ? sound : undefined,
  }
}

function readWebm(reader: EbmlReader): WebmTracks {
  const header = reader.elementAt(0, reader.bytes.length)
  const segment = header?.id === ids.EBML ? reader.elementAt(header.end, reader.bytes.length) : undefined
  if (segment?.id !== ids.Segment) return {}
  let tracks: WebmTracks | undefined
  let tickInUs = 1000
  for (let part = reader.elementAt(segment.body, segment.end); part; ) {
    if (part.id === ids.Info) tickInUs = reader.uint(reader.child(part, 'TimestampScale')) / 1000 || tickInUs
    if (part.id === ids.Tracks) tracks ??= tracksIn(reader, part)
    const end = part.id === ids.Cluster && tracks ? readCluster(reader, part, tracks, tickInUs) : part.end
    part = reader.elementAt(end, segment.end)
  }
  return tracks ?? {}
}

function tracksIn(reader: EbmlReader, tracks: EbmlElement): WebmTracks {
  const ofType = (type: number) =>
    [...reader.children(tracks)].find(
      entry => entry.id === ids.TrackEntry && reader.uint(reader.child(entry, 'TrackType')) === type,
    )
  const [video, sound] = [ofType(1), ofType(2)]
  return { video: video && videoTrackOf(reader, video), sound: sound && soundTrackOf(reader, sound) }
}

function videoTrackOf(reader: EbmlReader, entry: EbmlElement): WebmTracks['video'] {
  const [video, codecPrivate] = [reader.child(entry, 'Video'), reader.child(entry, 'CodecPrivate')]
  const record = codecPrivate && reader.bodyOf(codecPrivate).slice()
  const codec = webmCodecString(reader.text(reader.child(entry, 'CodecID')), record)
  const [width = 0, height = 0, shownWidth, shownHeight] = (
    ['PixelWidth', 'PixelHeight', 'DisplayWidth', 'DisplayHeight'] as const
  ).map(name => reader.uint(reader.child(video, name)))
  return {
    number: reader.uint(reader.child(entry, 'TrackNumber')),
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

function soundTrackOf(reader: EbmlReader, entry: EbmlElement): WebmTracks['sound'] {
  const [audio, codecPrivate] = [reader.child(entry, 'Audio'), reader.child(entry, 'CodecPrivate')]
  const description = codecPrivate && reader.bodyOf(codecPrivate).slice()
  const name = reader.text(reader.child(entry, 'CodecID'))
  return {
    number: reader.uint(reader.child(entry, 'TrackNumber')),
    delay: reader.uint(reader.child(entry, 'CodecDelay')) / 1000,
    codec: name,
    rate: Math.round(reader.float(reader.child(audio, 'SamplingFrequency'))) || 8000,
    channels: reader.uint(reader.child(audio, 'Channels')) || 1,
    description,
    ...lookUp(soundFormats, name)?.(reader.uint(reader.child(audio, 'BitDepth')), description),
    start: 0,
    end: 0,
    packets: [],
  }
}

const soundFormats: Record<string, (bits: number, description?: Uint8Array) => Partial<SoundFormat>> = {
  A_AAC: (_, [kind = 0] = new Uint8Array()) => ({ codec: `mp4a.40.${kind >> 3 || 2}` }),
  'A_MPEG/L3': () => ({ codec: 'mp3' }),
  // The track's delay skips what the decoder needs to get going. Told of it as well, it would skip that again.
  A_OPUS: (_, head) => ({ codec: 'opus', description: head?.fill(0, 10, 12) }),
  A_VORBIS: () => ({ codec: 'vorbis' }),
  A_FLAC: () => ({ codec: 'flac' }),
  'A_PCM/INT/LIT': bits => ({ plain: { size: bits / 8, float: false, highFirst: false } }),
  'A_PCM/INT/BIG': bits => ({ plain: { size: bits / 8, float: false, highFirst: true } }),
  'A_PCM/FLOAT/IEEE': bits => ({ plain: { size: bits / 8, float: true, highFirst: false } }),
}

const topLevel = [ids.Cluster, ids.Cues, ids.Tags, ids.Chapters, ids.Attachments, ids.Info, ids.Tracks, ids.SeekHead]
const keyFlag = 0x80

/** Adds its frames to the tracks. Answers where it ends: one without a size, where the next part of the file begins. */
function readCluster(reader: EbmlReader, cluster: EbmlElement, tracks: WebmTracks, tickInUs: number): number {
  const { video, sound } = tracks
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
    const frames = framesIn(reader, { start: at + 3, end: block.end }, (flags >> 1) & 3)
    if (number === video?.number) {
      const sync = grouped ? !reader.child(child, 'ReferenceBlock') : (flags & keyFlag) !== 0
      for (const frame of frames) video.samples.push({ ...frame, us, dur: 0, sync })
    } else if (number === sound?.number) {
      if (sound.packets.length === 0) sound.start = us
      for (const frame of frames) sound.packets.push({ ...frame, us: us - sound.delay })
    }
  }
  return cluster.end
}

/** Each sample lasts until the next one is shown, and the last as long as they do on average. */
function fillDurations(samples: VideoSample[]): void {
  const shown = samples.toSorted((a, b) => a.us - b.us)
  for (const [i, sample] of shown.entries()) sample.dur = (shown[i + 1]?.us ?? endOf(shown)) - sample.us
}

/** Those of the last block may have its time in common. */
function endOf(packets: Packet[]): number {
  const [first = 0, last = 0] = [packets[0]?.us, packets.at(-1)?.us]
  const before = packets.findLastIndex(({ us }) => us < last) + 1
  return last + (before > 0 ? Math.round(((last - first) / before) * (packets.length - before)) : 40_000)
}
