import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { largestCopy, type Reader, readForModel } from '../disk/guarded-file'
import { type Found, found } from '../disk/inner-files'
import { hashOfFiles } from './backups'

/**
 * What a change had made of a file before the user took it back. The id is the one that later turns tell: it names the
 * content. Null when there is no copy of it, or no longer.
 */
export async function undoneVersion(id: string, reader: Reader & { backupDir: string }): Promise<Found | null> {
  const [, after] = /^undone-([\da-f]{16})$/.exec(id) ?? []
  if (!after) return null
  const mark = `_${hashOfFiles([['', after]])}-`
  const copies = await readdir(reader.backupDir, { recursive: true }).catch(() => [])
  const copy = copies.findLast(path => basename(path).includes(mark))
  if (copy === undefined) return null
  const bytes = await readForModel(join(reader.backupDir, copy), { ...reader, roots: [reader.backupDir] }, largestCopy)
  return found(copy.slice(copy.indexOf(mark) + mark.length), bytes)
}
