import { existsSync } from 'node:fs'
import { readdir, stat, statfs } from 'node:fs/promises'
import { dirname, join, parse, resolve } from 'node:path'
import { sizeOfFile } from '../../shell'

/** Questions to the disk. What can't be read counts as empty; a folder that is not there yet, as its nearest parent. */

/** In 10^9 bytes. */
export async function freeDiskGB(path: string): Promise<number | null> {
  const drive = await statfs(nearestExisting(path)).catch(() => null)
  return drive && Math.round((drive.bavail * drive.bsize) / 1e9)
}

export async function isSameDrive(a: string, b: string): Promise<boolean> {
  return (await driveOf(a)) === (await driveOf(b))
}

async function driveOf(path: string): Promise<string | number> {
  if (process.platform === 'win32') return parse(resolve(path)).root.toLowerCase()
  return (await stat(nearestExisting(path)).catch(() => null))?.dev ?? -1
}

function nearestExisting(path: string): string {
  const whole = resolve(path)
  return existsSync(whole) || dirname(whole) === whole ? whole : nearestExisting(dirname(whole))
}

export async function listSubfolders(folder: string): Promise<string[]> {
  return (await entriesOf(folder)).filter(entry => entry.isDirectory()).map(({ name }) => name)
}

/** Bytes of the files with such names, in the folder and `depth` levels below it. */
export async function sumFileSizes(folder: string, names: RegExp, depth = 0): Promise<number> {
  const sizes = (await entriesOf(folder)).map(async entry => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return depth > 0 ? sumFileSizes(path, names, depth - 1) : 0
    return names.test(entry.name) ? ((await sizeOfFile(path)) ?? 0) : 0
  })
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
}

export const anyName = /^/

function entriesOf(folder: string) {
  return readdir(folder, { withFileTypes: true }).catch(() => [])
}
