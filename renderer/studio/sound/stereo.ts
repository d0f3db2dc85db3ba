import type { Bytes } from '../../../shared/studio/bytes'
import { decodeAudio } from '../../kit/sound'

/** Left and right, of the same length. Full scale is ±1. */
export type Stereo = readonly [Float32Array, Float32Array]

export const sampleRate = 48_000

export function samplesIn(seconds: number): number {
  return Math.round(seconds * sampleRate)
}

export function silence(length: number): Stereo {
  return [new Float32Array(length), new Float32Array(length)]
}

/** How far a value moves towards its goal with each sample, to get most of the way in that time. */
export function approachRate(seconds: number): number {
  return 1 - Math.exp(-1 / (seconds * sampleRate))
}

/** The whole sound of a file, only to be read. Nothing when it has none that the browser can decode. */
export async function decodeStereo48k(bytes: Bytes): Promise<Stereo | undefined> {
  const decoded = await decodeAudio(bytes, sampleRate)
  if (!decoded?.length) return undefined
  const sound = decoded.numberOfChannels > 2 ? await mixedDown(decoded) : decoded
  return [sound.getChannelData(0), sound.getChannelData(sound.numberOfChannels > 1 ? 1 : 0)]
}

/** Surround sound has its voices in a channel of their own, in the middle. */
function mixedDown(buffer: AudioBuffer): Promise<AudioBuffer> {
  const context = new OfflineAudioContext(2, buffer.length, buffer.sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer })
  source.connect(context.destination)
  source.start()
  return context.startRendering()
}
