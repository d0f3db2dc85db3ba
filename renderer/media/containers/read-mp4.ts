import { clamp } from '../../../shared/basics/values'
import { mp4CodecString } from './codec-strings'
import type { DemuxedFile, DemuxedSound, DemuxedVideo, Rotation } from './demuxed-file'
import { Mp4BoxReader } from './mp4-box'
import { afterTimes, editsOf, type Mp4Edits } from './mp4-edits'
import { addFragmentSamples, type Mp4SampleInfo, plainSamples, tableSamples } from './mp4-samples'
import { mp4SoundFormat } from './mp4-sound'

interface Track {
  id: number
  kind: string
  header: Mp4BoxReader
  /** The boxes that list its samples, and the first entry that describes them. */
  table: Mp4BoxReader
  entry: Mp4BoxReader
  /** The length of a tick in its media, in microseconds. */
  tick: number
  edits: Mp4Edits
}

/** The first video track of an MP4 or QuickTime file that has frames of a known codec, and the first sound track. */
export function demuxMp4(bytes: Uint8Array): DemuxedFile {
  const file = new Mp4BoxReader(bytes)
  const movie = file.find('moov')
  if (!movie) throw new Error('not an MP4 (no moov)')
  const tracks = movie.children('trak').flatMap(track => trackOf(track, movie) ?? [])
  const first = <Found>(kind: string, read: (track: Track) => Found | undefined) =>
    tracks.reduce<Found | undefined>(
      (found, track) => found ?? (track.kind === kind ? read(track) : undefined),
      undefined,
    )
  return { video: first('vide', track => videoOf(track, file)), sound: first('soun', track => soundOf(track, file)) }
}

function trackOf(track: Mp4BoxReader, movie: Mp4BoxReader): Track | undefined {
  const [header, media, table] = [track.find('tkhd'), track.find('mdia', 'mdhd'), track.find('mdia', 'minf', 'stbl')]
  const entry = table?.find('stsd')?.boxes(8)[0]
  if (!header || !media || !table || !entry) return undefined
  return {
    id: afterTimes(header),
    kind: track.find('mdia', 'hdlr')?.str(8, 4) ?? '',
    header,
    table,
    entry,
    tick: 1e6 / afterTimes(media),
    edits: editsOf(track, movie, afterTimes(media)),
  }
}

const configurationTypes = ['avcC', 'hvcC', 'vpcC', 'av1C']

function videoOf(track: Track, file: Mp4BoxReader): DemuxedVideo | undefined {
  const { header, entry, table, tick } = track
  const settings = entry.boxes(78)
  const configuration = settings.find(({ type }) => configurationTypes.includes(type))
  const codec = configuration && mp4CodecString(entry.type, configuration.body)
  if (!codec) return undefined

  // Those that are cut out may still serve to decode others.
  const samples = samplesOf(track, file, tableSamples(table)).map(({ offset, size, us, duration, sync, left }) => {
    return { offset, size, us, dur: Math.round(clamp(left, 0, duration) * tick), sync }
  })
  const [width, height, pixel] = [entry.u16(24), entry.u16(26), settings.find(({ type }) => type === 'pasp')]
  if (samples.length === 0) return undefined
  return {
    codec,
    width,
    height,
    shownWidth: pixel && Math.round((width * pixel.u32(0)) / pixel.u32(4)),
    rotation: trackRotation(header),
    description: configuration.type === 'vpcC' ? undefined : configuration.body.slice(),
    samples,
  }
}

function soundOf(track: Track, file: Mp4BoxReader): DemuxedSound | undefined {
  const format = mp4SoundFormat(track.entry)
  const { plain, channels } = format
  const listed = plain ? plainSamples(track.table, plain.size * channels) : tableSamples(track.table)
  const packets = samplesOf(track, file, listed).filter(({ left }) => left > 0)
  const [first, last] = [packets[0], packets.at(-1)]
  if (!first || !last) return undefined
  return {
    ...format,
    start: Math.max(track.edits[0].at, first.us),
    end: last.us + Math.min(last.duration, last.left) * track.tick,
    packets,
  }
}

/**
 * Those in the table and those in fragments, with their times in the file and how much of their edit is left, in ticks.
 * A file that was cut off plays as far as it goes.
 */
function samplesOf({ id, tick, edits }: Track, file: Mp4BoxReader, samples: Mp4SampleInfo[]) {
  addFragmentSamples(samples, file, id)
  return samples
    .filter(({ offset, size }) => offset + size <= file.body.length)
    .map(({ offset, size, cts, duration, sync }) => {
      const { at, start, end } = edits.findLast(edit => edit.start <= cts) ?? edits[0]
      return { offset, size, us: Math.round(at + (Math.min(cts, end) - start) * tick), duration, sync, left: end - cts }
    })
}

function trackRotation(header: Mp4BoxReader): Rotation {
  const matrix = header.version === 1 ? 52 : 40
  const degrees = (Math.round((Math.atan2(header.i32(matrix + 4), header.i32(matrix)) * 180) / Math.PI) + 360) % 360
  return degrees === 90 || degrees === 180 || degrees === 270 ? degrees : 0
}
