import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { contentHash } from '../disk/content-hash'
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
  const copy = await keptVersion(after, reader.backupDir)
  if (copy === null) return null
  const bytes = await readForModel(copy, { ...reader, roots: [reader.backupDir] }, largestCopy)
  return found(basename(copy).replace(/^.*?_[\da-f]{16}-/, ''), bytes)
}

/** The copy of a file that held this, by its `contentHash`. Null when there is none, or no longer. */
export async function keptVersion(hash: string, backupDir: string): Promise<string | null> {
  const mark = `_${hashOfFiles([['', hash]])}-`
  const copies = await readdir(backupDir, { recursive: true }).catch(() => [])
  for (const copy of copies.filter(path => basename(path).includes(mark)).reverse()) {
    const path = join(backupDir, copy)
    if ((await contentHash(path)) === hash) return path // a power cut may have emptied it
  }
  return null
}
