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
import { backupFile, copyWhole, discard, markOfChange, versionAt } from './backups'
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
    await this.steps.each(all, async step => {
      for (const place of step.inWay) if (await this.remove(place)) step.trashed = true
    })
    await this.arrange()
    await this.steps.each(all, step => this.overwrite(step, hasList))
    const inOrder = [...all].sort((a, b) => b.path.length - a.path.length) // what lies in a folder before it
    for (const step of inOrder) if (step.gone) await this.steps.each([step], one => this.clear(one))
    for (const one of opposite) if (one.created && one.dir) one.after = (await versionAt(one.path)) ?? ''
    const done = all.filter(({ changes, failed }) => changes.length > 0 && !failed)
    log(`${done.length} file(s) put back, ${skipped.size} path(s) skipped`)
    return {
      done: done.map(({ changes, inWay: [inWay], file = inWay ?? '', alone, trashed }) => {
        const { hash, backup } = this.copies.get(file) ?? {}
        return {
          path: changes.at(-1)?.named ?? '',
          ...(hash && { replaced: hash }),
          ...(backup && { copy: backup }),
          ...(trashed && { trashed }),
          ...(alone && { alone }),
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
    if (copy?.version !== versionOf(await lstat(path, { bigint: true }))) throw new Error(translate('之后又被改过'))
    return copy
  }

  /** False where there is no trash. */
  private async remove(path: string): Promise<boolean> {
    const { backup, isFolder } = await this.copyOf(path)
    const trashed = await discard(path, this.context.trash)
    this.opposite.push({ op: 'write', path, backup, ...(isFolder && { dir: true }), at: this.at })
    return trashed
  }

  /** Brings back what comes from elsewhere: each as soon as its place is free, and the folder there that it belongs in. */
  private async arrange(): Promise<void> {
    const isMade = ({ content, file }: Step) => content !== undefined && !file
    let left = this.steps.all.filter(step => !step.failed && (step.moves || isMade(step)))
    while (left.length > 0) {
      const leaving = new Set(left.flatMap(({ moves, now }) => (moves && now ? comparablePath(now) : [])))
      const aroundLeaving = new Set([...leaving].flatMap(foldersAbove))
      const coming = new Set(left.map(({ path }) => comparablePath(path)))
      const waits = ({ path, now = path, moves }: Step) =>
        (leaving.has(comparablePath(path)) && !(moves && samePath(now, path))) ||
        foldersAbove(path).some(folder => leaving.has(folder) || coming.has(folder)) ||
        (moves && aroundLeaving.has(comparablePath(now)))
      const free = left.filter(step => !waits(step))
      await this.steps.each(free, step => (isMade(step) ? this.make(step) : this.move(step)))
      left = left.filter(step => !free.includes(step))
      const stuck = free.length === 0 && left.find(({ moves }) => moves)
      if (stuck) await this.steps.each([stuck], step => this.moveByCopy(step))
    }
  }

  private async move({ now = '', path }: Step): Promise<void> {
    await this.clearMade(path)
    if (!samePath(now, path) && (await isThere(path))) throw new Error(translate('原位置已有同名文件'))
    await moveItem(now, path, this.context)
    const mark = await markOfChange(this.context.backupDir, now, path)
    this.opposite.push({ op: 'move', path: now, to: path, ...mark, at: this.at })
  }

  /** Of those that lie in each other's places, one makes way for the others. */
  private async moveByCopy(step: Step): Promise<void> {
    const { now = '' } = step
    const { backup, hash, isFolder } = await this.copy(now)
    await this.remove(now)
    step.moves = false
    step.content ??= { source: backup, hash: hash ?? '', isFolder }
    step.file = undefined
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
    await overwriteGuarded(path, this.context.folders, held, backup, hasList)
    this.opposite.push({ op: 'write', path, backup, after: hash, at: this.at })
  }

  /** Removes what has only just come from a copy, with its folder. */
  private async clearMade(path: string): Promise<boolean> {
    const isMade = liesIn(path, this.made)
    if (isMade) await rm(path, { recursive: true, force: true })
    return isMade
  }

  private async clear({ path, gone }: Step): Promise<void> {
    if (!gone || !(await isThere(path))) return
    if ((await this.clearMade(path)) || gone !== 'empty') return
    if (await holdsFile(path)) throw new Error(translate('文件夹里已经有文件了，不能撤销'))
    await this.copy(path)
    await this.remove(path)
  }
}

async function holdsFile(path: string): Promise<boolean> {
  if (!(await isFolder(path))) return true
  for (const name of await readdir(path)) if (await holdsFile(join(path, name))) return true
  return false
}
