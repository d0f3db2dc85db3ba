import { execFile } from 'node:child_process'
import type { BigIntStats } from 'node:fs'
import { access, constants, lstat, readdir, statfs } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { promisify } from 'node:util'
import { fitsPattern } from '../../../shared/basics/fits-pattern'
import type { RewindEntry } from '../../../shared/workspace'
import type { Verdict, Written } from '../../safety'
import { leadsInside, log, programPath, realPlaceOf } from '../../shell'
import { contentHash } from '../disk/content-hash'
import { largestCopy } from '../disk/guarded-file'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { failureText } from '../failure-text'
import { skippedFolders } from '../files/search/skipped-folders'
import { backupFile } from './backups'
import { watchItems } from './moved-files'
import { keepSpares, type PlaceNow } from './spare-copies'

/** Nobody waits for the copies of more before a command. */
const mostFiles = 500

const nothing = async () => []

interface Place {
  roots: readonly string[]
  backupDir: string
  /** Versions of files as this chat's commands have left them. To overwrite these, nobody has to be asked. */
  left: Set<string>
}

type Copy = RewindEntry & { backup: string }

/**
 * The files that were there before a command and that it changes or deletes, so that the user can take that back. Those that
 * its line names are copied first: it may run unasked because they can be. Of whole folders, only what isn't too much. Of
 * files that it only moves, the old names are enough. What its line doesn't show is seen when it has ended.
 */
export class OverwrittenFiles {
  /** Those that hold something else by now, each with its copy. */
  changes: RewindEntry[] = []
  /** Those that hold nothing any more, which the command may not have been meant to do. */
  emptied: string[] = []
  /** Those that it has changed or deleted, but that were too much to copy. */
  lost: string[] = []
  private written: readonly Written[] = []
  private onlyLooks = false
  private found = new Map<string, BigIntStats>()
  /** Named by the line, too, but made by the chat's commands. */
  private readonly own = new Set<string>()
  private copies: Copy[] = []
  private comeSince: () => Promise<RewindEntry[]> = nothing
  private unseenSince: (placeNow: PlaceNow) => Promise<RewindEntry[]> = nothing

  constructor(private readonly place: Place) {}

  /** Looks for them, and answers whether all can be copied. */
  async find({ written: all, onlyLooks }: Verdict): Promise<boolean> {
    this.onlyLooks = onlyLooks
    const written = all.filter(({ whole, inScript }) => !whole && !inScript)
    const isWhole = await this.add(written)
    if (isWhole) {
      const search = new Search(this.place)
      const own = await Promise.all(written.map(one => search.isOwn(one)))
      this.written = written.filter((_, at) => own[at])
    }
    for (const one of all) if ((one.whole || one.inScript) && this.found.size < mostFiles) await this.add([one])
    return isWhole
  }

  /** All of them, or none when that is too much. */
  private async add(written: readonly Written[]): Promise<boolean> {
    const search = new Search(this.place, new Map(this.found), this.own)
    try {
      for (const one of written) await search.follow(one)
      const size = [...search.found.values()].reduce((sum, file) => sum + Number(file.size), 0)
      const drive = await statfs(dirname(this.place.backupDir)).catch(() => null)
      if (size > Math.min(largestCopy, drive ? drive.bavail * drive.bsize : largestCopy))
        throw new Error(`${size} bytes`)
      this.found = search.found
      return true
    } catch (error) {
      log('files that a command overwrites are not copied:', failureText(error))
      return false
    }
  }

  /** `cwd`: where the command runs. */
  async copy(cwd: string): Promise<void> {
    const at = Date.now()
    this.copies = await sideBySide([...this.found.keys()], async path => ({
      op: 'write',
      path,
      backup: await backupFile(this.place, path),
      at,
    }))
    this.changes = this.copies // until more is known
    if (this.onlyLooks) return
    const folders = [cwd, ...this.place.roots]
    this.unseenSince = await keepSpares(folders, this.place, { named: this.own, known: this.found })
    this.comeSince = await watchItems(folders, this.place.backupDir)
  }

  /** Looks at what has become of them. `isOver`: the command has ended. */
  async look(isOver: boolean): Promise<void> {
    const come = isOver ? await this.comeSince() : []
    const placeNow = (path: string) => {
      const moved = come.find(one => path === one.path || path.startsWith(one.path + sep))
      return moved?.to ? moved.to + path.slice(moved.path.length) : path
    }
    const all = await this.unseenSince(placeNow)
    const unseen = all.flatMap(({ backup, ...entry }) => (backup ? { ...entry, backup } : []))
    this.lost = all.flatMap(({ backup, path }) => (backup ? [] : path))
    // By the end of one that goes on, the user may have moved and changed others himself.
    this.comeSince = nothing
    this.unseenSince = nothing
    this.copies = [...this.copies, ...unseen]
    this.written = [...this.written, ...unseen]
    const now = await sideBySide(this.copies, async copy => {
      const after = await contentHash(placeNow(copy.path))
      return after === (await contentHash(copy.backup)) ? [] : [{ ...copy, ...(after !== null && { after }) }]
    })
    this.changes = now.flat()
    const sizes = await Promise.all(this.changes.map(({ path }) => statOf(path).catch(() => null)))
    this.emptied = this.changes.flatMap(({ path }, i) => (sizes[i]?.size === 0n ? path : []))
    if (!isOver) return
    const { left } = this.place
    const versions = async (paths: string[]) =>
      (await sideBySide(paths, path => statOf(path).catch(() => null))).flatMap(file => (file ? versionOf(file) : []))
    for (const version of await versions(this.written.map(({ path }) => path))) left.add(version)
    // A command that failed has left the user's own.
    const isChanged = new Set(this.changes.map(({ path }) => path))
    const same = this.copies.filter(({ path }) => !isChanged.has(path))
    for (const version of await versions(same.map(({ path }) => path))) left.delete(version)
    // What it made of a file without a copy may be all that is left of that.
    this.changes.push(...come.filter(({ created }) => !created || this.lost.length === 0))
  }
}

export async function overwritesNothing(written: readonly Written[], roots: readonly string[]): Promise<boolean> {
  const search = new Search({ roots, left: new Set() })
  try {
    for (const one of written) if (!one.inScript) await search.follow(one)
    return search.found.size === 0
  } catch {
    return false
  }
}

/** Looks for the files of the open folders that are there already, where something is written. */
class Search {
  constructor(
    private readonly place: Pick<Place, 'roots' | 'left'>,
    readonly found = new Map<string, BigIntStats>(),
    private readonly own = new Set<string>(),
  ) {}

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

  /** What is copied or moved is the command's own only when it has made that. */
  async isOwn({ path, from, unpacks }: Written): Promise<boolean> {
    if (from === undefined) return !/[*?[]/.test(path)
    const source = unpacks ? null : await statOf(from)
    return !source || this.place.left.has(versionOf(source))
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
    if (!(await leadsInside(folder, this.place.roots))) return
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      const path = join(folder, entry.name)
      const name = relative(from, path).replaceAll('\\', '/')
      if (entry.isDirectory()) {
        if (!skippedFolders.has(entry.name)) await this.addAll(path, pattern, from)
      } else if (fitsPattern(name, pattern) || fitsPattern(`./${name}`, pattern)) await this.add(path)
    }
  }

  private async add(named: string): Promise<void> {
    const { roots, left } = this.place
    if (!(await leadsInside(named, roots))) return
    const isLink = (await lstat(named).catch(() => null))?.isSymbolicLink()
    const path = isLink ? await realPlaceOf(named) : named
    const file = await statOf(path)
    if (!file?.isFile()) return
    if (left.has(versionOf(file))) return void this.own.add(path)
    await access(path, constants.R_OK)
    this.found.set(path, file)
    if (this.found.size > mostFiles) throw new Error(`more than ${mostFiles}`)
  }
}

/** Absent when nobody can tell, as for an archive that the command itself fetches. */
async function namesPacked(archive: string): Promise<string[] | undefined> {
  const [program, ...args] = /\.(?:zip|jar|whl)$/i.test(archive) ? ['unzip', '-Z1'] : ['tar', '-tf']
  const options = { timeout: 10_000, maxBuffer: 8 * 1024 * 1024, windowsHide: true }
  const listed = await promisify(execFile)(programPath(program), [...args, archive], options).catch(() => null)
  return listed?.stdout.split('\n').filter(name => name !== '')
}
