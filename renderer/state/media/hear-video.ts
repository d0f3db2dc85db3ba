import type { HeardSpeech } from '../../../shared/channels/speech'
import type { VideoFacts } from '../../../shared/conversation'
import { ipcClient } from '../ipc'

type Heard = Pick<VideoFacts, 'audio' | 'transcript' | 'heardSec' | 'unheard'>

const sampleRate = 16_000
const heardSec = 300

/** Turns what is said in a video into words, offline and only from its start. */
export async function hearVideo(bytes: Uint8Array, duration: number): Promise<Heard> {
  if (duration > 1800) return { unheard: 'long' }
  const sound = await decodeSound(bytes)
  if (!sound) return { audio: false }
  const samples = mono(sound, heardSec * sampleRate)
  if (levelOf(samples) < 0.004) return { audio: true, transcript: '' }
  const wav = encodeWav(samples, sampleRate)
  const heard = await ipcClient
    .hearVideo(wav, samples.length / sampleRate)
    .catch((): HeardSpeech => ({ text: null, why: 'failed' }))
  if (heard.text === null) return { audio: true, unheard: heard.why }
  return { audio: true, transcript: heard.text.trim(), ...(sound.duration > heardSec + 1 && { heardSec }) }
}

/** Nothing when the file has no sound that the page can read. */
async function decodeSound(bytes: Uint8Array): Promise<AudioBuffer | null> {
  const context = new OfflineAudioContext(1, 1, sampleRate)
  const copy = bytes.slice().buffer // decoding takes the bytes away
  return context.decodeAudioData(copy as ArrayBuffer).catch(() => null)
}

function mono(sound: AudioBuffer, most: number): Float32Array {
  const samples = new Float32Array(Math.min(sound.length, most))
  for (let channel = 0; channel < sound.numberOfChannels; channel++) {
    const data = sound.getChannelData(channel)
    for (let i = 0; i < samples.length; i++) samples[i] = (samples[i] ?? 0) + (data[i] ?? 0) / sound.numberOfChannels
  }
  return samples
}

/** Root mean square. A sample in four is enough. */
function levelOf(samples: Float32Array): number {
  let sum = 0
  for (let i = 0; i < samples.length; i += 4) sum += (samples[i] ?? 0) ** 2
  return Math.sqrt(sum / Math.max(1, Math.ceil(samples.length / 4)))
}

/** A WAV file of 16-bit samples in one channel. */
export function encodeWav(samples: Float32Array, rate: number): Uint8Array<ArrayBuffer> {
  const file = new DataView(new ArrayBuffer(44 + samples.length * 2))
  const word = (at: number, text: string) => {
    for (let i = 0; i < text.length; i++) file.setUint8(at + i, text.charCodeAt(i))
  }
  const long = (at: number, value: number) => file.setUint32(at, value, true)
  const short = (at: number, value: number) => file.setUint16(at, value, true)
  word(0, 'RIFF')
  long(4, 36 + samples.length * 2)
  word(8, 'WAVEfmt ')
  long(16, 16)
  short(20, 1) // uncompressed
  short(22, 1) // channels
  long(24, rate)
  long(28, rate * 2)
  short(32, 2)
  short(34, 16)
  word(36, 'data')
  long(40, samples.length * 2)
  samples.forEach((sample, i) => {
    const value = Math.max(-1, Math.min(1, sample))
    file.setInt16(44 + i * 2, value * (value < 0 ? 32_768 : 32_767), true)
  })
  return new Uint8Array(file.buffer)
}
