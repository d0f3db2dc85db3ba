import { execFile } from 'node:child_process'
import type { BigIntStats, Dirent } from 'node:fs'
import { access, constants, lstat, readdir } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { promisify } from 'node:util'
import { fitsPattern } from '../../../shared/basics/fits-pattern'
import type { Written } from '../../safety'
import { eachEntryIn, leadsInside, log, programPath, realPlaceOf } from '../../shell'
import { statOf } from '../disk/stat-of'
import { failureText } from '../failure-text'
import { skippedFolders } from '../files/search/skipped-folders'

/** Nobody waits for the copies of more before a command. */
export const mostFiles = 500

export type Files = Map<string, BigIntStats>

export async function overwritesNothing(written: readonly Written[], roots: readonly string[]): Promise<boolean> {
  for (const one of written) {
    const files = await filesAt(one, roots)
    if (!files || files.found.size + files.alike.size > 0) return false
  }
  return true
}

/** The files of the open folders that are there already, where something is written. Null when they can't all be copied. */
export async function filesAt(one: Written, roots: readonly string[]): Promise<Search | null> {
  const search = new Search(roots)
  try {
    await search.follow(one)
    return search
  } catch (error) {
    log('files that a command overwrites are not copied:', failureText(error))
    return null
  }
}

export class Search {
  readonly found: Files = new Map()
  /** Of the size and time of what comes there: most hold the same, but not those that come from one archive or script. */
  readonly alike: Files = new Map()

  constructor(
    private readonly roots: readonly string[],
    private readonly isMeant = (item: BigIntStats) => item.isFile(),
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

  /** A folder that is copied over another one overwrites what both have. One that isn't there yet may have anything. */
  private async compare(from: string, to: string, moves = false): Promise<void> {
    const [source, target] = await Promise.all([statOf(from), statOf(to)])
    if (!target) return
    if (target.isDirectory()) {
      if (!source) await this.addAll(to, '*')
      if (!source?.isDirectory()) return
      for (const name of await readdir(from)) await this.compare(join(from, name), join(to, name), moves)
    } else {
      const files = source?.size === target.size && source.mtimeNs === target.mtimeNs ? this.alike : this.found
      await this.add(to, files)
      if (moves) await this.add(from, files) // it would be gone when the other comes back
    }
  }

  private async addAll(folder: string, pattern: string, from = folder): Promise<void> {
    if (!(await leadsInside(folder, this.roots))) return
    for (const entry of await entriesOf(folder)) {
      const path = join(folder, entry.name)
      const name = relative(from, path).replaceAll('\\', '/')
      if (entry.isDirectory() && !skippedFolders.has(entry.name)) await this.addAll(path, pattern, from)
      if (fitsPattern(name, pattern) || fitsPattern(`./${name}`, pattern)) await this.add(path)
    }
  }

  private async add(named: string, files = this.found): Promise<void> {
    if (files === this.alike && files.size >= mostFiles) return
    if (!(await leadsInside(named, this.roots))) return
    const isLink = (await lstat(named).catch(() => null))?.isSymbolicLink()
    const path = isLink ? await realPlaceOf(named) : named
    const file = await statOf(path)
    if (!file || !this.isMeant(file)) return
    await access(path, constants.R_OK)
    files.set(path, file)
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
  // Without a language, tar writes "报告" as numbers.
  return /[\\\ufffd]/.test(listed?.stdout ?? '') ? undefined : listed?.stdout.split('\n').filter(name => name !== '')
}
