/**
 * Writes a user's file so that it holds its old content or the new one, whenever the program is ended and however full
 * the disk is: the content goes into a copy beside it, which takes its place when it is finished.
 */
import { execFile } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { constants, createReadStream, type Stats } from 'node:fs'
import { type FileHandle, link, lstat, readdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { ChangedMeanwhile } from '../../../shared/tools/tool-failure'
import { programPath, realPlaceOf } from '../../shell'
import { contentHash, contentHashOf } from './content-hash'
import { checkedPlace, withGuarded } from './guarded-file'
import { sideBySide } from './side-by-side'
import { versionOf } from './stat-of'
import { noteWriting } from './writing-notes'

/** Bytes, or the file that holds them. */
type Content = Uint8Array | { file: string }

/** What is known of the file that is replaced. */
interface KnownFacts {
  /** `versionOf` it, where no other may be replaced. */
  version?: string
  /** As `hasAccessList` tells it. */
  hasList?: boolean
}

const asNew = constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL

/**
 * Replaces what a file holds; a link to it stays a link. Where a copy can't be the same file, with its rights, its owner,
 * its other names and what else belongs to it, it is written in place. After a failure its old content comes back from
 * the backup; when the program is ended meanwhile, with its next start.
 */
export function overwriteGuarded(
  path: string,
  roots: readonly string[],
  content: Content,
  backup: string,
  facts: KnownFacts = {},
): Promise<void> {
  // Opening it refuses a file that may not be written. A rename would not ask.
  return withGuarded(path, roots, constants.O_WRONLY, async (file, place) => {
    if (await replaceByCopy(file, place, roots, content, facts)) return
    await assertVersion(place, facts)
    const after = 'file' in content ? await contentHash(content.file) : contentHashOf(content)
    const note = await noteWriting({ path: place, roots, backup, after })
    try {
      await fill(file, content)
    } catch (error) {
      await fill(file, { file: backup })
      await rm(note, { force: true })
      throw error
    }
    await rm(note, { force: true })
  })
}

/** Fails when something has appeared at the path. */
export async function createGuarded(path: string, roots: readonly string[], content: Content): Promise<void> {
  const place = await realPlaceOf(path)
  return withCopyBeside(place, async copy => {
    await withGuarded(copy, roots, asNew, async file => {
      if ('file' in content) await file.chmod((await stat(content.file)).mode & 0o777) // a script can be run again
      await fill(file, content)
    })
    // Unlike a rename, a link never replaces anything. Some file systems have none.
    await link(copy, place).catch(() => createInPlace(path, roots, content))
  })
}

/** False when no copy can take the file's place. */
async function replaceByCopy(
  file: FileHandle,
  place: string,
  roots: readonly string[],
  content: Content,
  facts: KnownFacts,
): Promise<boolean> {
  const { hasList = true } = facts
  const original = await file.stat()
  // On macOS, tags, comments and the date of its creation belong to the file, and would go with it.
  if (original.nlink > 1 || process.platform === 'darwin') return false
  return withCopyBeside(place, async copy => {
    const finished = await withGuarded(copy, roots, asNew, async next => {
      if (!(await makeLike(original, next)) || (hasList && (await hasAccessList(place, copy)))) return false
      await fill(next, content)
      return true
    }).catch(unlessRefused)
    if (!finished) return false
    await checkedPlace(file, place, roots)
    await assertVersion(place, facts)
    return succeeds(rename(copy, place))
  })
}

/** Somebody may have saved the file while the backup and the copy were made. Neither has what they wrote. */
async function assertVersion(place: string, { version }: KnownFacts): Promise<void> {
  if (version && version !== versionOf(await stat(place, { bigint: true }))) throw new ChangedMeanwhile(place)
}

/** A file may be written in a folder that may not. */
function unlessRefused(error: NodeJS.ErrnoException): false {
  if (error.syscall === 'open' && ['EACCES', 'EPERM', 'EROFS'].includes(error.code ?? '')) return false
  throw error
}

/** The owner first: a change of it takes bits from the mode. */
function makeLike({ uid, gid, mode }: Stats, copy: FileHandle): Promise<boolean> {
  return succeeds(copy.chown(uid, gid).then(() => copy.chmod(mode & 0o7777)))
}

function createInPlace(path: string, roots: readonly string[], content: Content): Promise<void> {
  return withGuarded(path, roots, asNew, async (file, place) => {
    try {
      await fill(file, content)
    } catch (error) {
      await rm(place, { force: true })
      throw error
    }
  })
}

/** The copy is to take that place, or goes. */
export async function withCopyBeside<T>(place: string, use: (copy: string) => Promise<T>): Promise<T> {
  const folder = dirname(place)
  const copy = join(folder, `.tavrin-${randomBytes(6).toString('hex')}.tmp`)
  await clearFolder(folder)
  try {
    return await use(copy)
  } finally {
    await rm(copy, { recursive: true, force: true }).catch(() => {}) // must not hide how the writing went
  }
}

const cleared = new Map<string, Promise<void>>()

/** Removes what an earlier run has left that was killed while it wrote here. Once, before this one writes. */
export function clearFolder(folder: string): Promise<void> {
  const done = cleared.get(folder) ?? removeLeftCopies(folder).catch(() => {}) // the next time
  cleared.set(folder, done)
  return done
}

async function removeLeftCopies(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!/^\.tavrin-[\da-f]{12}\.tmp$/.test(name)) continue
    const path = join(folder, name)
    if ((await lstat(path)).mtimeMs < performance.timeOrigin) await rm(path, { recursive: true })
  }
}

async function fill(file: FileHandle, content: Content): Promise<void> {
  await file.truncate()
  let position = 0
  for await (const piece of 'file' in content ? createReadStream(content.file) : [content]) {
    for (let done = 0; done < piece.length; ) {
      const { bytesWritten } = await file.write(piece, done, piece.length - done, position)
      done += bytesWritten
      position += bytesWritten
    }
  }
  await file.datasync() // else a power cut could keep the new name and lose the content
}

function succeeds(step: Promise<unknown>): Promise<boolean> {
  return step.then(
    () => true,
    () => false,
  )
}

const run = promisify(execFile)

/**
 * Whether any of the files and folders has rights beyond its mode, which a copy would not get. Node can't read them, so the system's
 * own program is asked. In doubt they have.
 */
export async function hasAccessList(...paths: string[]): Promise<boolean> {
  try {
    if (process.platform !== 'win32') return /^\S{10}\+/m.test((await run('ls', ['-ld', ...paths])).stdout)
    const lists = await sideBySide(paths, path => run(programPath('icacls'), [path], { windowsHide: true }))
    return lists.some(({ stdout }) => /:\((?!I\))/.test(stdout)) // what is inherited, a copy inherits too
  } catch {
    return true
  }
}
