import { viewOf } from '../../../shared/basics/bytes'
import { WakeUp } from '../../../shared/studio/wake-up'
import type { DemuxedSound, Packet, PlainFormat, SoundFormat } from '../containers/demuxed-file'
import type { Channels } from './mix-channels'

type Take = (sound: Channels, rate: number, packet: Packet) => void

export async function canDecode(format: SoundFormat): Promise<boolean> {
  const { plain, rate, channels } = format
  // Of a damaged file they may be anything.
  if (rate < 1000 || rate > 1_000_000 || channels < 1 || channels > 64) return false
  if (plain) return [1, 2, 3, 4].includes(plain.size)
  return AudioDecoder.isConfigSupported(configOf(format)).then(
    ({ supported = false }) => supported,
    () => false, // it finds the configuration malformed
  )
}

/** Hands over what each packet sounds like, in their order. One that is damaged is left out. */
export async function decodePackets(
  bytes: Uint8Array,
  track: DemuxedSound,
  packets: Packet[],
  take: Take,
): Promise<void> {
  const { plain, channels, rate } = track
  if (plain) {
    for (const packet of packets) take(plainSound(bytes, plain, channels, packet), rate, packet)
    return
  }
  let inVain = 0
  for (let next = 0; next < packets.length; ) {
    const before = next
    next = await decodeFrom(before, bytes, track, packets, take)
    inVain = next > before + 1 ? 0 : inVain + 1
    if (inVain > mostDamaged) throw new Error(undecodable)
  }
}

export const undecodable = 'its sound is of a kind that cannot be decoded here'

const mostWaiting = 32
const mostDamaged = 50

/**
 * Answers where to go on: a decoder is lost once it has failed. It counts on from the first packet's time whatever those
 * after it have, so that sounds and packets are told apart by their order.
 */
async function decodeFrom(first: number, bytes: Uint8Array, track: DemuxedSound, packets: Packet[], take: Take) {
  const news = new WakeUp()
  let heard = track.codec === 'vorbis' ? first + 1 : first // its first packet only prepares for the second
  const decoder = new AudioDecoder({
    output(sound) {
      const packet = packets[heard++]
      if (packet) take(channelsOf(sound), sound.sampleRate, packet)
      sound.close()
    },
    error: news.wake,
  })
  const isLost = () => decoder.state === 'closed'
  decoder.addEventListener('dequeue', news.wake)
  decoder.configure(configOf(track))
  for (const { offset, size, us } of packets.slice(first)) {
    if (isLost()) break
    const data = bytes.subarray(offset, offset + size)
    decoder.decode(new EncodedAudioChunk({ type: 'key', timestamp: us, data }))
    await news.until(() => isLost() || decoder.decodeQueueSize < mostWaiting)
  }
  await decoder.flush().catch(() => {}) // it is lost, then
  if (isLost()) return heard + 1
  decoder.close()
  return packets.length
}

function configOf({ codec, rate, channels, description }: SoundFormat): AudioDecoderConfig {
  return { codec, sampleRate: rate, numberOfChannels: channels, description }
}

function channelsOf(sound: AudioData): Channels {
  return Array.from({ length: sound.numberOfChannels }, (_, planeIndex) => {
    const samples = new Float32Array(sound.numberOfFrames)
    sound.copyTo(samples, { planeIndex, format: 'f32-planar' })
    return samples
  })
}

/** Uncompressed sound has the numbers of all channels in turn. */
function plainSound(bytes: Uint8Array, format: PlainFormat, channels: number, packet: Packet): Channels {
  const view = viewOf(bytes.subarray(packet.offset, packet.offset + packet.size))
  const read = numberReader(view, format)
  const step = format.size * channels
  return Array.from({ length: channels }, (_, channel) =>
    new Float32Array(Math.floor(packet.size / step)).map((_, i) => read(i * step + channel * format.size)),
  )
}

function numberReader(view: DataView, { size, float, highFirst }: PlainFormat): (at: number) => number {
  const little = !highFirst
  if (size === 1) return at => (view.getUint8(at) - 128) / 128
  if (size === 2) return at => view.getInt16(at, little) / 2 ** 15
  if (size === 3)
    return at => (view.getInt8(little ? at + 2 : at) * 2 ** 16 + view.getUint16(little ? at : at + 1, little)) / 2 ** 23
  return float ? at => view.getFloat32(at, little) : at => view.getInt32(at, little) / 2 ** 31
}
