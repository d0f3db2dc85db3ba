import { mkdir } from 'node:fs/promises'
import { dirname, join, relative, resolve } from 'node:path'
import { notStored, programsNamedIn, runGit } from '../../safety'
import { runToEnd } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { sideBySide } from '../disk/side-by-side'
import { folderSizeUpTo } from './backups'

/** What git has stored of a repository at one time. */
export interface Stored {
  top: string
  /** Empty before the first one. */
  commit: string
  /** Files and folders that hold something else, or are gone. */
  except: string[]
}

/** Null where git can't tell, or would run programs for it. */
export async function storedAround(folder: string): Promise<Stored | null> {
  if ((await programsNamedIn(folder)).length > 0) return null
  const [above, commit, except] = await Promise.all([
    runGit(['rev-parse', '--show-cdup'], folder),
    runGit(['rev-parse', '--verify', '--quiet', 'HEAD'], folder),
    notStored(folder, ['--', ':/']),
  ])
  const top = resolve(folder, above.out.trim())
  return except && { top, commit: commit.out.trim(), except: [...except, ...(await ignoredIn(top))] }
}

/** A file such as ".env" may be the user's own work. Whole folders that git ignores are filled by programs. */
async function ignoredIn(top: string): Promise<string[]> {
  const { out } = await runGit(['ls-files', '--others', '--ignored', '--exclude-standard', '--directory', '-z'], top)
  return out.split('\0').flatMap(name => (name === '' || name.endsWith('/') ? [] : resolve(top, name)))
}

/**
 * The files that git had stored and that hold something by now which it has not, or are gone. What a commit or another
 * branch has changed is not among them: git itself can take that back.
 */
export async function changedSince({ top, commit, except }: Stored): Promise<string[]> {
  if (!commit || (await programsNamedIn(top)).length > 0) return []
  const [then = [], now = []] = await Promise.all([commit, 'HEAD'].map(one => differencesFrom(one, top)))
  const isUnstored = new Set(now)
  const known = new Set(except)
  return then.filter(path => isUnstored.has(path) && !known.has(path))
}

/** Those that git neither ignores nor has stored. Where there is none, all. */
export async function unstoredAmong(paths: string[]): Promise<string[]> {
  const tops = await sideBySide(paths, path => repositoryAround(dirname(path)))
  const unstored = [...new Set(tops)].map(async top => {
    const canAsk = (await programsNamedIn(top)).length === 0
    const known = canAsk ? await notStored(top, ['--untracked-files=all']) : []
    const isUnstored = known && new Set(known)
    return paths.filter((path, i) => tops[i] === top && (isUnstored?.has(path) ?? true))
  })
  return (await Promise.all(unstored)).flat()
}

/** The top of the disk where there is none. */
async function repositoryAround(folder: string): Promise<string> {
  const above = dirname(folder)
  return above === folder || (await isThere(join(folder, '.git'))) ? folder : repositoryAround(above)
}

async function differencesFrom(commit: string, top: string): Promise<string[]> {
  const plain = ['-c', 'core.fsmonitor=false', 'diff', '--name-only', '--diff-filter=MDT', '-z']
  const only = ['--no-renames', '--no-relative', '--ignore-submodules=all']
  const { out } = await runGit([...plain, ...only, commit, '--'], top)
  return out.split('\0').flatMap(name => (name ? resolve(top, name) : []))
}

/** A command line of Windows takes no more. */
const atOnce = 100

/** Writes what git had stored of files into a new folder, as it would check them out, until they are too much. */
export async function checkOut(
  { top, commit }: Stored,
  paths: string[],
  folder: string,
  mostBytes: number,
): Promise<void> {
  await mkdir(folder, { mode: 0o700 })
  const env = { GIT_INDEX_FILE: join(folder, '.git') } // no file of a repository has this name
  await runToEnd('git', ['-C', top, 'read-tree', commit], { env })
  for (let i = 0; i < paths.length && (await folderSizeUpTo(folder, mostBytes)) <= mostBytes; i += atOnce) {
    const names = paths.slice(i, i + atOnce).map(path => relative(top, path))
    await runToEnd('git', ['-C', top, 'checkout-index', `--prefix=${folder}/`, '--', ...names], { env })
  }
}
