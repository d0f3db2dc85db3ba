import { type Stereo, sampleRate, samplesIn } from '../sound/stereo'
import { supports } from './encoder-plan'
import { Encoding } from './encoding'

export interface EncodedAudio {
  codec: AudioCodec
  description?: Uint8Array
  /** Times are samples. */
  chunks: { data: Uint8Array; pts: number; duration: number }[]
}

type AudioCodec = keyof typeof audioCodecs

export const audioCodecs = {
  aac: { label: 'AAC', codec: 'mp4a.40.2', bitrate: 192_000, samplesPerChunk: 1024 },
  opus: { label: 'Opus', codec: 'opus', bitrate: 160_000, samplesPerChunk: 960 },
}

const blockLength = 4800

/** Encodes a sound. Where the browser has no AAC, as on Linux, it becomes Opus. */
export async function encodeAudio(pcm: Stereo, preferred: AudioCodec, checkCancel: () => void): Promise<EncodedAudio> {
  const codec = await firstSupported([preferred, 'opus'])
  const encoding = new Encoding<AudioData>(outputs => {
    const encoder = new AudioEncoder(outputs)
    encoder.configure(configOf(codec))
    return encoder
  }, 16)
  try {
    for (let start = 0; start < pcm[0].length; start += blockLength) {
      checkCancel()
      await encoding.add(blockOf(pcm, start))
    }
    await encoding.finish()
  } finally {
    encoding.close()
  }
  const chunks = encoding.chunks.map(({ data, ts, duration }, i, all) => {
    const lasts = duration || (all[i + 1]?.ts ?? ts) - ts
    return { data, pts: samplesIn(ts / 1e6), duration: samplesIn(lasts / 1e6) || audioCodecs[codec].samplesPerChunk }
  })
  return { codec, description: encoding.description, chunks }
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
  for (const [channel, samples] of pcm.entries()) data.set(samples.subarray(start, start + length), channel * length)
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
