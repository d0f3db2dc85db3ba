/** The sound of a file or a recording, as recognisers take it. */
import { type SpeechChunks, speechChunksOf, speechRate } from '../../shared/speech/speech-chunks'

/** At `speechRate`. Null when the file has no sound that the page can read. */
export function decodeAudio(bytes: Uint8Array): Promise<AudioBuffer | null> {
  const context = new OfflineAudioContext(1, 1, speechRate)
  const copy = bytes.slice().buffer // decoding takes the bytes away
  return context.decodeAudioData(copy).catch(() => null)
}

/** The average of all channels, for at most `most` samples. */
export function monoOf(sound: AudioBuffer, most = sound.length): Float32Array {
  const channels = sound.numberOfChannels
  const samples = new Float32Array(Math.min(sound.length, most))
  for (let channel = 0; channel < channels; channel++) {
    const data = sound.getChannelData(channel)
    for (let i = 0; i < samples.length; i++) samples[i] = (samples[i] ?? 0) + (data[i] ?? 0) / channels
  }
  return samples
}

/** `most`: the longest piece in seconds. */
export async function findSpeechChunks(bytes: Uint8Array, most?: number): Promise<SpeechChunks> {
  const sound = await decodeAudio(bytes)
  if (!sound) return { chunks: [], duration: 0, audio: false }
  return { chunks: speechChunksOf(monoOf(sound), most), duration: sound.duration, audio: true }
}
