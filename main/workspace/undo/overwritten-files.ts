import { execFile } from 'node:child_process'
import type { BigIntStats, Dirent } from 'node:fs'
import { access, constants, lstat, readdir, rm, statfs } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { promisify } from 'node:util'
import { fitsPattern } from '../../../shared/basics/fits-pattern'
import type { RewindEntry } from '../../../shared/workspace'
import type { Verdict, Written } from '../../safety'
import { eachEntryIn, leadsInside, log, programPath, realPlaceOf } from '../../shell'
import { contentHash } from '../disk/content-hash'
import { largestCopy } from '../disk/guarded-file'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { failureText } from '../failure-text'
import { skippedFolders } from '../files/search/skipped-folders'
import { backupFile } from './backups'

/** Nobody waits for the copies of more before a command. */
const mostFiles = 500

/** In bytes, of what the chat's commands have made: they may make it anew again and again. */
const mostOwn = 100 * 1024 * 1024

interface Place {
  roots: readonly string[]
  backupDir: string
  /** Versions of files as this chat's commands have left them. To overwrite these, nobody has to be asked. */
  left: Set<string>
}

type Copy = RewindEntry & { backup: string }

type Files = Map<string, BigIntStats>

/**
 * The files that a command's own line overwrites, changes or deletes, so that the user can take that back. They are copied
 * first: it may run unasked because they can be. What a program or script does besides is not among them.
 */
export class OverwrittenFiles {
  /** Each with its copy. When the command has ended, only those that hold something else. */
  changes: Copy[] = []
  /** Those that hold nothing any more, which the command may not have been meant to do. */
  emptied: string[] = []
  /** Where the command's line writes. */
  written: Written[] = []
  private readonly found = new Set<string>()
  /** Made by the chat's commands. */
  private readonly own: Files = new Map()
  /** How many bytes may still be copied. */
  private room = 0
  /** Where it writes what it makes itself. */
  private made: string[] = []
  private before: string[] = []

  constructor(private readonly place: Place) {}

  /** Looks for them, and answers whether all can be copied. Of whole folders, only what isn't too much is. */
  async find({ written }: Pick<Verdict, 'written'>): Promise<boolean> {
    this.written = written
    this.found.clear()
    this.own.clear()
    const drive = await statfs(dirname(this.place.backupDir)).catch(() => null)
    this.room = Math.min(largestCopy, drive ? drive.bavail * drive.bsize : largestCopy)
    const named = written.filter(({ whole }) => !whole)
    let isAll = true
    for (const one of named) if (!(await this.add(one))) isAll = false
    for (const one of written) if (one.whole) await this.add(one)
    this.room = Math.min(this.room, mostOwn)
    for (const file of this.own) this.take([file])
    this.made = named.flatMap(({ path, from }) => (from === undefined ? path : []))
    return isAll
  }

  private async add(one: Written): Promise<boolean> {
    const files = await filesAt(one, this.place.roots)
    if (!files) return false
    const isOwn = ([, file]: [string, BigIntStats]) => this.place.left.has(versionOf(file))
    for (const [path, file] of [...files].filter(isOwn)) this.own.set(path, file)
    return this.take([...files].filter(file => !isOwn(file)))
  }

  /** All of them, or none when that is too much. */
  private take(files: [path: string, file: BigIntStats][]): boolean {
    const more = files.filter(([path]) => !this.found.has(path))
    const size = more.reduce((sum, [, file]) => sum + Number(file.size), 0)
    if (size > this.room || this.found.size + more.length > mostFiles) return false
    for (const [path] of more) this.found.add(path)
    this.room -= size
    return true
  }

  async copy(): Promise<void> {
    await this.find({ written: this.written }) // the question may have been open for long, and the user has worked on
    this.before = await versionsAt(this.made)
    const copies = await sideBySide([...this.found], async path => ({
      path,
      backup: await backupFile(this.place, path),
    }))
    const at = Date.now() // the command begins now
    this.changes = copies.map(copy => ({ op: 'write', ...copy, at }))
  }

  /** Looks at what has become of them, when the command has ended. */
  async look(): Promise<void> {
    const changes = await sideBySide(this.changes, async copy => {
      const { path, backup } = copy
      const after = await contentHash(path)
      if (after === (await contentHash(backup))) {
        await rm(backup, { force: true }).catch(() => {}) // it goes with the other old ones
        return []
      }
      if ((await statOf(path).catch(() => null))?.size === 0n) this.emptied.push(path)
      return [{ ...copy, ...(after !== null && { after }) }]
    })
    this.changes = changes.flat()
    // What is as before is the user's own: the command has failed.
    const made = (await versionsAt(this.made)).filter(version => !this.before.includes(version))
    for (const version of made) this.place.left.add(version)
  }
}

async function versionsAt(paths: readonly string[]): Promise<string[]> {
  const files = await sideBySide(paths, path => statOf(path).catch(() => null))
  return files.flatMap(file => (file ? versionOf(file) : []))
}

export async function overwritesNothing(written: readonly Written[], roots: readonly string[]): Promise<boolean> {
  for (const one of written) if ((await filesAt(one, roots))?.size !== 0) return false
  return true
}

/** The files of the open folders that are there already, where something is written. Null when they can't all be copied. */
async function filesAt(one: Written, roots: readonly string[]): Promise<Files | null> {
  const search = new Search(roots)
  try {
    await search.follow(one)
    return search.found
  } catch (error) {
    log('files that a command overwrites are not copied:', failureText(error))
    return null
  }
}

class Search {
  readonly found: Files = new Map()

  constructor(private readonly roots: readonly string[]) {}

  async follow({ path, from, moves, unpacks, whole }: Written): Promise<void> {
    if (unpacks && from !== undefined) return this.unpack(from, path)
    if (from === undefined) await this.add(path)
    else await this.compare(from, path, moves)
    if (whole) await this.addAll(path, '*')
    // The name only comes out when the command runs.
    const [folder = '', ...pattern] = path.split(/(?<=[\\/])(?=[^\\/]*[*?[])/)
    if (pattern.length > 0) await this.addAll(folder, pattern.join('').replace(/\[[^\]]*\]/g, '?'))
  }

  private async unpack(archive: string, folder: string): Promise<void> {
    const names = await namesPacked(archive)
    if (!names) return this.addAll(folder, '*')
    // The first folders of a name may be left out.
    for (const name of names)
      for (const { index } of name.matchAll(/[^/]+/g)) await this.add(join(folder, name.slice(index)))
  }

  /** A folder that is copied over another one overwrites what both have. One that isn't there yet may have anything. */
  private async compare(from: string, to: string, moves = false): Promise<void> {
    const [source, target] = await Promise.all([statOf(from), statOf(to)])
    if (!target) return
    if (target.isDirectory()) {
      if (!source) await this.addAll(to, '*')
      if (!source?.isDirectory()) return
      for (const name of await readdir(from)) await this.compare(join(from, name), join(to, name), moves)
    } else if (source?.size !== target.size || source.mtimeNs !== target.mtimeNs) {
      await this.add(to)
      if (moves) await this.add(from) // it would be gone when the other comes back
    }
  }

  private async addAll(folder: string, pattern: string, from = folder): Promise<void> {
    if (!(await leadsInside(folder, this.roots))) return
    for (const entry of await entriesOf(folder)) {
      const path = join(folder, entry.name)
      const name = relative(from, path).replaceAll('\\', '/')
      if (entry.isDirectory()) {
        if (!skippedFolders.has(entry.name)) await this.addAll(path, pattern, from)
      } else if (fitsPattern(name, pattern) || fitsPattern(`./${name}`, pattern)) await this.add(path)
    }
  }

  private async add(named: string): Promise<void> {
    if (!(await leadsInside(named, this.roots))) return
    const isLink = (await lstat(named).catch(() => null))?.isSymbolicLink()
    const path = isLink ? await realPlaceOf(named) : named
    const file = await statOf(path)
    if (!file?.isFile()) return
    await access(path, constants.R_OK)
    this.found.set(path, file)
    if (this.found.size > mostFiles) throw new Error(`more than ${mostFiles}`)
  }
}

/** What is no folder, or can't be read, counts as empty. */
async function entriesOf(folder: string): Promise<Dirent[]> {
  const entries: Dirent[] = []
  try {
    for await (const entry of eachEntryIn(folder)) entries.push(entry)
  } catch {}
  return entries
}

/** Absent when nobody can tell, as for an archive that the command itself fetches. */
async function namesPacked(archive: string): Promise<string[] | undefined> {
  const [program, ...args] = /\.(?:zip|jar|whl)$/i.test(archive) ? ['unzip', '-Z1'] : ['tar', '-tf']
  const options = { timeout: 10_000, maxBuffer: 8 * 1024 * 1024, windowsHide: true }
  const listed = await promisify(execFile)(programPath(program), [...args, archive], options).catch(() => null)
  return listed?.stdout.split('\n').filter(name => name !== '')
}
