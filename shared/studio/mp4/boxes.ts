/*
 * Wraps payloads into the nested, length-prefixed boxes and descriptors of an MP4 file.
 */
import { asciiBytes, be16, be32, bytesOf, concatBytes, sizeOfAll } from '../../basics/bytes'

export function mp4Box(type: string, ...payload: Uint8Array[]): Uint8Array {
  // The size counts its own four bytes and the four of the type.
  return concatBytes([be32(sizeOfAll(payload) + 8), asciiBytes(type), ...payload])
}

export function mp4FullBox(type: string, version: number, flags: number, ...payload: Uint8Array[]): Uint8Array {
  return mp4Box(type, bytesOf(version, flags >> 16), be16(flags), ...payload)
}

/** A descriptor's size always takes four bytes, of seven bits each. */
export function mp4Descriptor(tag: number, ...payload: Uint8Array[]): Uint8Array {
  // 200 is written as 80 80 81 48: the high bit says that another byte follows.
  const size = sizeOfAll(payload)
  return concatBytes([
    bytesOf(tag, 0x80 | (size >> 21), 0x80 | (size >> 14), 0x80 | (size >> 7), size & 0x7f),
    ...payload,
  ])
}

export const unityMatrix = be32([0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000])
