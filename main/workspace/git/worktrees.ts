import { mkdir, writeFile } from 'node:fs/promises'
import { isAbsolute, join, relative, resolve } from 'node:path'
import { Slots } from '../../../shared/pacing/slots'
import { translate } from '../../../shared/texts/translate'
import type { Worktree } from '../../../shared/workspace'
import { isOwnRepository, programsOf, runGit } from '../../safety'
import { log, namesIn, realPathOf } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { type Approver, approveAction } from '../approve-action'
import { lastOutputLine } from '../commands/command-output'
import { failureText } from '../failure-text'
import { entersWorktrees, worktreesDir } from './own-worktrees'

export interface Settlement {
  /** False: nothing had changed, so it is gone. */
  kept: boolean
  /** Others are still at work there. The last of them settles it again. */
  inUse: boolean
  /** Changes that are not committed, as paths in the worktree. Also the worktrees that its own agents have there. */
  files: string[]
  /** What git ignores of the work there: files, and folders with a slash at the end. */
  ignored: string[]
  /** Since `base`. */
  commits: number
}

/**
 * Makes one for the repository that the folder belongs to. Errors are for the model to read. Git runs the hooks and
 * settings of the project for it, so where there are any, it is asked for like a command.
 */
export async function createWorktree(
  folder: string,
  name: string,
  approver: Approver,
): Promise<Worktree | { error: string }> {
  const found = await runGit(['rev-parse', '--show-toplevel'], folder)
  if (found.missing) return { error: 'git is not installed (or not on PATH) on this computer' }
  if (!found.ok) {
    // Such as on a drive that another system has written: git refuses, and says what would allow it.
    const allowing = /git config .*safe\.directory .+/.exec(found.err)?.[0]
    const stranger = `git refuses the repository, as another user owns it. The user can allow it: ${allowing}`
    return { error: allowing ? stranger : `"${folder}" is not inside a git repository` }
  }
  const top = resolve(found.out.trim())
  if (!(await isOwnRepository(top))) return { error: `the repository of "${top}" belongs to another folder` }
  const head = await runGit(['rev-parse', 'HEAD'], top)
  const base = head.out.trim()
  if (!head.ok || !base) return { error: 'the repository has no commits yet' }

  if (!(await mayRunPrograms(top, approver))) return { error: "the user didn't let git run the project's own programs" }
  return gitWork.use(() => addWorktree(top, base, name))
}

/** One at a time: git fails on the half-made records of a worktree that is being added or removed beside it. */
const gitWork = new Slots(1)

/** By their folders, those that were made or worked in, and by how many at present. */
const places = new Map<string, { worktree: Worktree; workers: number }>()

function enter(worktree: Worktree): void {
  places.set(worktree.dir, { worktree, workers: workersIn(worktree) + 1 })
}

const workersIn = ({ dir }: Worktree) => places.get(dir)?.workers ?? 0

/**
 * Whoever works in a worktree enters it, also when another agent has made it, and settles it in the end: an agent's own
 * agents and commands may go on there after it. False when it is gone. Who makes one is in it.
 */
export function enterWorktree(worktree: Worktree): Promise<boolean> {
  return gitWork.use(async () => {
    const isWhole = await isThere(join(worktree.dir, '.git'))
    if (isWhole) enter(worktree)
    return isWhole
  })
}

async function addWorktree(top: string, base: string, name: string): Promise<Worktree | { error: string }> {
  // It may itself be a worktree, and have been removed since: its agent was stopped, and this call goes on.
  if (!(await isThere(join(top, '.git')))) return { error: `the repository of "${top}" is gone` }
  const parent = join(top, worktreesDir)
  if (leadsAway(top, worktreesDir)) return { error: `${parent} is a link, or lies in one` }
  try {
    await prepareParent(parent)
  } catch (error) {
    return { error: `can't make ${parent}: ${failureText(error)}` }
  }
  const free = await freeName(top, parent, name)
  const worktree: Worktree = { top, dir: join(parent, free), branch: `tavrin/${free}`, base }
  const added = await runGit(['worktree', 'add', '-b', worktree.branch, worktree.dir, base], top, 120_000)
  if (!added.ok) {
    await remove(worktree, true) // git makes it all the same when a hook of the project fails
    return { error: `git worktree add failed: ${lastOutputLine(added.err) || 'unknown error'}` }
  }
  log(`worktree: made ${worktree.dir} on ${worktree.branch}`)
  enter(worktree)
  return worktree
}

/** Whether a link takes the way from one folder to a place in it elsewhere. */
function leadsAway(folder: string, place: string): boolean {
  return realPathOf(join(folder, place)) !== join(realPathOf(folder), place)
}

async function mayRunPrograms(top: string, approver: Approver): Promise<boolean> {
  const programs = await programsOf(top)
  if (programs.length === 0) return true
  const question = {
    risk: 'command',
    title: translate('建 git worktree'),
    detail: programs.join('\n'),
    cwd: top,
  } as const
  return approveAction(approver, question, false)
}

/**
 * Removes it with the last who worked there, when nothing has changed. Whenever that is not certain it stays. `report`: of
 * who has worked there. What it names was made to stay, also where git ignores it.
 */
export function settleWorktree(worktree: Worktree, report = ''): Promise<Settlement> {
  return gitWork.use(async () => {
    places.set(worktree.dir, { worktree, workers: Math.max(0, workersIn(worktree) - 1) })
    return settle(worktree, report)
  })
}

/** The same for one whose agent will not go on. Whoever still works there will settle it. */
export async function abandonWorktree(worktree: Worktree): Promise<void> {
  await gitWork.use(async () => workersIn(worktree) === 0 && settle(worktree))
}

async function settle(worktree: Worktree, report = ''): Promise<Settlement> {
  const { top, dir, branch, base } = worktree
  const inUse = workersIn(worktree) > 0
  const nothing = { files: [], ignored: [], commits: 0 }
  if (!(await isThere(dir))) return { kept: false, inUse, ...nothing }
  const all = ['--untracked-files=all', '--ignored=matching', '--ignore-submodules=none'] // a project may have them left out
  const status = await runGit(['status', '--porcelain', '-z', '--no-renames', ...all], dir)
  // The agent may have left its branch, to look at an older state. Its commits are there all the same.
  const count = await runGit(['rev-list', '--count', '--ignore-missing', 'HEAD', branch, `^${base}`], dir)
  const entries = status.out.split('\0').filter(Boolean)
  const pathsOf = (isIgnored: boolean) =>
    entries.filter(entry => entry.startsWith('!!') === isIgnored).map(entry => entry.slice(3))
  const ignored = workAmong(pathsOf(true), worktree, report)
  const inner = namesIn(join(dir, worktreesDir)).filter(name => name !== '.gitignore') // git doesn't tell of them
  const files = [...pathsOf(false), ...inner.map(name => join(worktreesDir, name))]
  const commits = /^\d+\s*$/.test(count.out) ? Number(count.out) : null
  if (status.ok && count.ok && files.length + ignored.length === 0 && commits === 0) {
    if (inUse) return { kept: true, inUse, ...nothing }
    const failure = await remove(worktree)
    log(`worktree: nothing changed, ${failure ? `but ${failure}` : `removed ${dir}`}`)
    places.delete(dir)
    // One that this one lay in may have stayed for it alone.
    const outer = places.get(top)
    if (outer?.workers === 0) await settle(outer.worktree)
    return { kept: false, inUse, ...nothing }
  }
  log(`worktree: kept ${dir} (${files.length + ignored.length} file(s) changed, ${commits ?? '?'} commit(s))`)
  return { kept: true, inUse, files, ignored, commits: commits ?? 0 }
}

/** Of what git ignores. The rest, such as installed packages, can be made again. */
function workAmong(ignored: string[], worktree: Worktree, report: string): string[] {
  const { dir, made = [] } = worktree
  const own = ignored.filter(place => !entersWorktrees(dir, join(dir, place)))
  worktree.made = [...made, ...own.filter(place => isNamedIn(report.replaceAll('\\', '/'), place))]
  return own.filter(place => worktree.made?.some(path => `${path}/`.startsWith(place)))
}

/** By the end of its path: who works in a folder of the repository names it from there. */
function isNamedIn(report: string, place: string): boolean {
  const [name = place] = /[^/]+\/?$/.exec(place) ?? []
  const before = report.split(name).slice(0, -1)
  return before.some(text => !/[\w-]$/.test(text))
}

/**
 * With its branch. Answers what went wrong. `isHalfMade`: git may have left it locked, and if the branch is somebody
 * else's, their commits stay.
 */
async function remove({ top, dir, branch }: Worktree, isHalfMade = false): Promise<string | undefined> {
  const force = isHalfMade ? ['--force', '--force'] : ['--force']
  const removed = await runGit(['worktree', 'remove', ...force, dir], top, 60_000)
  const deleted = await runGit(['branch', isHalfMade ? '-d' : '-D', branch], top)
  const failed = [removed, deleted].find(({ ok }) => !ok)
  return failed && lastOutputLine(failed.err)
}

/** Tells the model where the work is. */
export function worktreeNote({ dir, branch, base }: Worktree, { files, ignored, commits, inUse }: Settlement): string {
  const named = (paths: string[]) => paths.slice(0, 12).join(', ') + (paths.length > 12 ? ', …' : '')
  const summary = [
    files.length > 0 && `${files.length} changed file(s) not committed: ${named(files)}`,
    ignored.length > 0 && `files that git ignores, so copy them over (a merge leaves them out): ${named(ignored)}`,
    commits > 0 && `${commits} commit(s)`,
    inUse && 'what it started in the background still works there',
  ]
    .filter(Boolean)
    .join('; ')
  return `[It worked in an isolated git worktree: ${dir} (branch ${branch}, from ${base.slice(0, 7)}). Its changes are there, not in the user's files: ${summary}. Review them, then merge them in (commit there and git merge ${branch}, or copy the files over) — or leave them; the worktree stays until it's removed (git worktree remove).]`
}

/** The same place in the worktree, or all of it where a link stands there. What lies outside the repository stays as it is. */
export function worktreePath({ top, dir }: Pick<Worktree, 'top' | 'dir'>, path: string): string {
  const inside = relative(realPathOf(top), realPathOf(path))
  if (/^\.\.(?:[\\/]|$)/.test(inside) || isAbsolute(inside)) return path
  return leadsAway(dir, inside) ? dir : join(dir, inside)
}

/** The worktrees must not show up as new files of the repository. */
async function prepareParent(parent: string): Promise<void> {
  await mkdir(parent, { recursive: true })
  const ignored = join(parent, '.gitignore')
  if (!(await isThere(ignored))) await writeFile(ignored, '*\n', { flag: 'wx' })
}

/** A branch stays when its worktree is removed by hand. */
async function freeName(top: string, parent: string, name: string): Promise<string> {
  const isTaken = async (other: string) =>
    (await isThere(join(parent, other))) ||
    (await runGit(['rev-parse', '--verify', `refs/heads/tavrin/${other}`], top)).ok
  let free = name
  for (let n = 2; await isTaken(free); n++) free = `${name}-${n}`
  return free
}
