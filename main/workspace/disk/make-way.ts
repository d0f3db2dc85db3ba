import { lstat, readdir, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { samePath } from '../../shell'
import { isThere } from '../../shell/disk/is-there'

/**
 * Whether something can come back to its place. Empty folders make way: they are what stays of a folder that was made for
 * a new file when the file is gone. `from`: where the thing is now; on Windows that may be the same place, spelt otherwise.
 */
export async function makeWay(path: string, from?: string): Promise<boolean> {
  if ((from && samePath(from, path)) || !(await isThere(path))) return true
  if (await holdsFile(path)) return false
  await removeEmpty(path)
  return true
}

/** Also true of what is no folder. */
export async function holdsFile(path: string): Promise<boolean> {
  if (!(await lstat(path)).isDirectory()) return true
  for (const name of await readdir(path)) if (await holdsFile(join(path, name))) return true
  return false
}

async function removeEmpty(folder: string): Promise<void> {
  for (const name of await readdir(folder)) await removeEmpty(join(folder, name))
  await rmdir(folder)
}
