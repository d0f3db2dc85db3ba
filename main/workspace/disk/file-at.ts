import { extname } from 'node:path'
import { sizeText } from '../../../shared/basics/format'
import { endingsOf } from '../../../shared/formats/file-kinds'
import { readMail } from '../../../shared/mail/mail'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { existingToolPath } from '../tool-path'
import { largestCopy, readGuarded } from './guarded-file'
import { statOf } from './stat-of'
import { fileInZip } from './zip-files'

interface Found {
  bytes: Uint8Array
  /** In small letters, without the dot. */
  ext: string
}

/** A file in the open folders, or inside an archive or a mail there. Null when there is none. */
export async function fileAt(path: string, roots: readonly string[], most = largestCopy): Promise<Found | null> {
  const read = async (path: string) => {
    const place = await existingToolPath(path, roots)
    const info = await statOf(place)
    if (!info?.isFile()) return null
    if (info.size > most)
      throw new ToolInputError(translate('文件太大（{0}），无法整体读取', sizeText(Number(info.size))))
    return found(place, await readGuarded(place, roots, most))
  }
  return (await read(path)) ?? innerFile(path, read)
}

/** In a path that goes on. */
const holder = new RegExp(`\\.(?:${endingsOf('zip', 'mail').join('|')})(?=[#/\\\\])`, 'gi')

/**
 * "photos.zip/beach.jpg", "letter.eml/bill.pdf": a file in an archive or a mail, by its very name there. It never becomes
 * a path. `read` gives the outer one, if there is any.
 */
export async function innerFile(
  path: string,
  read: (outer: string) => Found | null | Promise<Found | null>,
): Promise<Found | null> {
  for (const { index, 0: ending } of path.matchAll(holder)) {
    const end = index + ending.length
    const outer = await read(path.slice(0, end))
    if (!outer) continue
    const name = path.slice(end + 1)
    const inside = (name: string) => {
      const bytes = outer.ext === 'zip' ? fileInZip(outer.bytes, name) : fileInMail(outer.bytes, name)
      return bytes && found(name, bytes)
    }
    return inside(name) ?? innerFile(name, inside)
  }
  return null
}

const found = (name: string, bytes: Uint8Array): Found => ({ bytes, ext: extname(name).slice(1).toLowerCase() })

function fileInMail(bytes: Uint8Array, wanted: string): Uint8Array | null {
  return (
    readMail(bytes)
      .files.find(({ name }) => name === wanted)
      ?.bytes() ?? null
  )
}
