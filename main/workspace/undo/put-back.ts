import { lstat, readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { PutBackOptions, PutBackResult, RewindEntry } from '../../../shared/workspace'
import { comparablePath, log, samePath } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash } from '../disk/content-hash'
import { sideBySide } from '../disk/side-by-side'
import { versionOf } from '../disk/stat-of'
import { withFoldersFor } from '../disk/with-folders'
import { clearFolder, createGuarded, hasAccessList, overwriteGuarded } from '../disk/write-whole'
import { moveItem } from '../files/move-file'
import { backupFile, copyWhole, markOfChange, versionAt } from './backups'
import { readChanges } from './changes'
import { foldersAbove, isFolder, liesIn, type Step, Steps } from './steps'

export interface UndoContext {
  /** All folders that the user allows, not only a conversation's. */
  folders: readonly string[]
  backupDir: string
  trash(path: string): Promise<void>
}

/**
 * Takes changes back. Where somebody has worked on what would go, nothing is touched until the user agrees. All that goes is
 * copied before anything does: whenever the program is ended, each version lies in its place or among the copies, and the
 * same call finishes what was begun.
 */
export async function putBack(list: unknown, options: PutBackOptions, context: UndoContext): Promise<PutBackResult> {
  const steps = new Steps(await readChanges(list, context), options, context.backupDir)
  await steps.find()
  const changedSince = [...steps.changedSince].filter(path => !options.agreed?.includes(path))
  const { done, opposite } =
    options.look || changedSince.length > 0 ? { done: [], opposite: [] } : await new PutBack(steps, context).carryOut()
  const skipped = [...steps.skipped].map(([path, why]) => ({ path, why }))
  return { changedSince, done, skipped, opposite }
}

interface Copy {
  backup: string
  /** What was there when it was made. */
  version: string
  hash: string | null
  isFolder: boolean
}

interface Task {
  step: Step
  /** What leaves its place, for another one or for good. */
  from?: string
  to?: string
  work(): Promise<void>
}

class PutBack {
  /** By where that lay which they are of. */
  private readonly copies = new Map<string, Copy>()
  /** Folders that came back whole. */
  private readonly made = new Set<string>()
  private readonly opposite: RewindEntry[] = []
  private readonly at = Date.now()

  constructor(
    private readonly steps: Steps,
    private readonly context: UndoContext,
  ) {}

  async carryOut(): Promise<Pick<PutBackResult, 'done' | 'opposite'>> {
    const { opposite } = this
    const { all, skipped } = this.steps
    const touched = new Set(all.flatMap(({ path, now = path }) => [dirname(path), dirname(now)]))
    await sideBySide([...touched], clearFolder)
    await this.steps.each(all, async ({ inWay, file }) => {
      for (const place of file ? [...inWay, file] : inWay) await this.copy(place)
    })
    const files = all.flatMap(({ file }) => file ?? [])
    const folders = new Set(files.map(file => dirname(file)))
    const hasList = files.length > 0 && (await hasAccessList(...files, ...folders))
    await this.arrange()
    await this.steps.each(all, step => this.overwrite(step, hasList))
    const inOrder = [...all].sort((a, b) => b.path.length - a.path.length) // what lies in a folder before it
    for (const step of inOrder) if (step.gone) await this.steps.each([step], one => this.clear(one))
    for (const one of opposite) if (one.created && one.dir) one.after = (await versionAt(one.path)) ?? ''
    const done = all.filter(({ changes, failed }) => changes.length > 0 && !failed)
    log(`${done.length} file(s) put back, ${skipped.size} path(s) skipped`)
    return {
      done: done.map(({ changes, inWay: [inWay], file = inWay ?? '', alone, later, trashed }) => {
        const { hash, backup } = this.copies.get(later ?? file) ?? {}
        return {
          path: changes.at(-1)?.named ?? '',
          ...(hash && { replaced: hash }),
          ...(backup && { copy: backup }),
          ...(trashed && { trashed }),
          ...(alone && { alone }),
          ...(later !== undefined && { later: true }),
        }
      }),
      opposite,
    }
  }

  private async copy(place: string): Promise<Copy> {
    const item = await lstat(place, { bigint: true })
    const backup = await backupFile(this.context, place)
    const hash = item.isFile() ? await contentHash(backup) : null
    const copy = { backup, version: versionOf(item), hash, isFolder: item.isDirectory() }
    this.copies.set(place, copy)
    return copy
  }

  /** The copy of what lies at a path. `from`: where it lay when it was copied. Nobody may have worked on it since. */
  private async copyOf(path: string, from = path): Promise<Copy> {
    const copy = this.copies.get(from)
    const isSame =
      copy?.isFolder ||
      copy?.version === versionOf(await lstat(path, { bigint: true })) ||
      (copy?.hash && copy.hash === (await versionAt(path))) // it has come from another drive
    if (!copy || !isSame) throw new Error(translate('之后又被改过'))
    return copy
  }

  private async remove(step: Step, path: string): Promise<void> {
    let { backup, isFolder } = await this.copyOf(path)
    const stays = ({ failed, moves, now = '' }: Step) =>
      failed && moves && foldersAbove(now).includes(comparablePath(path))
    if (isFolder && this.steps.all.some(stays)) throw new Error(translate('文件夹里已经有文件了，不能撤销'))
    step.trashed = await this.context.trash(path).then(
      () => true,
      () => false,
    )
    if (!step.trashed) {
      if (isFolder) backup = (await this.copy(path)).backup // somebody may have worked in it since
      await rm(path, { recursive: isFolder })
    }
    this.opposite.push({ op: 'write', path, backup, ...(isFolder && { dir: true }), at: this.at })
  }

  /**
   * Clears places, and brings back what belongs there: each as soon as its place is free, and the folder there that it lies
   * in. A folder goes, or is moved, after what has to leave it.
   */
  private async arrange(): Promise<void> {
    let left = this.steps.all.flatMap((step): Task[] => {
      const { path, now, moves, inWay, content, file } = step
      const clearing = inWay.map(from => ({ step, from, work: () => this.remove(step, from) }))
      if (moves && now) return [...clearing, { step, from: now, to: path, work: () => this.move(step) }]
      return content && !file ? [...clearing, { step, to: path, work: () => this.make(step) }] : clearing
    })
    while (left.length > 0) {
      const leaving = new Set(left.flatMap(({ from }) => (from ? comparablePath(from) : [])))
      const around = new Set([...leaving].flatMap(foldersAbove))
      const coming = new Set(left.flatMap(({ to }) => (to ? comparablePath(to) : [])))
      const waits = ({ from = '', to }: Task) =>
        (from && around.has(comparablePath(from))) ||
        (to &&
          ((leaving.has(comparablePath(to)) && !samePath(from, to)) ||
            foldersAbove(to).some(folder => leaving.has(folder) || coming.has(folder))))
      let next = left.filter(task => !waits(task))
      if (next.length === 0) {
        // They lie in each other's places: one makes way for the others, and comes back from its copy.
        const stuck: Task | undefined =
          left.find(({ from = '', to }) => from && to && !around.has(comparablePath(from))) ?? left[0]
        if (stuck) next = [stuck]
        const { step, from, to } = stuck ?? {}
        if (stuck && step && from && to) {
          stuck.work = () => this.store(step, from)
          left.push({ step, to, work: () => this.make(step) })
        }
      }
      await sideBySide(next, ({ step, work }) => this.steps.each([step], work))
      left = left.filter(task => !next.includes(task))
    }
  }

  private async store(step: Step, place: string): Promise<void> {
    const { backup, hash, isFolder } = await this.copy(place)
    await this.remove(step, place)
    step.content ??= { source: backup, hash: hash ?? '', isFolder }
    step.file = undefined
  }

  private async move({ now = '', path }: Step): Promise<void> {
    await this.clearMade(path)
    if (!samePath(now, path) && (await isThere(path))) throw new Error(translate('原位置已有同名文件'))
    await moveItem(now, path, this.context)
    const mark = await markOfChange(this.context.backupDir, now, path)
    this.opposite.push({ op: 'move', path: now, to: path, ...mark, at: this.at })
  }

  private async make({ path, content }: Step): Promise<void> {
    if (!content) return
    const { source, hash, isFolder } = content
    const { folders, backupDir } = this.context
    const isInside = await this.clearMade(path)
    await withFoldersFor(path, () =>
      typeof source === 'string' ? copyWhole(source, path) : createGuarded(path, folders, source),
    )
    if (isFolder) this.made.add(comparablePath(path))
    if (isInside) return
    const mark = await markOfChange(backupDir, path)
    const change = { op: 'write', path, created: true, after: hash, ...(isFolder && { dir: isFolder }) } as const
    this.opposite.push({ ...change, ...mark, at: this.at })
  }

  private async overwrite({ path, content, file }: Step, hasList: boolean): Promise<void> {
    if (!content || !file) return
    const { source, hash } = content
    const { backup } = await this.copyOf(path, file)
    const held = typeof source === 'string' ? { file: source } : source
    await overwriteGuarded(path, this.context.folders, held, backup, { hasList })
    this.opposite.push({ op: 'write', path, backup, after: hash, at: this.at })
  }

  /** Removes what has only just come from a copy, with its folder. */
  private async clearMade(path: string): Promise<boolean> {
    const isMade = liesIn(path, this.made)
    if (isMade) await rm(path, { recursive: true, force: true })
    return isMade
  }

  private async clear(step: Step): Promise<void> {
    const { path, gone } = step
    if (!gone || !(await isThere(path))) return
    if ((await this.clearMade(path)) || gone !== 'empty') return
    if (await holdsFile(path)) throw new Error(translate('文件夹里已经有文件了，不能撤销'))
    await this.copy(path)
    await this.remove(step, path)
  }
}

async function holdsFile(path: string): Promise<boolean> {
  if (!(await isFolder(path))) return true
  for (const name of await readdir(path)) if (await holdsFile(join(path, name))) return true
  return false
}
