import { promisify } from 'node:util'
import { inflateRaw } from 'node:zlib'
import { nameInArchive } from '../../../shared/formats/older-encoding'
import { translate } from '../../../shared/texts/translate'

export interface ZipEntry {
  /** Its path in the archive, with "/" between the names. */
  name: string
  /** As it lies there, to be put into another archive without being unpacked. */
  packed: PackedFile
  /** Null when it has more bytes than that. What an archive says of its sizes can't be trusted. */
  unpack(mostBytes: number): Promise<Uint8Array | null>
}

export interface PackedFile {
  data: Uint8Array
  deflated: boolean
  /** Checksum and length of what it unpacks to. */
  crc: number
  size: number
}

const signatures = {
  end: 0x06054b50,
  largeEnd: 0x06064b50,
  largeEndAt: 0x07064b50,
  directory: 0x02014b50,
  file: 0x04034b50,
}
const flags = { encrypted: 0x1, utf8: 0x800 }
const methods = { stored: 0, deflated: 8 }
const inflate = promisify(inflateRaw)

/** The files of a zip archive, but for those that are encrypted or packed in an unusual way. */
export function readZipEntries(zip: Buffer): ZipEntry[] {
  return [...directoryEntries(zip)].flatMap(at => entryAt(zip, at) ?? [])
}

/** Why some of an archive's files are missing from its entries. */
export function closedInZip(zip: Buffer): 'encrypted' | 'unusual' | undefined {
  const files = [...directoryEntries(zip)]
  if (files.some(at => isEncrypted(zip, at))) return 'encrypted'
  return files.every(at => isPackedAsUsual(zip, at)) ? undefined : 'unusual'
}

/** Where the directory tells of each file. */
function* directoryEntries(zip: Buffer): Generator<number> {
  let { at, count } = directoryOf(zip)
  for (let left = count; left > 0 && holds(zip, at, 46, signatures.directory); left--) {
    yield at
    at += 46 + zip.readUInt16LE(at + 28) + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32)
  }
}

const isEncrypted = (zip: Buffer, at: number) => !!(zip.readUInt16LE(at + 8) & flags.encrypted)
const isPackedAsUsual = (zip: Buffer, at: number) => Object.values(methods).includes(zip.readUInt16LE(at + 10))

function directoryOf(zip: Buffer): { at: number; count: number } {
  const end = endOfDirectory(zip)
  const own = { at: zip.readUInt32LE(end + 16), count: zip.readUInt16LE(end + 10) }
  if (own.at !== elsewhere || end < 20 || !holds(zip, end - 20, 20, signatures.largeEndAt)) return own
  const largeEnd = Number(zip.readBigUInt64LE(end - 12))
  if (!holds(zip, largeEnd, 56, signatures.largeEnd)) return own
  return { at: Number(zip.readBigUInt64LE(largeEnd + 48)), count: Number(zip.readBigUInt64LE(largeEnd + 32)) }
}

/** Only a comment may follow it. */
function endOfDirectory(zip: Buffer): number {
  for (let at = zip.length - 22; at >= Math.max(0, zip.length - 22 - 0xffff); at--) {
    if (holds(zip, at, 22, signatures.end)) return at
  }
  throw new Error(translate('不是有效的 zip 文件'))
}

function holds(zip: Buffer, at: number, length: number, signature: number): boolean {
  return at + length <= zip.length && zip.readUInt32LE(at) === signature
}

/** Stands where a number has no room. Java writes tables so, however small they are. */
const elsewhere = 0xffffffff

/** The sizes of a file and its place, as the directory has them, or else what follows the name there. */
function numbersAt(zip: Buffer, at: number): [size: number, packedSize: number, header: number] {
  const numbers = [24, 20, 42].map(field => zip.readUInt32LE(at + field)) as [number, number, number]
  let extra = at + 46 + zip.readUInt16LE(at + 28)
  const end = Math.min(zip.length, extra + zip.readUInt16LE(at + 30))
  for (; extra + 4 <= end; extra += 4 + zip.readUInt16LE(extra + 2)) {
    if (zip.readUInt16LE(extra) !== 1) continue
    let next = extra + 4
    for (const [i, number] of numbers.entries()) {
      if (number !== elsewhere || next + 8 > end) continue
      numbers[i] = Number(zip.readBigUInt64LE(next))
      next += 8
    }
    break
  }
  return numbers
}

/** Sizes are taken from the directory: a file's own header lacks them when the archive was written as a stream. */
function entryAt(zip: Buffer, at: number): ZipEntry | null {
  const flagged = zip.readUInt16LE(at + 8)
  const method = zip.readUInt16LE(at + 10)
  const [size, packedSize, header] = numbersAt(zip, at)
  const name = decodeZipName(zip.subarray(at + 46, at + 46 + zip.readUInt16LE(at + 28)), flagged)
  const isReadable = !isEncrypted(zip, at) && isPackedAsUsual(zip, at)
  if (name.endsWith('/') || !isReadable || !holds(zip, header, 30, signatures.file)) return null
  const start = header + 30 + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28)
  const packed = zip.subarray(start, start + packedSize)
  return {
    name,
    packed: {
      data: packed,
      deflated: method === methods.deflated,
      crc: zip.readUInt32LE(at + 16),
      size,
    },
    async unpack(mostBytes) {
      if (mostBytes < 0) return null
      const bytes = method === methods.stored ? packed : await inflateWithin(packed, mostBytes + 1)
      return bytes && bytes.length <= mostBytes ? bytes : null
    },
  }
}

function inflateWithin(packed: Buffer, maxOutputLength: number): Promise<Buffer | null> {
  return inflate(packed, { maxOutputLength, chunkSize: 256 * 1024 }).catch(error => {
    if (error.code === 'ERR_BUFFER_TOO_LARGE') return null
    throw error
  })
}

/** Many programs write UTF-8 without saying so, and Windows in Chinese its own encoding. */
function decodeZipName(bytes: Buffer, flagged: number): string {
  const name = bytes.toString('utf8')
  const isRight = flagged & flags.utf8 || !name.includes('\ufffd')
  return (isRight ? name : nameInArchive(bytes.toString('latin1'))).replaceAll('\\', '/')
}
