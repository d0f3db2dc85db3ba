import type { EditMusic } from '../../../shared/studio/edit-spec'
import { demux } from '../../media/containers/demux'
import type { EncodedAudio } from '../codecs/encode-audio'
import type { PlacedClip, Timeline } from '../picture/timeline'
import type { Footage } from './footage'

/** Samples in a packet of AAC. */
const perPacket = 1024

/**
 * The sound of a video that is only cut, as it is in its file. It stays as good as it was, and phones can play it, also
 * when this browser can't write AAC. Undefined where it has to be made anew.
 */
export function copiedSound({ placed }: Timeline, music: EditMusic | undefined, footage: Footage) {
  const [clip, ...others] = placed
  if (!clip || others.length > 0 || music || !isUntouched(clip)) return undefined
  const { bytes } = footage.source(clip.clip.src)
  return soundBetween(bytes, clip.from * 1e6, (clip.from + clip.dur) * 1e6)
}

function isUntouched({ visual, speed, clip }: PlacedClip): boolean {
  const { mute, volume = 1, fade_in = 0, fade_out = 0 } = clip
  return visual.kind === 'video' && speed === 1 && !mute && volume === 1 && !fade_in && !fade_out
}

/** Times are microseconds. */
function soundBetween(bytes: Uint8Array, from: number, to: number): EncodedAudio | undefined {
  const track = soundOf(bytes)
  if (track?.codec !== 'mp4a.40.2' || !track.description) return undefined
  const { rate, channels, description, packets } = track
  const samples = (us: number) => Math.round((us * rate) / 1e6)
  // A packet is decoded with the help of the one before it.
  const first = packets.findLastIndex(({ us }) => us <= from - (perPacket / rate) * 1e6)
  const used = packets.slice(Math.max(0, first)).filter(({ us }) => us < to)
  const start = used[0]?.us ?? to
  const isWhole = start <= from && used.every(({ us }, i) => Math.abs(samples(us - start) - i * perPacket) < 2)
  if (!isWhole) return undefined // there are pauses in it
  const chunks = used.map(({ offset, size }, i) => ({
    data: bytes.subarray(offset, offset + size),
    pts: i * perPacket,
    duration: perPacket,
  }))
  return { codec: 'aac', description, sampleRate: rate, channels, chunks, runUp: samples(from - start) }
}

function soundOf(bytes: Uint8Array) {
  try {
    return demux(bytes).sound
  } catch {
    return undefined // the browser may still read it
  }
}
