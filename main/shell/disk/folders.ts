import { realpathSync } from 'node:fs'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { isFolder } from './look'

/**
 * Whether a path lies in one of the folders, or is one. Judged by where it really leads, so that no link inside a folder
 * opens a way out of it. A path that does not exist yet counts by its nearest existing parent.
 */
export function isInsideFolders(path: string, folders: readonly string[]): boolean {
  const place = comparablePath(realPathOf(path))
  return folders.some(folder => {
    const root = comparablePath(realPathOf(folder))
    return place === root || place.startsWith(root.endsWith(sep) ? root : root + sep)
  })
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
