import type { BigIntStats } from 'node:fs'
import { rm, statfs } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { RewindEntry } from '../../../shared/workspace'
import type { Verdict, Written } from '../../safety'
import { comparablePath } from '../../shell'
import { contentHash } from '../disk/content-hash'
import { largestCopy } from '../disk/guarded-file'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { backupFile, markOfChange } from './backups'
import { MovedFiles } from './moved-files'
import { type Files, filesAt, mostFiles } from './written-files'

/** In bytes, of what the chat's commands have made: they may make it anew again and again. */
const mostOwn = 100 * 1024 * 1024

interface Place {
  roots: readonly string[]
  backupDir: string
  /** Versions of files as this chat's commands have left them. To overwrite these, nobody has to be asked. */
  left: Set<string>
}

/**
 * The files that a command's own line overwrites, changes or deletes, so that the user can take that back. They are copied
 * first: it may run unasked because they can be. What a program or script does besides is not among them.
 */
export class OverwrittenFiles {
  /** Each with its copy. When the command has ended, only those that hold something else, or were moved. */
  changes: RewindEntry[] = []
  /** Those that hold nothing any more, which the command may not have been meant to do. */
  emptied: string[] = []
  /** Where the command's line writes. */
  written: Written[] = []
  private readonly found = new Set<string>()
  /** Copied as far as there is room: made by the chat's commands, or most likely the same as what comes there. */
  private readonly minor: Files = new Map()
  /** How many bytes may still be copied. */
  private room = 0
  /** Where it writes what it makes itself. */
  private made: string[] = []
  private before: string[] = []
  private at = 0
  private moves = new MovedFiles([], [])

  constructor(private readonly place: Place) {}

  /** Looks for them, and answers whether all can be copied. Of whole folders, only what isn't too much is. */
  async find({ written }: Pick<Verdict, 'written'>): Promise<boolean> {
    this.written = written
    this.found.clear()
    this.minor.clear()
    const drive = await statfs(dirname(this.place.backupDir)).catch(() => null)
    this.room = Math.min(largestCopy, drive ? drive.bavail * drive.bsize : largestCopy)
    const named = written.filter(({ whole }) => !whole)
    let isAll = true
    for (const one of named) if (!(await this.add(one))) isAll = false
    for (const one of written) if (one.whole) await this.add(one)
    this.room = Math.min(this.room, mostOwn)
    for (const file of this.minor) this.take([file])
    this.made = named.flatMap(({ path, from }) => (from === undefined ? path : []))
    return isAll
  }

  private async add(one: Written): Promise<boolean> {
    const files = await filesAt(one, this.place.roots)
    if (!files) return false
    const isOwn = ([, file]: [string, BigIntStats]) => this.place.left.has(versionOf(file))
    for (const [path, file] of [...[...files.found].filter(isOwn), ...files.alike]) this.minor.set(path, file)
    return this.take([...files.found].filter(file => !isOwn(file)))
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
    this.moves = new MovedFiles(this.written, this.place.roots)
    await this.moves.note(this.found)
    const copies = await sideBySide([...this.found], async path => ({
      path,
      backup: await backupFile(this.place, path),
    }))
    this.at = Date.now() // the command begins now
    this.changes = copies.map(copy => ({ op: 'write', ...copy, at: this.at }))
  }

  /** Looks at what has become of them, when the command has ended. */
  async look(): Promise<void> {
    const moves = await this.moves.find()
    const filled = new Set(moves.map(({ to }) => comparablePath(to)))
    const changes = await sideBySide(this.changes, async copy => {
      const { path, backup = '' } = copy
      const place = this.moves.changed.get(path) ?? path
      const after = await contentHash(place)
      const isSame = after === (await contentHash(backup)) && !filled.has(comparablePath(path))
      if (isSame || (this.moves.has(path) && place === path)) {
        await rm(backup, { force: true }).catch(() => {}) // it goes with the other old ones
        return []
      }
      if ((await statOf(place).catch(() => null))?.size === 0n) this.emptied.push(place)
      return [{ ...copy, ...(after !== null && { after }) }]
    })
    const isMore = changes.flat().length > 0 || this.changes.some(({ path }) => this.moves.has(path))
    const marked = await sideBySide(moves, async ({ path, to }): Promise<RewindEntry> => {
      const mark = await markOfChange(this.place.backupDir, path, to)
      return { op: 'move', path, to, ...mark, ...(!isMore && { unlisted: true }), at: this.at }
    })
    this.changes = [...changes.flat(), ...marked]
    // What is as before is the user's own: the command has failed.
    const made = (await versionsAt(this.made)).filter(version => !this.before.includes(version))
    for (const version of made) this.place.left.add(version)
  }
}

async function versionsAt(paths: readonly string[]): Promise<string[]> {
  const files = await sideBySide(paths, path => statOf(path).catch(() => null))
  return files.flatMap(file => (file ? versionOf(file) : []))
}
