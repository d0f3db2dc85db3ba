/*
 * Builds the entry of the sample description table that fits a track's codec. The codec picks a
 * builder, which passes its four-letter type and a configuration box to the common layout for
 * pictures or for sound. AVC, HEVC and AV1 carry the encoder's description unchanged, while the
 * boxes for VP9, AAC and Opus are put together here.
 */
import { asciiBytes, be16, be32, bytesOf, viewOf, zeroBytes } from '../../basics/bytes'
import { opusHeadOf } from '../opus-head'
import { mp4Box, mp4Descriptor, mp4FullBox } from './boxes'
import type { Mp4Track } from './track'

/** Tells a player the track's codec, and how to set it up. */
export function sampleEntryBox(track: Mp4Track): Uint8Array {
  return entries[track.codec](track)
}

const entries: Record<Mp4Track['codec'], (track: Mp4Track) => Uint8Array> = {
  avc: track => visualSampleEntry('avc1', track, 24, 'Tavrin H.264', described('avcC', track)),
  hevc: track => visualSampleEntry('hvc1', track, 24, 'Tavrin HEVC', described('hvcC', track)),
  av1: track => visualSampleEntry('av01', track, 24, 'Tavrin AV1', described('av1C', track)),
  vp9: track => visualSampleEntry('vp09', track, 24, 'Tavrin VP9', vp9Configuration(track)),
  png: track => visualSampleEntry('png ', track, 32, 'PNG'),
  aac: track => soundSampleEntry('mp4a', track, track.sampleRate ?? 48_000, aacConfiguration(track)),
  opus: track => soundSampleEntry('Opus', track, 48_000, opusConfiguration(track)),
}

/**
 * Six reserved bytes, then the number of the data reference: 1, the single entry that the track's
 * `dref` box has.
 */
const inThisFile = [zeroBytes(6), be16(1)]

function visualSampleEntry(
  type: string,
  { width = 0, height = 0 }: Mp4Track,
  depth: number,
  compressor: string,
  ...children: Uint8Array[]
): Uint8Array {
  const [dpi, framesPerSample] = [72 << 16, be16(1)]
  // The field is always 32 bytes, a length and 31 characters, so a longer name would shift all
  // that follows.
  const name = [bytesOf(compressor.length), asciiBytes(compressor.padEnd(31, '\0'))]
  const picture = [be16(width), be16(height), be32([dpi, dpi, 0]), framesPerSample]
  return mp4Box(type, ...inThisFile, zeroBytes(16), ...picture, ...name, be16(depth), be16(-1), ...children)
}

function soundSampleEntry(type: string, { channels = 2 }: Mp4Track, rate: number, child: Uint8Array): Uint8Array {
  const bits = be16(16)
  // The rate is 16.16 fixed point. It is multiplied because 48,000 << 16 would turn negative in
  // JavaScript's 32-bit shifts.
  return mp4Box(type, ...inThisFile, zeroBytes(8), be16(channels), bits, zeroBytes(4), be32(rate * 65_536), child)
}

function described(type: string, { description = zeroBytes(0) }: Mp4Track): Uint8Array {
  return mp4Box(type, description)
}

function vp9Configuration({ vp9 = { profile: 0, level: 31, depth: 8 } }: Mp4Track): Uint8Array {
  const [chroma420, bt709] = [2, bytesOf(1, 1, 1)]
  // Depth takes the upper four bits, chroma the next three, and the lowest says limited range: 8
  // bits give 0x82. The closing zero is the length of the setup data, of which VP9 has none.
  return mp4FullBox('vpcC', 1, 0, bytesOf(vp9.profile, vp9.level, vp9.depth * 16 + chroma420), bt709, be16(0))
}

/** Without a description: low complexity, 48 kHz, stereo. */
function aacConfiguration({ description = bytesOf(0x11, 0x90) }: Mp4Track): Uint8Array {
  const [mpeg4Audio, bufferSize, bitrates] = [bytesOf(0x40, 0x15), bytesOf(0, 0x18, 0), be32([192_000, 128_000])]
  const decoder = mp4Descriptor(4, mpeg4Audio, bufferSize, bitrates, mp4Descriptor(5, description))
  // Descriptors nest: 3 holds 4 and 6, and 4 holds the decoder's setup in 5. Inner ones are built
  // first, as each size covers its content.
  return mp4FullBox('esds', 0, 0, mp4Descriptor(3, zeroBytes(3), decoder, mp4Descriptor(6, bytesOf(2))))
}

/** The fields of the identification header, with their bytes the other way round. */
function opusConfiguration(track: Mp4Track): Uint8Array {
  const head = opusHeadOf(track)
  const view = viewOf(head)
  const [channels, preSkip, rate, gain] = [
    view.getUint8(9),
    view.getUint16(10, true),
    view.getUint32(12, true),
    view.getInt16(16, true),
  ]
  // Family 0 needs no table. For others the rest of the header is copied as it is, since single
  // bytes have no order to turn.
  const mapping = head[18] ? head.subarray(18) : bytesOf(0)
  return mp4Box('dOps', bytesOf(0, channels), be16(preSkip), be32(rate), be16(gain), mapping)
}
