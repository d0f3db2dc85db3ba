import { asciiBytes, bytesOf, concatBytes } from '../../../shared/basics/bytes'
import { lookUp } from '../../../shared/basics/look-up'
import type { PlainFormat, SoundFormat } from './demuxed-file'
import type { Mp4BoxReader } from './mp4-box'

type Find = (type: string) => Mp4BoxReader | undefined

/** How a sound track is to be decoded, from the entry that describes its samples. */
export function mp4SoundFormat(entry: Mp4BoxReader): SoundFormat {
  // QuickTime has longer entries of its own, and puts the decoder's settings a box deeper.
  const version = entry.u16(8)
  const [rate, channels] = version === 2 ? [entry.f64(32), entry.u32(40)] : [entry.u32(24) / 65_536, entry.u16(16)]
  const boxes = entry.boxes([28, 44, 64][version])
  const settings = [...boxes, ...boxes.flatMap(box => (box.type === 'wave' ? box.boxes() : []))]
  const find: Find = type => settings.find(box => box.type === type)
  return { codec: entry.type, rate: Math.round(rate), channels, ...lookUp(formats, entry.type)?.(find, entry) }
}

const formats: Record<string, (find: Find, entry: Mp4BoxReader) => Partial<SoundFormat> | undefined> = {
  mp4a: find => elementaryFormat(find('esds')?.body),
  '.mp3': () => ({ codec: 'mp3' }),
  Opus: find => ({ codec: 'opus', description: opusHead(find('dOps')?.body) }),
  fLaC: find => ({ codec: 'flac', description: flacHead(find('dfLa')?.body) }),
  sowt: () => plain(16, { highFirst: false }),
  twos: () => plain(16),
  in24: find => plain(24, { highFirst: !isLittle(find) }),
  in32: find => plain(32, { highFirst: !isLittle(find) }),
  fl32: find => plain(32, { highFirst: !isLittle(find), float: true }),
  lpcm: (_, entry) => plain(entry.u32(48), { highFirst: (entry.u32(52) & 2) > 0, float: (entry.u32(52) & 1) > 0 }),
}

function plain(bits: number, format: Partial<PlainFormat> = {}): Partial<SoundFormat> {
  return { plain: { size: bits / 8, float: false, highFirst: true, ...format } }
}

function isLittle(find: Find): boolean {
  return find('enda')?.u16(0) === 1
}

const mp3Types = [0x69, 0x6b]

/** "mp4a" stands for whatever its elementary stream descriptor says. */
function elementaryFormat(body: Uint8Array = new Uint8Array()): Partial<SoundFormat> | undefined {
  const stream = descriptorAt(body, 4)
  const decoder = descriptorAt(body, stream.start + 3)
  const settings = descriptorAt(body, decoder.start + 13)
  const description = body.slice(settings.start, settings.end)
  if (mp3Types.includes(body[decoder.start] ?? 0)) return { codec: 'mp3' }
  return { codec: `mp4a.40.${(description[0] ?? 0) >> 3 || 2}`, description }
}

/** Where the body of a descriptor lies. Its size is written in groups of seven bits. */
function descriptorAt(body: Uint8Array, at: number): { start: number; end: number } {
  let [start, size, byte] = [at + 1, 0, 0x80]
  while (byte & 0x80) {
    byte = body[start++] ?? 0
    size = size * 128 + (byte & 0x7f)
  }
  return { start, end: start + size }
}

/** As other files have it. The edit list skips what the decoder needs to get going, so it is told of none. */
function opusHead(body: Uint8Array = new Uint8Array()): Uint8Array {
  const [, channels = 2, , , ...rest] = body
  const [rate, gain, mapping] = [rest.slice(0, 4).reverse(), rest.slice(4, 6).reverse(), rest.slice(6)]
  return concatBytes([asciiBytes('OpusHead'), bytesOf(1, channels, 0, 0, ...rate, ...gain, ...mapping)])
}

function flacHead(body: Uint8Array = new Uint8Array()): Uint8Array {
  return concatBytes([asciiBytes('fLaC'), body.subarray(4)])
}
