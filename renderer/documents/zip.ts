import { type UnzipFileFilter, unzipSync } from 'fflate'
import { nameInArchive, wideEncodingOf } from '../../shared/formats/older-encoding'
import { translate } from '../../shared/texts/translate'
import { ClosedFile } from './closed-file'

/** No document needs more; an archive that unpacks to more than this is made to fill the memory. */
const mostBytes = 256 * 1024 * 1024

/** An archive in memory. Its entries are unpacked as they are asked for, in capitals or not. */
export interface Zip {
  /** Paths of all entries, in small letters. */
  names: string[]
  has(name: string): boolean
  /** Undefined when there is no such entry. */
  bytes(name: string): Uint8Array | undefined
  text(name: string): string | undefined
}

export const isZip = (bytes: Uint8Array) => bytes[0] === 0x50 && bytes[1] === 0x4b

/** Fails when the bytes are no archive. */
export function openZip(bytes: Uint8Array): Zip {
  /** The entries' names as they are stored, by their plain form. */
  const names = new Map<string, string>()
  /** The sizes of the entries read so far, by name. */
  const sizes = new Map<string, number>()
  unzip(bytes, ({ name }) => {
    names.set(plain(name), name)
    return false
  })
  const read = (asked: string) => {
    const wanted = names.get(plain(asked))
    if (wanted === undefined) return undefined
    let found = false // the same name may stand there thousands of times
    return unzip(bytes, ({ name, originalSize }) => {
      if (found || name !== wanted) return false
      found = true
      sizes.set(name, originalSize)
      const total = [...sizes.values()].reduce((sum, size) => sum + size)
      if (total > mostBytes) throw new ClosedFile(translate('文件太大，无法提取文字'))
      return true
    })[wanted]
  }
  return {
    names: [...names.keys()],
    has: name => names.has(plain(name)),
    bytes: read,
    text(name) {
      const found = read(name)
      return found && new TextDecoder(wideEncodingOf(found) ?? 'utf-8').decode(found)
    },
  }
}

const small = 100_000

/** What people pack, by the names they gave; without folders and what a Mac adds. Fails when the bytes are no archive. */
export function filesInZip(bytes: Uint8Array): { name: string; size: number; bytes(): Uint8Array }[] {
  // The unpacker takes a locked file for an open one.
  if ((bytes[6] ?? 0) & 1) throw new ClosedFile(translate('这个文件有密码保护，打不开'))
  const files = new Map<string, number>()
  unzip(bytes, ({ name, originalSize }) => {
    if (!/[\\/]$|^__MACOSX\/|(?:^|\/)\.DS_Store$/.test(name) && !files.has(name)) files.set(name, originalSize)
    return false
  })
  const all = [...files]
  let left = mostBytes
  let read: Record<string, Uint8Array> = {}
  return all.map(([stored, size], i) => ({
    name: nameInArchive(stored),
    size,
    bytes() {
      left -= size
      if (left < 0) throw new ClosedFile(translate('文件太大，无法提取文字'))
      if (!Object.hasOwn(read, stored)) {
        // The unpacker goes through the whole list each time: with the next small files, as there may be thousands.
        const wanted = new Set([
          stored,
          ...all.slice(i + 1, i + 500).flatMap(([name, size]) => (size < small ? name : [])),
        ])
        read = unzip(bytes, ({ name }) => wanted.delete(name)) // a name may stand there again and again
      }
      return read[stored] ?? new Uint8Array()
    },
  }))
}

/** Some programs write paths as Windows does, or begin them with a slash. */
function plain(name: string): string {
  return name.replaceAll('\\', '/').replace(/^\//, '').toLowerCase()
}

function unzip(bytes: Uint8Array, filter: UnzipFileFilter): Record<string, Uint8Array> {
  try {
    return unzipSync(bytes, { filter })
  } catch (error) {
    if (!(error instanceof Error && 'code' in error)) throw error
    throw new ClosedFile(isLocked(bytes) ? translate('这个文件有密码保护，打不开') : translate('文件已损坏'))
  }
}

/** Office stores a document with a password as an encrypted part of its older kind of file. */
function isLocked(bytes: Uint8Array): boolean {
  const isOlderKind = [0xd0, 0xcf, 0x11, 0xe0].every((byte, at) => bytes[at] === byte)
  return isOlderKind && new TextDecoder('utf-16le').decode(bytes).includes('EncryptedPackage')
}
