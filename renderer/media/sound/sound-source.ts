import { speechRate } from '../../../shared/speech/speech-chunks'
import { demux } from '../containers/demux'
import type { DemuxedSound } from '../containers/demuxed-file'
import { readRest } from '../read-used'
import { canDecode, decodePackets, undecodable } from './decode-packets'
import { type Channels, mixChannels } from './mix-channels'
import { Tape } from './tape'

export interface SoundForm {
  /** Samples a second. */
  rate: number
  channels: 1 | 2
}

/** What recognisers listen to. */
export const speechForm: SoundForm = { rate: speechRate, channels: 1 }

/** The sound of a file, with the times that it has there. They are seconds. */
export interface SoundSource {
  duration: number
  /** Silent where the file has nothing. */
  between(from: number, to: number): Promise<Channels>
}

/** Nothing for a file without sound. Fails for one whose sound the browser can't decode. */
export async function openSound(bytes: Uint8Array, form: SoundForm): Promise<SoundSource | undefined> {
  const track = soundTrackOf(bytes)
  if (track && (await canDecode(track))) return soundOfTrack(bytes, track, form)
  await readRest(bytes)
  const sound = await decodeAudio(bytes, form.rate)
  if (sound?.length) return soundOfWhole(sound, (track?.start ?? 0) / 1e6, form)
  if (track) throw new Error(undecodable)
  return undefined
}

function soundTrackOf(bytes: Uint8Array): DemuxedSound | undefined {
  try {
    return demux(bytes).sound
  } catch {
    return undefined // the browser may still read it
  }
}

/** A decoder needs to hear so much before it is right, in microseconds. */
const runUp = 200_000

/** Only the stretch that is asked for is decoded. */
function soundOfTrack(bytes: Uint8Array, track: DemuxedSound, form: SoundForm): SoundSource {
  return {
    duration: track.end / 1e6,
    async between(from, to) {
      const packets = track.packets.filter(({ us }) => us > from * 1e6 - runUp && us < to * 1e6)
      const tape = new Tape(form, from, to)
      await decodePackets(bytes, track, packets, (sound, rate, { us }) => tape.put(sound, rate, us / 1e6))
      return tape.end(track.start / 1e6)
    },
  }
}

/** The browser joins what it finds: it forgets pauses, and what is silent before the sound begins. */
function decodeAudio(bytes: Uint8Array, rate: number): Promise<AudioBuffer | null> {
  const copy = bytes.slice().buffer // decoding takes the bytes away
  return new OfflineAudioContext(1, 1, rate).decodeAudioData(copy).catch(() => null)
}

/** Of a file whose packets we can't tell apart, or which only the browser's own reader decodes. */
function soundOfWhole(sound: AudioBuffer, start: number, form: SoundForm): SoundSource {
  const channels = Array.from({ length: sound.numberOfChannels }, (_, channel) => sound.getChannelData(channel))
  const whole = mixChannels(channels, form.channels)
  return {
    duration: start + sound.duration,
    async between(from, to) {
      const tape = new Tape(form, from, to)
      tape.put(whole, form.rate, start)
      return tape.end(start)
    },
  }
}
