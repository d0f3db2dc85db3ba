/*
 * Turns stereo samples into encoded chunks whose times are counted in samples. The codec is chosen
 * first, the sound goes through the encoder block by block, and then a test click takes the same
 * way to measure how late this encoder's sound begins.
 */
import { writeMp4 } from '../../../shared/studio/mp4/write-mp4'
import { openSound } from '../../media/sound/sound-source'
import { type Stereo, sampleRate, samplesIn } from '../sound/stereo'
import { supports } from './encoder-plan'
import { Encoding } from './encoding'
import { soundTrackOf } from './mux-output'

export interface EncodedAudio {
  codec: AudioCodec
  description?: Uint8Array
  /** Default 48,000. */
  sampleRate?: number
  /** Default 2. */
  channels?: number
  /** Times are samples. */
  chunks: { data: Uint8Array; pts: number; duration: number }[]
  /** The sound begins after so many samples, which only get its decoder going. */
  runUp: number
}

type AudioCodec = keyof typeof audioCodecs

export const audioCodecs = {
  aac: { label: 'AAC', codec: 'mp4a.40.2', bitrate: 192_000, samplesPerChunk: 1024 },
  opus: { label: 'Opus', codec: 'opus', bitrate: 160_000, samplesPerChunk: 960 },
}

/**
 * The encoder is fed in blocks of this many samples, a tenth of a second at 48,000 a second.
 */
const blockLength = 4800

/** Encodes a sound. Where the browser has no AAC, as on Linux, it becomes Opus. */
export async function encodeAudio(pcm: Stereo, preferred: AudioCodec, checkCancel: () => void): Promise<EncodedAudio> {
  // The order is the preference: Opus is tried only if the wished codec isn't supported, and with
  // neither the call throws.
  const codec = await firstSupported([preferred, 'opus'])
  const { chunks, description } = await encode(pcm, codec, checkCancel)
  const runUp = await runUpOf(codec).catch(() => 0) // then it is heard a little late
  return { codec, description, chunks, runUp }
}

/** Every encoder has its own and none tells it. So one click is encoded, and looked for in what a decoder makes of it. */
async function runUpOf(codec: AudioCodec): Promise<number> {
  const [at, length] = [blockLength, 3 * blockLength]
  const click = new Float32Array(length)
  click[at] = 0.9
  // The run-up is given as 0, so that the delay stays in the decoded sound, where it can be
  // measured.
  const track = soundTrackOf({ codec, runUp: 0, ...(await encode([click, click], codec)) })
  const sound = await openSound(writeMp4([track]), { rate: sampleRate, channels: 1 })
  // If nothing can be decoded, the click itself is used, and the result is 0.
  const [heard = click] = (await sound?.between(0, length / sampleRate)) ?? []
  // Finds the place of the loudest sample. A click put in at 4,800 and heard at 5,824 gives a
  // run-up of 1,024.
  const loudest = heard.reduce((most, sample, i) => (Math.abs(sample) > Math.abs(heard[most] ?? 0) ? i : most), 0)
  return Math.max(0, loudest - at)
}

async function encode(
  pcm: Stereo,
  codec: AudioCodec,
  checkCancel = () => {},
): Promise<Pick<EncodedAudio, 'chunks' | 'description'>> {
  const encoding = new Encoding<AudioData>(outputs => {
    const encoder = new AudioEncoder(outputs)
    encoder.configure(configOf(codec))
    return encoder
  }, 16)
  try {
    // Cancelling is checked before each block; if the check throws, the encoder is still closed
    // below.
    for (let start = 0; start < pcm[0].length; start += blockLength) {
      checkCancel()
      await encoding.add(blockOf(pcm, start))
    }
    await encoding.finish()
  } finally {
    encoding.close()
  }
  const chunks = encoding.chunks.map(({ data, ts, duration }, i, all) => {
    // A chunk without a duration lasts until the next one begins. The last has no next, so its 0
    // becomes the codec's usual length, 960 samples for Opus.
    const lasts = duration || (all[i + 1]?.ts ?? ts) - ts
    return { data, pts: samplesIn(ts / 1e6), duration: samplesIn(lasts / 1e6) || audioCodecs[codec].samplesPerChunk }
  })
  return { description: encoding.description, chunks }
}

async function firstSupported(candidates: AudioCodec[]): Promise<AudioCodec> {
  for (const codec of candidates) if (await supports(AudioEncoder, configOf(codec))) return codec
  throw new Error('no audio encoder')
}

function configOf(name: AudioCodec): AudioEncoderConfig {
  const { codec, bitrate } = audioCodecs[name]
  return { codec, bitrate, sampleRate, numberOfChannels: 2 }
}

function blockOf(pcm: Stereo, start: number): AudioData {
  const length = Math.min(blockLength, pcm[0].length - start)
  const data = new Float32Array(2 * length)
  // Planar means one channel after the other: in a full block the left fills 0 to 4,799 and the
  // right begins at 4,800.
  for (const [channel, samples] of pcm.entries()) data.set(samples.subarray(start, start + length), channel * length)
  // AudioData counts in microseconds: at 48,000 samples a second, a start of 4,800 becomes
  // 100,000.
  const timestamp = Math.round((start / sampleRate) * 1e6)
  return new AudioData({
    format: 'f32-planar',
    sampleRate,
    numberOfChannels: 2,
    numberOfFrames: length,
    timestamp,
    data,
  })
}
