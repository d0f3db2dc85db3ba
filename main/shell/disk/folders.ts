import { realpathSync } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { isFolder } from './look'

/** Where our own data lies: settings with approvals and keys, conversations, schedules. */
export const dataFolderName = 'orva-data'

/**
 * Whether a path lies in one of the folders, or is one. Judged by where it really leads, so that no link inside a folder
 * opens a way out of it. A path that does not exist yet counts by its nearest existing parent.
 */
export function isInsideFolders(path: string, folders: readonly string[]): boolean {
  const roots = folders.map(realPathOf)
  return mayBeLookedAt(path, roots) && isBelow(realPathOf(path), roots)
}

/** The same while the program goes on: on a network drive that has just gone, a look may take minutes, or never end. */
export async function leadsInside(path: string, folders: readonly string[]): Promise<boolean> {
  const roots = await Promise.all(folders.map(realPlaceOf))
  return mayBeLookedAt(path, roots) && isBelow(await realPlaceOf(path), roots)
}

function mayBeLookedAt(path: string, roots: string[]): boolean {
  const computer = computerOf(path)
  return !computer || roots.some(root => computerOf(root) === computer)
}

/** Judged by the paths alone. */
export function isBelow(path: string, roots: string[]): boolean {
  const place = comparablePath(path)
  return roots
    .map(comparablePath)
    .some(root => place === root || place.startsWith(root.endsWith(sep) ? root : root + sep))
}

/** The same for one folder, which doesn't lie in itself. */
export function liesWithin(path: string, folder: string): boolean {
  return comparablePath(path).startsWith(comparablePath(folder) + sep)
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

/** To be compared with others only: on the disks of Windows and macOS letter case does not count. */
export function comparablePath(path: string): string {
  const ignoresCase = process.platform === 'win32' || process.platform === 'darwin'
  return ignoresCase ? resolve(path).toLowerCase() : resolve(path)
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

/** The same while the program goes on. */
export async function realPlaceOf(path: string): Promise<string> {
  const whole = resolve(path)
  const parent = dirname(whole)
  return realpath(whole).catch(async () =>
    parent === whole ? whole : join(await realPlaceOf(parent), basename(whole)),
  )
}
