/** The sound of a file or a recording. */
import { speechRate } from '../../shared/speech/speech-chunks'

/** The sound of a file, at `rate` samples a second. Null when there is none that the page can read. */
export function decodeAudio(bytes: Uint8Array, rate = speechRate): Promise<AudioBuffer | null> {
  const context = new OfflineAudioContext(1, 1, rate)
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
