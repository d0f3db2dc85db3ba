import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, sep } from 'node:path'
import type { RewindEntry } from '../../../shared/workspace'
import { comparablePath } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash } from '../disk/content-hash'
import { largestCopy } from '../disk/guarded-file'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { skippedFolders } from '../files/search/skipped-folders'
import { markOfChange } from './backups'
import { unstoredAmong } from './stored-files'

/** Nobody waits for a look at more before a command. */
const mostItems = 10_000
/** Nor takes back more file by file. */
const mostCreated = 500

/**
 * Notes what lies in the folders before a command runs. What is called then tells what has been moved or renamed since,
 * by whatever program: the same file, gone from one place and come to another where nothing was. Other files that have come
 * are new.
 */
export async function watchItems(folders: readonly string[], backupDir: string): Promise<() => Promise<RewindEntry[]>> {
  const items = await itemsIn(folders, mostItems)
  const before = new Set(items.map(comparablePath))
  const places = new Map(await versionsOf(items))
  return async () => {
    const now = await itemsIn(folders, mostItems)
    const come = now.filter(path => !before.has(comparablePath(path)))
    const moves: RewindEntry[] = []
    const others: string[] = []
    for (const [version, to] of await versionsOf(come)) {
      const path = places.get(version)
      if (path === undefined || (await isThere(path))) others.push(to)
      // What lay in a folder comes back with it.
      else if (!moves.some(folder => path.startsWith(folder.path + sep)))
        moves.push({ op: 'move', path, to, at: Date.now(), ...(await markOfChange(backupDir, path, to)) })
    }
    if (Math.max(items.length, now.length) === mostItems) return moves // others may have been there
    return [...moves, ...(await creationsOf(others, backupDir))]
  }
}

async function creationsOf(paths: string[], backupDir: string): Promise<RewindEntry[]> {
  const files = await sideBySide(paths, async path => {
    const item = await statOf(path).catch(() => null)
    return item?.isFile() && item.size <= largestCopy ? [path] : []
  })
  const created = await unstoredAmong(files.flat())
  const entries: RewindEntry[] = []
  for (const path of created.length > mostCreated ? [] : created) {
    const after = await contentHash(path)
    const mark = await markOfChange(backupDir, path)
    if (after) entries.push({ op: 'write', path, created: true, after, at: Date.now(), ...mark })
  }
  return entries
}

async function versionsOf(paths: readonly string[]): Promise<[version: string, path: string][]> {
  const items = await sideBySide(paths, path => statOf(path).catch(() => null))
  return paths.flatMap((path, i) => (items[i] ? [[versionOf(items[i]), path]] : []))
}

/** Files and folders, those further up first. */
export async function itemsIn(folders: readonly string[], most = 3000): Promise<string[]> {
  const items = new Set<string>()
  const open = [...folders]
  for (const folder of open) {
    const entries: Dirent[] = await readdir(folder, { withFileTypes: true }).catch(() => [])
    for (const entry of entries) {
      const path = join(folder, entry.name)
      if (items.size === most) return [...items]
      if (items.has(path) || skippedFolders.has(entry.name) || !(entry.isFile() || entry.isDirectory())) continue
      items.add(path)
      if (entry.isDirectory()) open.push(path)
    }
  }
  return [...items]
}
