import type { Packet } from './demuxed-file'
import type { EbmlReader } from './ebml'

const [none, xiph, sameSize] = [0, 1, 2]

/**
 * The frames of a block. Small ones, as of sound, may share it ("lacing"): it then begins with their count, and with the
 * sizes of all but the last, unless they are the same.
 */
export function framesIn(
  reader: EbmlReader,
  { start, end }: { start: number; end: number },
  lacing: number,
): Omit<Packet, 'us'>[] {
  if (start >= end) return []
  if (lacing === none) return [{ offset: start, size: end - start }]
  const count = (reader.bytes[start] ?? 0) + 1
  const sizes: number[] = []
  let at = start + 1
  while (sizes.length < count - 1 && lacing !== sameSize) {
    const next = lacing === xiph ? sumAt(reader.bytes, at) : differenceAt(reader, at, sizes.at(-1))
    sizes.push(next.size)
    at = next.end
  }
  const [told, room] = [sizes.reduce((sum, size) => sum + size, 0), end - at]
  const all = lacing === sameSize ? Array<number>(count).fill(room / count) : [...sizes, room - told]
  if (all.some(size => size < 1 || !Number.isInteger(size))) return [] // damaged
  return all.map(size => ({ offset: (at += size) - size, size }))
}

/** A size as the sum of bytes, of which only the last is below 255. */
function sumAt(bytes: Uint8Array, at: number): { size: number; end: number } {
  let [size, end] = [0, at]
  while (bytes[end] === 255) size += bytes[end++] ?? 0
  return { size: size + (bytes[end] ?? 0), end: end + 1 }
}

/** The first size is written whole, each other one as what it has more or less than the one before. */
function differenceAt(reader: EbmlReader, at: number, before?: number): { size: number; end: number } {
  const { value, end } = reader.numberAt(at)
  return { size: before === undefined ? value : before + value - (2 ** (7 * (end - at) - 1) - 1), end }
}
