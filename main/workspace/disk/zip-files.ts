import { crc32 } from 'node:zlib'
import { unzipSync } from 'fflate'
import { sizeText } from '../../../shared/basics/format'
import { nameInArchive } from '../../../shared/formats/older-encoding'
import type { MailFile } from '../../../shared/mail/mail'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'

/** In memory. A file that unpacks to more is made to fill it. */
export const largestZip = 500 * 1024 * 1024

/** The files of an archive, a line each. */
export function zipText({ moved }: { moved: Uint8Array }): string {
  const lines: string[] = []
  unzip(moved, (name, size) => {
    if (!name.endsWith('/')) lines.push(`${name} (${sizeText(size)})`)
    return false
  })
  return lines.join('\n')
}

/** Null when there is no such file in it. */
export function fileInZip(bytes: Uint8Array, wanted: string): Uint8Array | null {
  let found = false // the same name may stand there thousands of times
  const isWanted = (name: string, size: number) => {
    if (found || withSlashes(name) !== withSlashes(wanted) || size > largestZip) return false
    found = true
    return true
  }
  const [file] = Object.values(unzip(bytes, isWanted))
  if (!file) return null
  // The unpacker takes a locked file for an open one.
  const sum = Buffer.alloc(4)
  sum.writeUInt32LE(crc32(file))
  if (file.length > 0 && !Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes(sum)) throw broken()
  return file
}

/** The first file of each name, as long as there is room for them. */
export function filesInZip(bytes: Uint8Array): MailFile[] {
  const names = new Set<string>()
  let left = largestZip
  const files = unzip(bytes, (name, size) => {
    if (names.has(name) || size > left) return false
    names.add(name)
    left -= size
    return true
  })
  return Object.entries(files).map(([name, file]) => ({ name: nameInArchive(name), bytes: () => file }))
}

/** Some Windows programs write the other ones. */
const withSlashes = (name: string) => name.replaceAll('\\', '/')

function unzip(bytes: Uint8Array, filter: (name: string, size: number) => boolean): Record<string, Uint8Array> {
  try {
    return unzipSync(bytes, { filter: ({ name, originalSize }) => filter(nameInArchive(name), originalSize) })
  } catch {
    throw broken()
  }
}

const broken = () => new ToolInputError(translate('压缩包损坏了，或者有密码'))
