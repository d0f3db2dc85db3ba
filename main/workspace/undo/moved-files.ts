import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, sep } from 'node:path'
import type { RewindEntry } from '../../../shared/workspace'
import { isThere } from '../../shell/disk/is-there'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { skippedFolders } from '../files/search/skipped-folders'
import { markOfChange } from './backups'

/** Nobody waits for a look at more before a command. */
const mostItems = 3000

/**
 * Notes what lies in the folders before a command runs. What is called then tells what has been moved or renamed since,
 * by whatever program: the same file, gone from one place and come to another where nothing was.
 */
export async function watchMoves(folders: readonly string[], backupDir: string): Promise<() => Promise<RewindEntry[]>> {
  const before = new Set(await itemsIn(folders))
  const places = new Map(await versionsOf([...before]))
  return async () => {
    const come = (await itemsIn(folders)).filter(path => !before.has(path))
    const moves: RewindEntry[] = []
    for (const [version, to] of await versionsOf(come)) {
      const path = places.get(version)
      // What lay in a folder comes back with it.
      if (path === undefined || moves.some(folder => path.startsWith(folder.path + sep)) || (await isThere(path)))
        continue
      moves.push({ op: 'move', path, to, at: Date.now(), ...(await markOfChange(backupDir, path, to)) })
    }
    return moves
  }
}

async function versionsOf(paths: readonly string[]): Promise<[version: string, path: string][]> {
  const items = await sideBySide(paths, path => statOf(path).catch(() => null))
  return paths.flatMap((path, i) => (items[i] ? [[versionOf(items[i]), path]] : []))
}

/** Files and folders, those further up first. */
export async function itemsIn(folders: readonly string[]): Promise<string[]> {
  const items = new Set<string>()
  const open = [...folders]
  for (const folder of open) {
    const entries: Dirent[] = await readdir(folder, { withFileTypes: true }).catch(() => [])
    for (const entry of entries) {
      const path = join(folder, entry.name)
      if (items.size === mostItems) return [...items]
      if (items.has(path) || skippedFolders.has(entry.name) || !(entry.isFile() || entry.isDirectory())) continue
      items.add(path)
      if (entry.isDirectory()) open.push(path)
    }
  }
  return [...items]
}
