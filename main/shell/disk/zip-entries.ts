import { promisify } from 'node:util'
import { inflateRaw } from 'node:zlib'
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

const signatures = { end: 0x06054b50, directory: 0x02014b50, file: 0x04034b50 }
const flags = { encrypted: 0x1, utf8: 0x800 }
const methods = { stored: 0, deflated: 8 }
const inflate = promisify(inflateRaw)

/** The files of a zip archive, but for those that are encrypted or packed in an unusual way. */
export function readZipEntries(zip: Buffer): ZipEntry[] {
  const end = endOfDirectory(zip)
  const entries: ZipEntry[] = []
  let at = zip.readUInt32LE(end + 16)
  for (let left = zip.readUInt16LE(end + 10); left > 0 && holds(zip, at, 46, signatures.directory); left--) {
    const entry = entryAt(zip, at)
    if (entry) entries.push(entry)
    at += 46 + zip.readUInt16LE(at + 28) + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32)
  }
  return entries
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

/** Sizes are taken from the directory: a file's own header lacks them when the archive was written as a stream. */
function entryAt(zip: Buffer, at: number): ZipEntry | null {
  const flagged = zip.readUInt16LE(at + 8)
  const method = zip.readUInt16LE(at + 10)
  const header = zip.readUInt32LE(at + 42)
  const name = decodeZipName(zip.subarray(at + 46, at + 46 + zip.readUInt16LE(at + 28)), flagged)
  const isReadable = !(flagged & flags.encrypted) && Object.values(methods).includes(method)
  if (name.endsWith('/') || !isReadable || !holds(zip, header, 30, signatures.file)) return null
  const start = header + 30 + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28)
  const packed = zip.subarray(start, start + zip.readUInt32LE(at + 20))
  return {
    name,
    packed: {
      data: packed,
      deflated: method === methods.deflated,
      crc: zip.readUInt32LE(at + 16),
      size: zip.readUInt32LE(at + 24),
    },
    async unpack(mostBytes) {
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

/** Many programs write UTF-8 without saying so. */
function decodeZipName(bytes: Buffer, flagged: number): string {
  const name = bytes.toString('utf8')
  return (flagged & flags.utf8 || !name.includes('\ufffd') ? name : bytes.toString('latin1')).replaceAll('\\', '/')
}
