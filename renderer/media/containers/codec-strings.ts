// How the browser calls a codec, from the configuration record that a file holds of it.

import { viewOf } from '../../../shared/basics/bytes'
import { twoDigits } from '../../../shared/basics/format'
import { lookUp } from '../../../shared/basics/look-up'

/** What the browser calls a codec, by the type of the sample entry. Empty for what we don't know. */
export function mp4CodecString(type: string, record: Uint8Array): string {
  return lookUp(mp4Codecs, type)?.(record, type) ?? ''
}

export function webmCodecString(codecId: string, record: Uint8Array = new Uint8Array()): string {
  // AVC needs bytes 1 to 3. With a shorter record it stays empty, while AV1 gets a fixed string.
  const described = record.length >= 4
  const names: Record<string, string> = {
    V_VP8: 'vp8',
    V_VP9: 'vp09.00.10.08',
    V_AV1: described ? av1(record) : 'av01.0.08M.08',
    'V_MPEG4/ISO/AVC': described ? avc(record, 'avc1') : '',
  }
  return lookUp(names, codecId) ?? ''
}

const mp4Codecs: Record<string, (record: Uint8Array, type: string) => string> = {
  avc1: avc,
  avc3: avc,
  hvc1: hevc,
  hev1: hevc,
  vp09: ([, , , , profile = 0, level = 0, depth = 0]) =>
    `vp09.${[profile, level, depth >> 4].map(twoDigits).join('.')}`,
  vp08: () => 'vp8',
  av01: av1,
}

function avc(record: Uint8Array, type: string): string {
  // 0x64, 0x00, 0x0a become "64000a"; without the padding the zeros would be lost.
  return `${type}.${[...record.subarray(1, 4)].map(byte => byte.toString(16).padStart(2, '0')).join('')}`
}

function hevc(record: Uint8Array, type: string): string {
  const view = viewOf(record)
  const general = view.getUint8(1)
  const profile = `${['', 'A', 'B', 'C'][general >> 6]}${general & 31}`
  // The flags are written with their lowest bit first: 0x60000000 becomes 6. Without the padding
  // to 32 digits the reversed number would be shifted.
  const flagsReversed = [...view.getUint32(2).toString(2).padStart(32, '0')].reverse().join('')
  const level = `${general & 0x20 ? 'H' : 'L'}${view.getUint8(12)}`
  const constraints = [...record.subarray(6, 12)]
  // Only zeros at the end are dropped: 0x90 and five zeros leave "90", but a zero between others
  // stays.
  while (constraints.at(-1) === 0) constraints.pop()
  const rest = constraints.map(byte => byte.toString(16).toUpperCase())
  return [type, profile, Number.parseInt(flagsReversed, 2).toString(16), level, ...rest].join('.')
}

function av1([, profileAndLevel = 0, flags = 0]: Uint8Array): string {
  // 0x40 alone means 10 bits, with 0x20 as well 12. Bytes 0x08 and 0x40 give "av01.0.08M.10".
  const depth = flags & 0x40 ? (flags & 0x20 ? 12 : 10) : 8
  return `av01.${profileAndLevel >> 5}.${twoDigits(profileAndLevel & 31)}${flags & 0x80 ? 'H' : 'M'}.${twoDigits(depth)}`
}
