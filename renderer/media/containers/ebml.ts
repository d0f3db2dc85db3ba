// EBML, of which WebM files are made: every element is its id, its size and its body.
import { asciiBytes, asciiOf, concatBytes, sizeOfAll, viewOf } from '../../../shared/basics/bytes'

export const ids = {
  EBML: 0x1a45dfa3,
  EBMLVersion: 0x4286,
  EBMLReadVersion: 0x42f7,
  EBMLMaxIDLength: 0x42f2,
  EBMLMaxSizeLength: 0x42f3,
  DocType: 0x4282,
  DocTypeVersion: 0x4287,
  DocTypeReadVersion: 0x4285,
  Segment: 0x18538067,
  SeekHead: 0x114d9b74,
  Info: 0x1549a966,
  TimestampScale: 0x2ad7b1,
  MuxingApp: 0x4d80,
  WritingApp: 0x5741,
  Duration: 0x4489,
  Tracks: 0x1654ae6b,
  TrackEntry: 0xae,
  TrackNumber: 0xd7,
  TrackUID: 0x73c5,
  FlagLacing: 0x9c,
  CodecID: 0x86,
  TrackType: 0x83,
  CodecPrivate: 0x63a2,
  CodecDelay: 0x56aa,
  SeekPreRoll: 0x56bb,
  Video: 0xe0,
  PixelWidth: 0xb0,
  PixelHeight: 0xba,
  DisplayWidth: 0x54b0,
  DisplayHeight: 0x54ba,
  Audio: 0xe1,
  SamplingFrequency: 0xb5,
  Channels: 0x9f,
  BitDepth: 0x6264,
  Cues: 0x1c53bb6b,
  CuePoint: 0xbb,
  CueTime: 0xb3,
  CueTrackPositions: 0xb7,
  CueTrack: 0xf7,
  CueClusterPosition: 0xf1,
  Cluster: 0x1f43b675,
  Timestamp: 0xe7,
  SimpleBlock: 0xa3,
  BlockGroup: 0xa0,
  Block: 0xa1,
  ReferenceBlock: 0xfb,
  Tags: 0x1254c367,
  Chapters: 0x1043a770,
  Attachments: 0x1941a469,
}

type Name = keyof typeof ids

/** A number is written as a whole one without a sign. */
export function element(name: Name, ...body: (number | string | Uint8Array)[]): Uint8Array {
  const parts = body.map(part =>
    typeof part === 'number' ? uintBytes(part) : typeof part === 'string' ? asciiBytes(part) : part,
  )
  return concatBytes([elementHeader(name, sizeOfAll(parts)), ...parts])
}

export function floatBytes(value: number): Uint8Array {
  const bytes = new Uint8Array(8)
  viewOf(bytes).setFloat64(0, value)
  return bytes
}

/** The header alone, for bodies that are too large to be copied at every level. */
export function elementHeader(name: Name, size: number): Uint8Array {
  let length = 1
  while (size >= 2 ** (7 * length) - 1) length++ // all ones would mean "unknown"
  const id = uintBytes(ids[name])
  const header = concatBytes([id, uintBytes(size, length)])
  header[id.length] = (header[id.length] ?? 0) | (0x100 >> length)
  return header
}

function uintBytes(value: number, least = 1): Uint8Array {
  let length = least
  while (value >= 256 ** length) length++
  const bytes = new Uint8Array(length)
  for (let at = length - 1, rest = value; at >= 0; at--, rest = Math.floor(rest / 256)) bytes[at] = rest % 256
  return bytes
}

export interface EbmlElement {
  id: number
  /** Places in the file. */
  start: number
  body: number
  end: number
  /** Written while recording: it has no size. */
  open: boolean
  /** The element would reach beyond what it lies in. */
  cut: boolean
}

/** Never throws: a walk ends where a header can't be read. */
export class EbmlReader {
  constructor(readonly bytes: Uint8Array) {}

  elementAt(start: number, limit: number): EbmlElement | undefined {
    const idLength = this.lengthAt(start)
    if (idLength > 4 || start + idLength >= limit) return undefined
    const size = this.numberAt(start + idLength)
    if (size.end > limit || size.end - start - idLength > 8) return undefined
    const end = size.allOnes ? limit : size.end + size.value
    const id = this.uint({ body: start, end: start + idLength })
    return { id, start, body: size.end, end: Math.min(end, limit), open: size.allOnes, cut: end > limit }
  }

  *children({ body, end }: EbmlElement): Generator<EbmlElement> {
    for (let child = this.elementAt(body, end); child; child = this.elementAt(child.end, end)) yield child
  }

  child(parent: EbmlElement | undefined, name: Name): EbmlElement | undefined {
    return parent && [...this.children(parent)].find(({ id }) => id === ids[name])
  }

  /** A number that tells its own length, as sizes do. */
  numberAt(start: number): { value: number; end: number; allOnes: boolean } {
    const length = this.lengthAt(start)
    const mask = 0xff >> length
    let value = (this.bytes[start] ?? 0) & mask
    let allOnes = value === mask
    for (let at = start + 1; at < start + length; at++) {
      value = value * 256 + (this.bytes[at] ?? 0)
      allOnes &&= this.bytes[at] === 0xff
    }
    return { value, end: start + length, allOnes }
  }

  /** What is missing counts as 0, or as empty. */
  uint(element?: Span): number {
    return this.bodyOf(element).reduce((value, byte) => value * 256 + byte, 0)
  }

  float(element?: Span): number {
    const body = this.bodyOf(element)
    return body.length === 8 ? viewOf(body).getFloat64(0) : body.length === 4 ? viewOf(body).getFloat32(0) : 0
  }

  text(element?: Span): string {
    return asciiOf(this.bodyOf(element).subarray(0, 64)).replace(/\0+$/, '')
  }

  bodyOf({ body, end }: Span = { body: 0, end: 0 }): Uint8Array {
    return this.bytes.subarray(body, end)
  }

  private lengthAt(at: number): number {
    return Math.clz32(this.bytes[at] ?? 0) - 23
  }
}

type Span = Pick<EbmlElement, 'body' | 'end'>
