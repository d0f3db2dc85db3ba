import { mp4CodecString } from './codec-strings'
import type { DemuxedVideo, Rotation } from './demuxed-video'
import { Mp4BoxReader } from './mp4-box'
import { addFragmentSamples, tableSamples } from './mp4-samples'

/**
 * The first video track of an MP4 or QuickTime file that has frames of a known codec. The other tracks are not read:
 * the browser decodes the sound from the whole file, and uncompressed sound lists 48,000 samples a second.
 */
export function demuxMp4Video(bytes: Uint8Array): DemuxedVideo | undefined {
  const file = new Mp4BoxReader(bytes)
  const movie = file.find('moov')
  if (!movie) throw new Error('not an MP4 (no moov)')
  for (const track of movie.children('trak')) {
    const video = videoOf(track, file, movie.find('mvex'))
    if (video?.samples.length) return video
  }
  return undefined
}

const configurationTypes = ['avcC', 'hvcC', 'vpcC', 'av1C']

function videoOf(track: Mp4BoxReader, file: Mp4BoxReader, extension?: Mp4BoxReader): DemuxedVideo | undefined {
  const [header, media, table] = [track.find('tkhd'), track.find('mdia', 'mdhd'), track.find('mdia', 'minf', 'stbl')]
  if (!header || !media || !table || track.find('mdia', 'hdlr')?.str(8, 4) !== 'vide') return undefined
  const entry = table.find('stsd')?.boxes(8)[0]
  const configuration = entry?.boxes(78).find(({ type }) => configurationTypes.includes(type))
  const codec = entry && configuration && mp4CodecString(entry.type, configuration.body)
  if (!codec) return undefined

  const samples = tableSamples(table)
  if (extension) addFragmentSamples(samples, file, extension, afterTimes(header))
  const [start, microseconds] = [presentationStart(track), 1e6 / afterTimes(media)]
  return {
    codec,
    width: entry.u16(24),
    height: entry.u16(26),
    rotation: trackRotation(header),
    description: configuration.type === 'vpcC' ? undefined : configuration.body.slice(),
    samples: samples
      .filter(({ offset, size }) => offset + size <= file.body.length) // a file that was cut off plays as far as it goes
      .map(({ offset, size, cts, duration, sync }) => {
        return {
          offset,
          size,
          us: Math.round((cts - start) * microseconds),
          dur: Math.round(duration * microseconds),
          sync,
        }
      }),
  }
}

/** The field behind the dates of a header: the id of a track, the timescale of its media. */
function afterTimes(header: Mp4BoxReader): number {
  return header.u32(header.version === 1 ? 20 : 12)
}

/** The time of the media that is shown first. An edit that begins at -1 is a pause. */
function presentationStart(track: Mp4BoxReader): number {
  const edits = track.find('edts', 'elst')
  const starts =
    edits?.version === 1
      ? edits.entries(20, at => (edits.i32(at + 8) < 0 ? -1 : edits.u64(at + 8)))
      : edits?.entries(12, at => edits.i32(at + 4))
  return starts?.find(start => start >= 0) ?? 0
}

function trackRotation(header: Mp4BoxReader): Rotation {
  const matrix = header.version === 1 ? 52 : 40
  const degrees = (Math.round((Math.atan2(header.i32(matrix + 4), header.i32(matrix)) * 180) / Math.PI) + 360) % 360
  return degrees === 90 || degrees === 180 || degrees === 270 ? degrees : 0
}
