import { lstat, readdir, readFile, rm } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { PutBackOptions, PutBackResult, RewindEntry, RewindPlanItem } from '../../../shared/workspace'
import { comparablePath, log, samePath } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash, contentHashOf } from '../disk/content-hash'
import { largestText } from '../disk/guarded-file'
import { holdsFile, makeWay } from '../disk/make-way'
import { sideBySide } from '../disk/side-by-side'
import { versionOf } from '../disk/stat-of'
import { withFoldersFor } from '../disk/with-folders'
import { clearFolder, createGuarded, hasAccessList, overwriteGuarded } from '../disk/write-whole'
import { failureText } from '../failure-text'
import { moveItem } from '../files/move-file'
import { workOnFile } from '../work-on-file'
import { backupFile, copyWhole, discard, markOfChange, versionAt, wholeVersion } from './backups'
import { type Change, readChanges } from './changes'
import { type Goal, Goals } from './goals'
import { keptVersion } from './undone-version'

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
  const work = await PutBack.prepare(list, options, context)
  const changedSince = [...work.changedSince].filter(path => !options.agreed?.includes(path))
  return changedSince.length > 0 ? { changedSince, done: [], skipped: [], opposite: [] } : work.carryOut()
}

/** What that would do to each path. The oldest change of a path decides: everything later goes with it. */
export async function planRewind(changes: RewindEntry[], context: UndoContext): Promise<{ files: RewindPlanItem[] }> {
  const { skipped, changedSince } = await PutBack.prepare(changes, {}, context)
  const first = new Map<string, RewindEntry>()
  for (const change of changes) if (!change.undoneAt && !first.has(change.path)) first.set(change.path, change)
  const files = [...first.values()].map(({ path, op, created }): RewindPlanItem => {
    const problem = skipped.get(path)
    return {
      path,
      action: created && op !== 'mkdir' ? 'remove' : fates[op],
      ...(problem && { problem }),
      ...(changedSince.has(path) && { changedSince: true }),
    }
  })
  return { files }
}

const fates = { write: 'restore', edit: 'restore', move: 'move-back', delete: 'recreate', mkdir: 'rmdir' } as const

interface Wanted {
  /** Bytes, or the copy that holds it. */
  source: Uint8Array | string
  hash: string
  isFolder?: boolean
}

interface Step extends Goal {
  /** What has to make way, by where it lies now. */
  inWay: string[]
  /** What it is to hold, where it doesn't yet. */
  content?: Wanted
  /** The file that gets it, by where that lies now. Without one it is made anew. */
  file?: string | undefined
  /** Only the edit itself is taken out. */
  alone?: true
  trashed?: true
  failed?: true
}

/** In a shorter time nobody works on a file that a command is changing. */
const momentMs = 3000

interface Copy {
  backup: string
  /** What was there when it was made. */
  version: string
  hash: string | null
  isFolder: boolean
}

class PutBack {
  /** Why changes stay, by the paths of their cards. */
  readonly skipped: Map<string, string>
  /** Where something else lies than the changes have left. */
  readonly changedSince = new Set<string>()
  private readonly goals: Goals
  private readonly steps: Step[]
  /** Edits that the user took back by themselves, newest first: older copies still have them. */
  private readonly undone: Change[]
  /** By where that lay which they are of. */
  private readonly copies = new Map<string, Copy>()
  /** Folders that came back whole. */
  private readonly made = new Set<string>()
  private readonly opposite: RewindEntry[] = []
  /** Hashes of what the changes have left, by the place. */
  private readonly left = new Map<string, Set<string>>()
  private readonly at = Date.now()

  private constructor(
    { changes, refused }: Awaited<ReturnType<typeof readChanges>>,
    private readonly options: PutBackOptions,
    private readonly context: UndoContext,
  ) {
    this.skipped = refused
    this.undone = changes.filter(({ undoneAt }) => undoneAt).reverse()
    this.goals = new Goals(changes.filter(({ undoneAt }) => !undoneAt))
    this.steps = this.goals.list.map(goal => Object.assign(goal, { inWay: [] }))
  }

  static async prepare(list: unknown, options: PutBackOptions, context: UndoContext): Promise<PutBack> {
    const work = new PutBack(await readChanges(list, context), options, context)
    await work.look()
    return work
  }

  private async look(): Promise<void> {
    // What an earlier try has moved back is looked for where it is now, with all that lies in it.
    const back = await sideBySide(this.steps, async step => (step.moves && (await this.isBack(step)) ? step : []))
    const places = new Map(back.flat().map(({ now = '', path }) => [comparablePath(now), path]))
    const placeOf = (path: string) => {
      const folder = [comparablePath(path), ...foldersAbove(path)].find(one => places.has(one)) ?? ''
      return folder && join(places.get(folder) ?? '', relative(folder, comparablePath(path)))
    }
    for (const step of back.flat()) step.moves = false
    for (const step of this.steps) if (step.now) step.now = placeOf(step.now) || step.now
    for (const { place, after } of this.goals.left) {
      const now = comparablePath(placeOf(place) || place)
      this.left.set(now, (this.left.get(now) ?? new Set()).add(after))
    }
    const leaving = new Set(this.steps.flatMap(({ moves, now }) => (moves && now ? comparablePath(now) : [])))
    await this.each(this.steps, step => this.lookAt(step, leaving))
    const inWay = new Set(this.steps.flatMap(step => step.inWay.map(comparablePath)))
    for (const step of this.steps) step.inWay = step.inWay.filter(place => !liesIn(place, inWay))
    const { took = 0 } = this.options
    await this.each(this.steps, async ({ changes, inWay, file, alone }) => {
      for (const place of file && !alone ? [...inWay, file] : inWay) {
        if (took > momentMs || !(await this.isAsLeft(place))) this.changedSince.add(changes.at(-1)?.named ?? place)
      }
    })
  }

  /** Whether an earlier try has moved it. What lies where it was may belong there by now. */
  private async isBack({ path, now = path }: Goal, first?: Goal): Promise<boolean> {
    if (!(await isThere(path))) return false
    if (!(await isThere(now))) return true
    const other = this.goals.at(now)
    return other?.moves === true && other !== first && this.isBack(other, first ?? other)
  }

  private async lookAt(step: Step, leaving: ReadonlySet<string>): Promise<void> {
    const { path, now, moves, gone, copies, inWay } = step
    if (gone === 'empty') return
    const thing = now !== undefined && (await isThere(now)) ? now : undefined
    const isFree = leaving.has(comparablePath(path)) || !(await isThere(path))
    const place = thing ?? (isFree ? undefined : path)
    if (gone) {
      // It may also have come back with its folder, before an earlier try was ended.
      if (thing || (place && (await this.isLeft(place)))) inWay.push(place ?? path)
      return
    }
    if (copies.length > 0) {
      const hash = place === undefined ? null : await versionAt(place)
      const content = await this.contentFor(step, place, hash)
      const isDone =
        content.hash === hash || (place && content.isFolder && (await this.isBackIn(place, `${content.source}`)))
      if (!isDone) {
        step.content = content
        if (thing && (await isSameFile(thing, content))) step.file = thing
        else {
          if (place) inWay.push(place)
          step.moves = false
        }
      }
    } else if (moves && !thing) throw new Error(translate('移动后的文件不在了'))
    if (moves && thing && !isFree && !samePath(thing, path)) inWay.push(path)
  }

  /** Whether a folder has come back from its copy. More may lie in it, and what is older still has steps of its own. */
  private async isBackIn(folder: string, copy: string): Promise<boolean> {
    if (!(await isFolder(folder))) return false
    for (const name of new Set([...(await readdir(folder)), ...(await readdir(copy))])) {
      const [path, kept] = [join(folder, name), join(copy, name)]
      if (this.goals.at(path)) continue
      const [now, then] = await Promise.all([path, kept].map(versionAt))
      const isSame = then === null ? !(await this.isLeft(path)) : now === then
      if (!isSame && !(now && then && (await isFolder(kept)) && (await this.isBackIn(path, kept)))) return false
    }
    return true
  }

  /** Whether it is what the changes have left. Empty folders are nobody's work. */
  private async isAsLeft(place: string): Promise<boolean> {
    if (await this.isLeft(place)) return true
    if (!(await isFolder(place))) return false
    for (const name of await readdir(place)) if (!(await this.isAsLeft(join(place, name)))) return false
    return true
  }

  private async isLeft(place: string): Promise<boolean> {
    const left = this.left.get(comparablePath(place))
    return !!left && (left.has((await versionAt(place)) ?? '') || left.has((await contentHash(place)) ?? ''))
  }

  private async contentFor(step: Step, place: string | undefined, now: string | null): Promise<Wanted> {
    const [change] = step.changes
    if (this.options.alone && place && change?.op === 'edit' && change.after !== now) {
      const bytes = await this.without(change, place)
      if (bytes) {
        step.alone = true
        return { source: bytes, hash: contentHashOf(bytes) }
      }
    }
    let damage: unknown = new Error(translate('修改前的备份不在了'))
    for (const copy of step.copies) {
      const hash = await wholeVersion(copy).catch(error => void (damage = error))
      if (!hash) continue
      if (copy !== step.copies[0]) this.skip(step, damage)
      const bytes = await this.withoutUndone(step, copy)
      if (bytes) return { source: bytes, hash: contentHashOf(bytes) }
      return { source: copy, hash, isFolder: await isFolder(copy) }
    }
    throw damage
  }

  /** The copy without the edits from before it that the user has taken back since. */
  private async withoutUndone({ changes }: Step, copy: string): Promise<Uint8Array | null> {
    const { path, at } = changes.at(-1) ?? { path: '', at: 0 }
    let bytes: Uint8Array | null = null
    for (const edit of this.undone)
      if (samePath(edit.path, path) && edit.at < at && at < (edit.undoneAt ?? 0))
        bytes = (await this.without(edit, bytes ?? copy)) ?? bytes
    return bytes
  }

  /** What a file holds, but for an edit. Null where that can't be told apart from what came later. */
  private async without({ backup = '', after }: Change, now: string | Uint8Array): Promise<Uint8Array | null> {
    const edited = after && (await keptVersion(after, this.context.backupDir))
    if (!edited || (typeof now === 'string' && (await lstat(now)).size > largestText)) return null
    const [before, left] = await Promise.all([wholeVersion(backup).then(() => readFile(backup)), readFile(edited)])
    return workOnFile('withoutEdit', { before, after: left, now: typeof now === 'string' ? await readFile(now) : now })
  }

  async carryOut(): Promise<PutBackResult> {
    const { steps, opposite } = this
    const touched = new Set(steps.flatMap(({ path, now = path }) => [dirname(path), dirname(now)]))
    await sideBySide([...touched], clearFolder)
    await this.each(steps, async ({ inWay, file }) => {
      for (const place of file ? [...inWay, file] : inWay) await this.copy(place)
    })
    const files = steps.flatMap(({ file }) => file ?? [])
    const folders = new Set(files.map(file => dirname(file)))
    const hasList = files.length > 0 && (await hasAccessList(...files, ...folders))
    await this.each(steps, async step => {
      for (const place of step.inWay) if (await this.remove(place)) step.trashed = true
    })
    await this.arrange()
    await this.each(steps, step => this.overwrite(step, hasList))
    const inOrder = [...steps].sort((a, b) => b.path.length - a.path.length) // what lies in a folder before it
    for (const step of inOrder) if (step.gone) await this.each([step], one => this.clear(one))
    for (const one of opposite) if (one.created && one.dir) one.after = (await versionAt(one.path)) ?? ''
    const done = steps.filter(({ changes, failed }) => changes.length > 0 && !failed)
    log(`${done.length} file(s) put back, ${this.skipped.size} path(s) skipped`)
    return {
      changedSince: [],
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
      skipped: [...this.skipped].map(([path, why]) => ({ path, why })),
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
    const trashed = (await makeWay(path)) || (await discard(path, this.context.trash))
    this.opposite.push({ op: 'write', path, backup, ...(isFolder && { dir: true }), at: this.at })
    return trashed
  }

  /** Brings back what comes from elsewhere: each as soon as its place is free, and the folder there that it belongs in. */
  private async arrange(): Promise<void> {
    const isMade = ({ content, file }: Step) => content !== undefined && !file
    let left = this.steps.filter(step => !step.failed && (step.moves || isMade(step)))
    while (left.length > 0) {
      const leaving = new Set(left.flatMap(({ moves, now }) => (moves && now ? comparablePath(now) : [])))
      const aroundLeaving = new Set([...leaving].flatMap(foldersAbove))
      const coming = new Set(left.map(({ path }) => comparablePath(path)))
      const waits = ({ path, now = path, moves }: Step) =>
        (leaving.has(comparablePath(path)) && !(moves && samePath(now, path))) ||
        foldersAbove(path).some(folder => leaving.has(folder) || coming.has(folder)) ||
        (moves && aroundLeaving.has(comparablePath(now)))
      const free = left.filter(step => !waits(step))
      await this.each(free, step => (isMade(step) ? this.make(step) : this.move(step)))
      left = left.filter(step => !free.includes(step))
      const stuck = free.length === 0 && left.find(({ moves }) => moves)
      if (stuck) await this.each([stuck], step => this.moveByCopy(step))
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

  /** What fails is named, and holds up nothing else. */
  private async each(steps: Step[], work: (step: Step) => Promise<void>): Promise<void> {
    await sideBySide(steps, async step => {
      if (step.failed) return
      await work(step).catch(error => {
        step.failed = true
        this.skip(step, error)
      })
    })
  }

  private skip({ changes }: Step, error: unknown): void {
    for (const { named } of changes) if (!this.skipped.has(named)) this.skipped.set(named, failureText(error))
  }
}

/** Comparable, as are those that `liesIn` looks for. */
function foldersAbove(path: string): string[] {
  const above = dirname(comparablePath(path))
  return above === comparablePath(path) ? [] : [above, ...foldersAbove(above)]
}

const liesIn = (path: string, folders: ReadonlySet<string>) => foldersAbove(path).some(folder => folders.has(folder))

const isFolder = async (path: string) => (await lstat(path)).isDirectory()

/** A command may have put a link in a file's place: what that leads to is another file. */
async function isSameFile(path: string, { source, isFolder }: Wanted): Promise<boolean> {
  const item = await lstat(path)
  if (!item.isFile() || isFolder) return false
  return item.nlink === 1 || typeof source !== 'string' || item.mtimeMs >= (await lstat(source)).ctimeMs
}
