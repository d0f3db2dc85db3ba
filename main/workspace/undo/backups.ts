import { createHmac, randomBytes } from 'node:crypto'
import { constants, createReadStream, createWriteStream, existsSync, readFileSync, type Stats } from 'node:fs'
import { chmod, copyFile, cp, lstat, mkdir, readdir, readlink, rm, symlink, utimes } from 'node:fs/promises'
import { basename, dirname, extname, join, relative } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { fileDate } from '../../../shared/basics/format'
import { lowerCaseId } from '../../../shared/basics/random-id'
import { translate } from '../../../shared/texts/translate'
import type { FileChangeMeta } from '../../../shared/workspace'
import { eachEntryIn, log, renameNew, syncFile, writeFileAtomic } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash, contentHashOf } from '../disk/content-hash'
import { sideBySide } from '../disk/side-by-side'
import { withCopyBeside } from '../disk/write-whole'

/** Folder of the copies that are taken before changes. */
export function backupsIn(dataDir: string): string {
  return join(dataDir, 'backups')
}

/**
 * Copies a file or folder into the backups folder before it is changed, and answers where the copy is. Copies lie in one
 * folder for each day, so that old ones can be removed together.
 */
export async function backupFile({ backupDir }: { backupDir: string }, path: string): Promise<string> {
  const day = join(backupDir, fileDate(Date.now()))
  await mkdir(day, { recursive: true, mode: 0o700 })
  const start = `${Date.now()}-${lowerCaseId(5)}`
  const unfinished = join(day, `${start}.tmp`)
  await copyItem(path, unfinished)
  // The name tells what it holds, for `wholeVersion`.
  const copy = join(day, fittingName(`${start}_${await hashOfItem(unfinished)}-`, basename(path)))
  await renameNew(unfinished, copy)
  return copy
}

/** What a copy holds, as `versionAt`. Fails where it is no longer what was saved. Those of earlier versions don't tell. */
export async function wholeVersion(copy: string): Promise<string | null> {
  const version = await versionAt(copy)
  const saved = savedIn(copy)
  if (saved && version && ![version, hashOfFiles([['', version]]), hashOfFiles([])].includes(saved))
    throw new Error(translate('备份已损坏，什么都没有改动'))
  return version
}

/** Whether a copy was made of a file that held this, by its `contentHash`. True where its name doesn't tell. */
export function mayHold(copy: string, hash: string): boolean {
  return [undefined, hashOfFiles([['', hash]])].includes(savedIn(copy))
}

const savedIn = (copy: string) => /^\d+(?:-[a-z\d]+)?_([\da-f]{16})-/.exec(basename(copy))?.[1]

/** Tells whether a path is still what it was: of a file its `contentHash`. Null where nothing can be read. */
export async function versionAt(path: string): Promise<string | null> {
  const item = await lstat(path).catch(() => null)
  if (item?.isSymbolicLink()) return `→ ${await readlink(path)}`
  return item?.isDirectory() ? hashOfItem(path) : item?.isFile() ? contentHash(path) : null
}

/**
 * Copies a file, a folder with all that is in it, or a link as such, with their dates. There must be nothing at the target.
 * Resolves when the disk has it: what is changed or deleted next may be the only other one. The signal breaks it off, also
 * within a file.
 */
export async function copyItem(from: string, to: string, signal?: AbortSignal): Promise<void> {
  const item = await lstat(from)
  if (item.isSymbolicLink()) return symlink(await readlink(from), to)
  if (item.isDirectory()) {
    const filter = signal ? (entry: string, place: string) => copyUnlessStopped(entry, place, signal) : holdsSomething
    await cp(from, to, { recursive: true, preserveTimestamps: true, verbatimSymlinks: true, filter })
  } else await copyOne(from, to, item, signal)
  await sideBySide(await filesIn(to), syncFile)
  signal?.throwIfAborted()
}

/** The same for a place that counts: nothing is there until all is, and what is there stays. */
export function copyWhole(from: string, to: string, signal?: AbortSignal): Promise<void> {
  return withCopyBeside(to, async copy => {
    await copyItem(from, copy, signal)
    if (await isThere(to)) throw new Error(translate('原位置已有同名文件'))
    await renameNew(copy, to)
  })
}

async function copyOne(from: string, to: string, { mode, atime, mtime }: Stats, signal?: AbortSignal): Promise<void> {
  if (signal) {
    await pipeline(createReadStream(from), createWriteStream(to, { flags: 'wx' }), { signal })
    await chmod(to, mode)
  } else await copyFile(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL)
  await utimes(to, atime, mtime).catch(() => {}) // not every file system lets us
}

/** Answers what is left to be copied: folders and links. */
async function copyUnlessStopped(entry: string, place: string, signal: AbortSignal): Promise<boolean> {
  signal.throwIfAborted()
  const item = await lstat(entry)
  if (item.isFile()) await copyOne(entry, place, item, signal)
  return item.isDirectory() || item.isSymbolicLink()
}

async function hashOfItem(path: string): Promise<string> {
  const files = await sideBySide(await filesIn(path), async file => [relative(path, file), await contentHash(file)])
  return hashOfFiles(files)
}

/** Each by its path within the item, which is empty for a single file, with its `contentHash`. */
export function hashOfFiles(files: (string | null)[][]): string {
  return contentHashOf(Buffer.from(JSON.stringify(files)))
}

/** All files in a folder, or the one that the path itself is. */
async function filesIn(path: string): Promise<string[]> {
  const item = await lstat(path)
  if (!item.isDirectory()) return item.isFile() ? [path] : []
  const files: string[] = []
  for await (const file of eachFileBelow(path)) if ((await lstat(file)).isFile()) files.push(file)
  return files.sort()
}

/** Pipes and sockets, which running servers leave in their folders, can't be copied. */
async function holdsSomething(path: string): Promise<boolean> {
  const item = await lstat(path)
  return item.isFile() || item.isDirectory() || item.isSymbolicLink()
}

/**
 * To the trash, or away where there is none, as on the sticks and network drives of Windows: a copy is kept in any case.
 * Answers whether there is one.
 */
export async function discard(path: string, trash: (path: string) => Promise<void>): Promise<boolean> {
  return trash(path).then(
    () => true,
    () => rm(path, { recursive: true }).then(() => false),
  )
}

const keyLength = 32

/**
 * Tells what we have made or moved from what the card of a stranger's chat only names. Without a mark, where none can be
 * kept, the change can't be taken back, but it was made all the same.
 */
export async function markOfChange(backupDir: string, ...paths: string[]): Promise<{ mark?: string }> {
  const file = `${backupDir}.key` // the user may clear the backups
  try {
    await mkdir(dirname(file), { recursive: true, mode: 0o700 })
    let key = existsSync(file) ? readFileSync(file) : null // at once, so that many marks made together get the same key
    if (key?.length !== keyLength) writeFileAtomic(file, (key = randomBytes(keyLength)))
    const hash = createHmac('sha256', key)
    return { mark: hash.update(paths.join('\n')).digest('hex') }
  } catch (error) {
    log('no mark for a change:', error)
    return {}
  }
}

/** Whether the change was made here. Files that were made before there were marks tell it by what they hold. */
export async function isOurs(
  { path, real = path, to, after, mark }: Pick<FileChangeMeta, 'path' | 'real' | 'to' | 'after' | 'mark'>,
  backupDir: string,
): Promise<boolean> {
  if (mark) return mark === (await markOfChange(backupDir, path, ...(to ? [to] : []))).mark
  return !to && after !== undefined && (await contentHash(real)) === after
}

const longestName = 255

/** File systems take names of 255 bytes. The end is kept: it tells what kind of file it is. */
export function fittingName(start: string, name: string): string {
  const end = extname(name).slice(0, 20)
  const letters = [...name.slice(0, name.length - end.length)]
  while (Buffer.byteLength(start + letters.join('') + end) > longestName) letters.pop()
  return start + letters.join('') + end
}

/** Bytes of the files in a folder. The counting ends soon after the limit is passed. */
export async function folderSizeUpTo(folder: string, limit: number): Promise<number> {
  let size = 0
  for await (const path of eachFileBelow(folder)) {
    size += (await lstat(path)).size
    if (size > limit) break
  }
  return size
}

/** Whatever is no folder. */
export async function* eachFileBelow(folder: string): AsyncGenerator<string> {
  for await (const entry of eachEntryIn(folder)) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* eachFileBelow(path)
    else yield path
  }
}

const keptDays = 30

/**
 * Removes the copies of all but the newest days on which there are any: by the clock, one that was wrong for a while would
 * take them all. Folders with other names are not ours to remove.
 */
export async function pruneBackups(backupDir: string): Promise<void> {
  const days = (await readdir(backupDir).catch(() => [])).filter(name => /^\d{8}$/.test(name)).sort()
  for (const day of days.slice(0, -keptDays))
    await rm(join(backupDir, day), { recursive: true, force: true }).catch(error => log('backups not removed:', error))
}
