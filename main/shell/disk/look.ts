/** Looking at the disk where nothing has to be there: what is missing, closed to us or a dead link counts as nothing. */
import {
  closeSync,
  constants,
  type Dirent,
  lstatSync,
  opendirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  type Stats,
  statSync,
} from 'node:fs'
import { lstat, opendir, stat } from 'node:fs/promises'
import { join } from 'node:path'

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
  const entries = ifThere(() => readdirSync(folder, { withFileTypes: true })) ?? []
  return entries.map(entry =>
    mayBeNoLink(entry)
      ? asItLies(
          entry,
          ifThere(() => lstatSync(join(folder, entry.name))),
        )
      : entry,
  )
}

/** Whether a folder is there and can't be read. macOS keeps even the user's own closed until he allows them. */
export function isClosed(folder: string): boolean {
  try {
    opendirSync(folder).closeSync()
    return false
  } catch (error) {
    return !/^ENO(?:ENT|TDIR)$/.test((error as NodeJS.ErrnoException).code ?? '')
  }
}

/** The same for folders of any size. Fails when the folder can't be read. */
export async function* eachEntryIn(folder: string): AsyncGenerator<Dirent> {
  for await (const entry of await opendir(folder, { bufferSize: 512 })) {
    yield mayBeNoLink(entry) ? asItLies(entry, await lstat(join(folder, entry.name)).catch(() => undefined)) : entry
  }
}

/** On Windows, what OneDrive keeps is listed as links: all files and folders of the desktop and of the documents, say. */
const mayBeNoLink = (entry: Dirent) => process.platform === 'win32' && entry.isSymbolicLink()

function asItLies(entry: Dirent, stats: Stats | undefined): Dirent {
  if (!stats || stats.isSymbolicLink()) return entry
  return Object.assign(entry, {
    isSymbolicLink: () => false,
    isFile: () => stats.isFile(),
    isDirectory: () => stats.isDirectory(),
  })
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

/** Never waits for more: some files of the system go on for ever. */
export function startOfFile(path: string, length: number): Buffer {
  const start = Buffer.alloc(length)
  const read = ifThere(() => {
    const file = openSync(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
    try {
      return readSync(file, start)
    } finally {
      closeSync(file)
    }
  })
  return start.subarray(0, read ?? 0)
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
