import { realpathSync } from 'node:fs'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { isFolder } from './look'

/** Where our own data lies: settings with approvals and keys, conversations, schedules. */
export const dataFolderName = 'orva-data'

/**
 * Whether a path lies in one of the folders, or is one. Judged by where it really leads, so that no link inside a folder
 * opens a way out of it. A path that does not exist yet counts by its nearest existing parent.
 */
export function isInsideFolders(path: string, folders: readonly string[]): boolean {
  const roots = folders.map(folder => comparablePath(realPathOf(folder)))
  const computer = computerOf(path)
  if (computer && !roots.some(root => computerOf(root) === computer)) return false
  const place = comparablePath(realPathOf(path))
  return roots.some(root => place === root || place.startsWith(root.endsWith(sep) ? root : root + sep))
}

/** Of a path such as `\\computer\folder`. As soon as anybody looks at one, Windows signs the user in there. */
function computerOf(path: string): string | undefined {
  return /^\\\\[^\\]+/.exec(comparablePath(path))?.[0]
}

/** Of the folders somebody asks for, those that the user has allowed and that are there. */
export function existingFolders(requested: readonly string[], allowed: readonly string[]): string[] {
  return requested.filter(folder => allowed.some(entry => samePath(entry, folder)) && isFolder(folder))
}

export function samePath(a: string, b: string): boolean {
  return comparablePath(a) === comparablePath(b)
}

/** To be compared with others only: on Windows letter case does not count. */
export function comparablePath(path: string): string {
  return process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path)
}

/** The real path of the part that exists, with the rest joined on. */
export function realPathOf(path: string): string {
  const whole = resolve(path)
  try {
    return realpathSync.native(whole)
  } catch {
    const parent = dirname(whole)
    return parent === whole ? whole : join(realPathOf(parent), basename(whole))
  }
}
