import { type UnzipFileFilter, unzipSync } from 'fflate'
import { translate } from '../../../shared/texts/translate'

/** No document needs more; an archive that unpacks to more than this is made to fill the memory. */
const mostBytes = 256 * 1024 * 1024

/** An archive in memory. Its entries are unpacked as they are asked for. */
export interface Zip {
  /** Paths of all entries. */
  names: string[]
  /** Undefined when there is no such entry. */
  bytes(name: string): Uint8Array | undefined
  text(name: string): string | undefined
}

/** Fails when the bytes are no archive. */
export function openZip(bytes: Uint8Array): Zip {
  const names: string[] = []
  /** Of the entries read so far, by name. */
  const sizes = new Map<string, number>()
  unzip(bytes, ({ name }) => {
    names.push(name)
    return false
  })
  const read = (wanted: string) =>
    unzip(bytes, ({ name, originalSize }) => {
      if (name !== wanted) return false
      sizes.set(name, originalSize)
      const total = [...sizes.values()].reduce((sum, size) => sum + size)
      if (total > mostBytes) throw new Error(translate('文件太大，无法提取文字'))
      return true
    })[wanted]
  return {
    names,
    bytes: read,
    text(name) {
      const found = read(name)
      return found && new TextDecoder().decode(found)
    },
  }
}

function unzip(bytes: Uint8Array, filter: UnzipFileFilter): Record<string, Uint8Array> {
  try {
    return unzipSync(bytes, { filter })
  } catch (error) {
    throw error instanceof Error && 'code' in error ? new Error(translate('文件已损坏')) : error
  }
}
