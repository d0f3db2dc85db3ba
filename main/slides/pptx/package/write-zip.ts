import { createReadStream } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { promisify } from 'node:util'
import { crc32, deflateRaw } from 'node:zlib'
import type { PackedFile } from '../../../shell/disk/zip-entries'

/** Bytes to be packed, an entry of another archive, or a large file that goes in as it is. */
export type ZipContent = Uint8Array | PackedFile | { path: string }

type Facts = Omit<PackedFile, 'data'> & { packedSize: number }

const deflate = promisify(deflateRaw)
const chunkSize = 256 * 1024
/** Enough to have a few pictures among them. With all at once, every other use of a file would wait for a thread. */
const packedAtOnce = 16

/** Never holds up the program: packing is done in Node's own threads, and large files pass through in pieces. */
export async function writeZip(path: string, entries: readonly (readonly [name: string, ZipContent])[]): Promise<void> {
  const file = await open(path, 'w', 0o600)
  try {
    const archive = new Archive(file)
    for (let at = 0; at < entries.length; at += packedAtOnce) {
      const group = entries.slice(at, at + packedAtOnce).map(async ([name, content]) => ({
        name: Buffer.from(name),
        content: content instanceof Uint8Array ? await pack(content) : content,
      }))
      for (const { name, content } of await Promise.all(group)) {
        await ('path' in content ? archive.addFile(name, content.path) : archive.addPacked(name, content))
      }
    }
    await archive.end()
  } finally {
    await file.close()
  }
}

async function pack(bytes: Uint8Array): Promise<PackedFile> {
  return { data: await deflate(bytes, { level: 6, chunkSize }), deflated: true, crc: crc32(bytes), size: bytes.length }
}

class Archive {
  private length = 0
  private readonly directory: Buffer[] = []
  /** The end of the archive, as far as it is not written yet: most parts of a deck are too small for a write each. */
  private waiting: Uint8Array[] = []
  private written = 0

  constructor(private readonly file: FileHandle) {}

  async addPacked(name: Buffer, { data, ...packed }: PackedFile): Promise<void> {
    const facts = { ...packed, packedSize: data.length }
    this.directory.push(directoryEntry(name, facts, this.length))
    await this.append(fileHeader(name, facts), data)
  }

  /** The file's header is written twice, as the checksum is known only at the end. */
  async addFile(name: Buffer, path: string): Promise<void> {
    const start = this.length
    const facts = { deflated: false, crc: 0, size: 0, packedSize: 0 }
    await this.append(fileHeader(name, facts))
    for await (const chunk of createReadStream(path, { highWaterMark: 4 * chunkSize })) {
      facts.crc = crc32(chunk, facts.crc)
      facts.packedSize = facts.size += chunk.length
      await this.append(chunk)
    }
    await this.flush()
    await this.file.writev([fileHeader(name, facts)], start)
    this.directory.push(directoryEntry(name, facts, start))
  }

  async end(): Promise<void> {
    const [count, directory] = [this.directory.length, Buffer.concat(this.directory)]
    await this.append(
      directory,
      record(u32(0x06054b50), u32(0), u16(count), u16(count), u32(directory.length), u32(this.length), u16(0)),
    )
    await this.flush()
  }

  private async append(...pieces: Uint8Array[]): Promise<void> {
    this.waiting.push(...pieces)
    for (const piece of pieces) this.length += piece.length
    if (this.length - this.written >= chunkSize) await this.flush()
  }

  private async flush(): Promise<void> {
    const { bytesWritten } = await this.file.writev(this.waiting, this.written)
    this.written += bytesWritten
    this.waiting = []
    if (this.written < this.length) throw new Error('the file could not be written whole: the disk may be full')
  }
}

const version = 20
const namesInUtf8 = 0x800
/** 1 January 1980, as Office writes it: a deck's dates are in its properties. */
const noDate = 0x00210000

function fileHeader(name: Buffer, facts: Facts): Buffer {
  return record(u32(0x04034b50), description(name, facts), name)
}

function directoryEntry(name: Buffer, facts: Facts, start: number): Buffer {
  const noCommentOrRights = Buffer.alloc(10)
  return record(u32(0x02014b50), u16(version), description(name, facts), noCommentOrRights, u32(start), name)
}

function description(name: Buffer, { deflated, crc, packedSize, size }: Facts): Buffer {
  const how = record(u16(version), u16(namesInUtf8), u16(deflated ? 8 : 0), u32(noDate))
  return record(how, u32(crc), u32(packedSize), u32(size), u16(name.length), u16(0))
}

const record = (...fields: Buffer[]) => Buffer.concat(fields)
const u16 = (value: number) => littleEndian(value, 2)
const u32 = (value: number) => littleEndian(value, 4)

function littleEndian(value: number, length: number): Buffer {
  const bytes = Buffer.allocUnsafe(length)
  bytes.writeUIntLE(value, 0, length)
  return bytes
}
