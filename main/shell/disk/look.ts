/** Looking at the disk where nothing has to be there: what is missing, closed to us or a dead link counts as nothing. */
import { type Dirent, lstatSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs'
import { stat } from 'node:fs/promises'

/** For a link, of what it leads to. */
export function statsOf(path: string): Stats | undefined {
  return ifThere(() => statSync(path, { throwIfNoEntry: false })) // most misses then cost no exception
}

export function isFile(path: string): boolean {
  return statsOf(path)?.isFile() === true
}

/**
 * Whether a program can be started from there. What comes from the store of Windows, such as Python and winget, lies on
 * the PATH as a link that only the system itself can follow.
 */
export function isProgram(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false })?.isFile() === true
  } catch {
    return isLink(path)
  }
}

export function isFolder(path: string): boolean {
  return statsOf(path)?.isDirectory() === true
}

export function isLink(path: string): boolean {
  return ifThere(() => lstatSync(path).isSymbolicLink()) === true
}

/** In the order of the file system. */
export function entriesIn(folder: string): Dirent[] {
  return ifThere(() => readdirSync(folder, { withFileTypes: true })) ?? []
}

export function namesIn(folder: string): string[] {
  return ifThere(() => readdirSync(folder)) ?? []
}

export function textOfFile(path: string): string | null {
  return ifThere(() => readFileSync(path, 'utf8')) ?? null
}

export function bytesOfFile(path: string): Buffer | null {
  return ifThere(() => readFileSync(path)) ?? null
}

export async function sizeOfFile(path: string): Promise<number | null> {
  return (await stat(path).catch(() => null))?.size ?? null
}

function ifThere<Found>(look: () => Found): Found | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}
