/** What a repository's own settings can do with us, which may come from anybody. */
import { constants } from 'node:fs'
import { access, readFile } from 'node:fs/promises'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { isInsideFolders, realPathOf, samePath } from '../shell'
import { isThere } from '../shell/disk/is-there'
import { runGit } from './run-git'
import { anything, someName } from './script'

/** The hooks that git runs when a worktree is made, looked at or removed. */
const hooks = ['post-checkout', 'post-index-change', 'reference-transaction'].flatMap(name =>
  process.platform === 'win32' ? [name, `${name}.exe`] : name,
)

/** The settings that name programs for files that come and go, also for fetching what a partial copy lacks. */
const programSettings = [
  'core\\.(?:sshcommand|gitproxy|askpass|alternaterefscommand)|filter\\..*\\.(?:clean|smudge|process)',
  'credential\\.(?:.*\\.)?helper|remote\\..*\\.(?:uploadpack|vcs)|protocol\\.(?:.*\\.)?allow',
  'lfs\\.(?:customtransfer|extension)\\..*|hook\\..*\\.command',
].join('|')
/** A branch or worktree may bring settings and hooks of its own. */
const forWorktrees = new RegExp(`^(?:${programSettings}|core\\.hookspath|includeif\\..*)$`, 'i')
const forCommands = new RegExp(
  `^(?:${[
    programSettings,
    'submodule\\..*\\.update|(?:man|browser)\\..*\\.(?:cmd|path)',
    'alias\\.lfs', // where git-lfs is missing, "git lfs" runs it
    'includeif\\.onbranch:.*', // the same line may change the branch
    '.*\\.(?:textconv|external|pager|editor|\\w*command|driver|program)',
  ].join('|')})$`,
  'i',
)
/** It is also the name of git's own watcher, which is no program of the project's. */
const ownWatcher = /^(?:true|yes|on|false|no|off|-?\d+[kmg]?|)$/i

const isWatcher = (key: string, value: string) => key === 'core.fsmonitor' && !ownWatcher.test(value)

/** The project's own programs that git will run for a worktree: hooks by their paths, settings with what they name. */
export async function programsOf(top: string): Promise<string[]> {
  const own = await projectSettings(top)
  const named = own.filter(([key, value]) => forWorktrees.test(key) || isWatcher(key, value))
  const settings = [...new Set(named.map(([key, value]) => `${key} = ${value}`))]
  const path = (await runGit(['config', 'core.hooksPath'], top)).out.trim()
  if (isAbsolute(path) || path.startsWith('~')) return settings // the user's own, or named above
  if (path) return [...new Set([...settings, `core.hooksPath = ${path}`])] // each worktree brings hooks of its own
  const folder = resolve(top, (await runGit(['rev-parse', '--git-path', 'hooks'], top)).out.trim())
  const found = await Promise.all(hooks.map(name => isProgram(join(folder, name))))
  return [...settings, ...hooks.filter((_, i) => found[i]).map(name => join(folder, name))]
}

/**
 * What git runs because only the folder names it, as soon as anybody looks how it stands, adds, commits or fetches. A clone
 * has none, but a folder that came as an archive may.
 */
export async function programsNamedIn(folder: string, above: readonly string[] = []): Promise<string[]> {
  const [settings, hook] = await Promise.all([
    projectSettings(folder),
    runGit(['rev-parse', '--git-path', 'hooks/post-index-change'], folder),
  ])
  const isNamed = ([key, value]: readonly [string, string]) =>
    isWatcher(key, value) || (forCommands.test(key) && !isGitsOwn(key, value))
  const named = settings.filter(isNamed).map(([key, value]) => `${key} = ${value}`)
  const path = resolve(folder, hook.out.trim())
  for (const one of hook.ok ? [path, join(dirname(path), 'reference-transaction')] : [])
    if (await isProgram(one)) named.push(one)
  return named.length > 0 || !hook.ok ? named : programsBelow(folder, above)
}

/**
 * The files and folders of which git has not stored what they hold now, or that they are gone. Those that it knows come
 * first. Null when it can't tell. Only for a folder that names no programs: git would run them.
 */
export async function notStored(folder: string, asked: readonly string[]): Promise<string[] | null> {
  const plain = ['--no-optional-locks', '-c', 'core.fsmonitor=false', 'status', '--porcelain', '-z']
  const only = ['--no-renames', '--ignore-submodules=all', '--untracked-files=normal']
  const [top, status] = await Promise.all([
    runGit(['rev-parse', '--show-cdup'], folder),
    runGit([...plain, ...only, ...asked.map(word => word.replaceAll(anything, someName))], folder),
  ])
  if (!top.ok || !status.ok) return null
  const entries = status.out.split('\0').filter(Boolean)
  return entries.map(entry => resolve(folder, top.out.trim(), entry.slice(3)))
}

/** For a look at a repository, git also looks at those within it, each with its own settings. */
async function programsBelow(folder: string, above: readonly string[]): Promise<string[]> {
  const { out } = await runGit(['-c', 'core.fsmonitor=false', 'ls-files', '--stage', '-z', ':/'], folder)
  const links = out.split('\0').filter(entry => entry.startsWith('160000 '))
  const places = links.map(entry => realPathOf(resolve(folder, entry.slice(entry.indexOf('\t') + 1))))
  const seen = [...above, ...places]
  const own = await Promise.all(
    places.map(async place => !above.includes(place) && (await isThere(join(place, '.git')))),
  )
  return (await Promise.all(places.filter((_, at) => own[at]).map(place => programsNamedIn(place, seen)))).flat()
}

/** What many set for a single project: a pager, or the key with which ssh signs in. */
const plainValues: [key: RegExp, value: RegExp][] = [
  [/^core\.pager$/i, /^(?:less|more|cat|delta)(?: -[FRSX]+)*$/],
  [/^core\.sshcommand$/i, /^ssh(?: -i [~\w./-]+| -o IdentitiesOnly=yes)*$/],
]

/** The programs that come with git: `git-lfs clean -- %f`, or "cache" for passwords. A second line would be a command. */
function isGitsOwn(key: string, value: string): boolean {
  if (plainValues.some(([name, plain]) => name.test(key) && plain.test(value))) return true
  return /^git-lfs\b[\w %.-]*$/.test(value) || (/^(?:credential|submodule)\./i.test(key) && /^[\w =-]*$/.test(value))
}

async function projectSettings(top: string): Promise<[key: string, value: string][]> {
  const lists = await Promise.all(
    ['--local', '--worktree'].map(scope => runGit(['config', scope, '--includes', '--list', '-z'], top)),
  )
  return lists.flatMap(({ ok, out }) => {
    const settings = out.split('\0').map((entry): [string, string] => {
      const end = entry.indexOf('\n')
      return end < 0 ? [entry, 'true'] : [entry.slice(0, end), entry.slice(end + 1)]
    })
    // What is too long to be read to its end may name any program there.
    return ok || out === '' ? settings : [...settings, ['core.fsmonitor', '…']]
  })
}

const isProgram = (path: string) =>
  access(path, constants.X_OK).then(
    () => true,
    () => false,
  )

/**
 * Whether the repository of a folder is the folder's own. A file named ".git" can name any other one on this computer,
 * and a setting any other folder as the one that it belongs to. Where git links two folders itself, each knows the other.
 */
export async function isOwnRepository(top: string): Promise<boolean> {
  if (!(await isThere(join(top, '.git')))) return false
  const folder = realPathOf(resolve(top, (await runGit(['rev-parse', '--git-dir'], top)).out.trim()))
  if (isInsideFolders(folder, [top])) return true
  const worktree = await readFile(join(folder, 'gitdir'), 'utf8').catch(() => '')
  if (worktree && samePath(realPathOf(dirname(resolve(folder, worktree.trim()))), realPathOf(top))) return true
  const { out } = await runGit(['config', '--file', join(folder, 'config'), 'core.worktree'], top)
  return out !== '' && samePath(realPathOf(resolve(folder, out.trim())), realPathOf(top))
}
