import { asciiOf } from '../../../shared/basics/bytes'
import type { DemuxedFile, Packet } from './demuxed-file'
import { demuxMp3 } from './read-mp3'
import { demuxMp4 } from './read-mp4'
import { demuxWav } from './read-wav'
import { demuxWebm } from './read-webm'

/** A file is opened anew for every clip that is cut out of it. */
const read = new WeakMap<Uint8Array, DemuxedFile>()

/** Has no tracks for a file of a kind that we don't read. Throws for a damaged MP4. */
export function demux(bytes: Uint8Array): DemuxedFile {
  const file = read.get(bytes) ?? fromItsStart(demuxerOf(bytes)?.(bytes) ?? {})
  read.set(bytes, file)
  return file
}

function demuxerOf(bytes: Uint8Array) {
  const start = asciiOf(bytes.subarray(0, 4))
  if (start === '\x1a\x45\xdf\xa3') return demuxWebm
  if (start === 'RIFF') return demuxWav
  if (/^(ID3|\xff[\xe2-\xfb])/.test(start)) return demuxMp3
  return isMp4(bytes) ? demuxMp4 : undefined
}

/** Or a QuickTime file, by the type of its first box. */
export function isMp4(bytes: Uint8Array): boolean {
  return /^(ftyp|moov|mdat|wide|free|skip)$/.test(asciiOf(bytes.subarray(4, 8)))
}

const never = Number.POSITIVE_INFINITY

/** A piece of a longer recording has the times of the whole. */
function fromItsStart({ video, sound }: DemuxedFile): DemuxedFile {
  const start = (video?.samples ?? []).reduce((least, { us }) => Math.min(least, us), sound?.start ?? never)
  if (!(start > 0 && start < never)) return { video, sound } // pictures before 0 only serve to decode those after them
  const moved = <Kind extends Packet>(packets: Kind[]) => packets.map(packet => ({ ...packet, us: packet.us - start }))
  return {
    video: video && { ...video, samples: moved(video.samples) },
    sound: sound && { ...sound, start: sound.start - start, end: sound.end - start, packets: moved(sound.packets) },
  }
}
