import { lstat, readdir, readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { PutBackOptions } from '../../../shared/workspace'
import { comparablePath, samePath } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { contentHash, contentHashOf } from '../disk/content-hash'
import { largestText } from '../disk/guarded-file'
import { sideBySide } from '../disk/side-by-side'
import { failureText } from '../failure-text'
import { workOnFile } from '../work-on-file'
import { versionAt, wholeVersion } from './backups'
import type { Change, readChanges } from './changes'
import { type Goal, Goals } from './goals'
import { keptVersion } from './undone-version'

interface Wanted {
  /** Bytes, or the copy that holds it. */
  source: Uint8Array | string
  hash: string
  isFolder?: boolean
}

export interface Step extends Goal {
  /** What has to make way, by where it lies now. */
  inWay: string[]
  /** What it is to hold, where it doesn't yet. */
  content?: Wanted
  /** The file that gets it, by where that lies now. Without one it is made anew. */
  file?: string | undefined
  /** Only the edit itself is taken out. */
  alone?: true
  /** The place of what goes, but isn't as the changes have left it. */
  later?: string
  trashed?: boolean
  failed?: true
}

/** In a shorter time nobody works on a file that a command is changing. */
const momentMs = 3000

/** What has to be done until all places are as they were before the changes. */
export class Steps {
  readonly all: Step[]
  /** Why changes stay, by the paths of their cards. */
  readonly skipped: Map<string, string>
  /** Where something else lies than the changes have left. */
  readonly changedSince = new Set<string>()
  private readonly goals: Goals
  /** Hashes of what the changes have left, by the place. */
  private readonly left = new Map<string, Set<string>>()
  /** Places of what has to be moved back. */
  private readonly leaving = new Set<string>()

  constructor(
    { changes, refused }: Awaited<ReturnType<typeof readChanges>>,
    private readonly options: PutBackOptions,
    private readonly backupDir: string,
  ) {
    this.skipped = refused
    this.goals = new Goals(changes)
    this.all = this.goals.list.map(goal => Object.assign(goal, { inWay: [] }))
  }

  async find(): Promise<void> {
    // What an earlier try has moved back is looked for where it is now, with all that lies in it.
    const back = await sideBySide(this.all, async step => (step.moves && (await this.isBack(step)) ? step : []))
    await this.each(this.all, async step => {
      const { path, now = path, gone } = step
      if (gone && !samePath(now, path) && (await this.isSettled(now))) step.now = undefined
    })
    const places = new Map(back.flat().map(({ now = '', path }) => [comparablePath(now), path]))
    const placeOf = (path: string): string => {
      const place = places.get(comparablePath(path))
      if (place !== undefined || dirname(path) === path) return place ?? ''
      const above = placeOf(dirname(path))
      return above && join(above, basename(path))
    }
    await this.each(this.all, async step => {
      const now = step.now && (placeOf(step.now) || step.now)
      step.now = now && (await isThere(now)) ? now : undefined
      if (now === step.path) step.moves = false
    })
    await sideBySide(this.goals.left, async ({ place, change, goal }) => {
      const now = comparablePath(placeOf(place) || place)
      const left = this.left.get(now) ?? new Set()
      this.left.set(now, left.add(change.after))
      const bytes = await this.withoutUndone(goal, change, () => keptVersion(change.after, this.backupDir))
      if (bytes) left.add(contentHashOf(bytes))
    })
    for (const { moves, now } of this.all) if (moves && now) this.leaving.add(comparablePath(now))
    await this.each(this.all, step => this.lookAt(step))
    for (const path of this.goals.newer.map(place => placeOf(place) || place))
      if (await this.isLeft(path)) this.all.push({ path, copies: [], changes: [], inWay: [path] })
    const inWay = new Set(this.all.flatMap(step => step.inWay.map(comparablePath)))
    const open = new Set(inWay) // several may need the same place
    const goesWith = (place: string) => foldersAbove(place).find(one => inWay.has(one) || this.leaving.has(one)) ?? ''
    for (const step of this.all)
      step.inWay = step.inWay.filter(place => !inWay.has(goesWith(place)) && open.delete(comparablePath(place)))
    const { took = 0 } = this.options
    await this.each(this.all, async step => {
      const { changes, inWay, file, alone, hasOthers } = step
      for (const place of file && !alone ? [...inWay, file] : inWay) {
        if (!(await this.isAsLeft(place))) step.later ??= place
        if (took > momentMs || hasOthers || step.later !== undefined)
          this.changedSince.add(changes.at(-1)?.named ?? place)
      }
    })
  }

  /** Whether an earlier try has moved it. */
  private async isBack({ path, now = path }: Goal, first?: Goal): Promise<boolean> {
    return (await isThere(path)) && (!(await isThere(now)) || this.isSettled(now, first))
  }

  /** Whether that lies at a place which belongs there. */
  private async isSettled(place: string, first?: Goal): Promise<boolean> {
    const goal = this.goals.nearest(place)
    if (goal?.moves) return goal !== first && this.isBack(goal, first ?? goal)
    const [copy] = this.goals.find(place).copies
    return (
      copy !== undefined && ((await versionAt(copy)) === (await versionAt(place)) || this.isBackIn(place, copy, false))
    )
  }

  private async lookAt(step: Step): Promise<void> {
    const { path, now: thing, moves, gone, copies, inWay } = step
    const there = this.spotOf(path)
    const spot = there && !this.leaving.has(comparablePath(there)) && (await isThere(there)) ? there : undefined
    const place = thing ?? spot
    if (gone === 'always') {
      // It may also have come back with its folder, before an earlier try was ended.
      if (place && (thing || (await this.isLeft(place)))) inWay.push(place)
      return
    }
    if (copies.length > 0) {
      const hash = place === undefined ? null : await versionAt(place)
      const content = await this.contentFor(step, place, hash)
      const mayBeBack = place && content.isFolder && !(await this.isLeft(place))
      if (content.hash !== hash && !(mayBeBack && (await this.isBackIn(place, `${content.source}`)))) {
        step.content = content
        if (thing && (await isSameFile(thing, content))) step.file = thing
        else {
          if (place) inWay.push(place)
          step.moves = false
        }
      }
    } else if (moves && !thing && !gone) throw new Error(translate('移动后的文件不在了'))
    if (moves && thing && spot && !samePath(thing, spot)) inWay.push(spot)
  }

  /** Where that lies now which will lie at the path when all has been moved, if anything will. */
  private spotOf(path: string): string | undefined {
    const folder = dirname(path)
    if (folder === path) return path
    const { moves, now } = this.goals.at(folder) ?? {}
    const above = moves && now ? now : this.leaving.has(comparablePath(folder)) ? undefined : this.spotOf(folder)
    return above && join(above, basename(path))
  }

  /** Whether a folder has come back from its copy. More may lie in it, and what is older still has steps of its own. */
  private async isBackIn(folder: string, copy: string, mayHoldMore = true): Promise<boolean> {
    if (!(await isFolder(copy)) || !(await isFolder(folder))) return false
    for (const name of new Set([...(await readdir(folder)), ...(await readdir(copy))])) {
      const [path, kept] = [join(folder, name), join(copy, name)]
      if (this.goals.at(path)) continue
      const [now, then] = await Promise.all([path, kept].map(versionAt))
      const isSame = then === null ? mayHoldMore && !(await this.isLeft(path)) : now === then
      if (!isSame && !(now && then && (await isFolder(kept)) && (await this.isBackIn(path, kept, mayHoldMore))))
        return false
    }
    return true
  }

  /** Whether it is what the changes have left. Empty folders are nobody's work. */
  private async isAsLeft(place: string): Promise<boolean> {
    if (await this.isLeft(place)) return true
    if (!(await isFolder(place))) return false
    for (const name of await readdir(place)) {
      const path = join(place, name)
      if (!this.leaving.has(comparablePath(path)) && !(await this.isAsLeft(path))) return false
    }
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
      const bytes = await this.withoutUndone(step, step.changes.at(-1), async () => copy)
      if (bytes) return { source: bytes, hash: contentHashOf(bytes) }
      return { source: copy, hash, isFolder: await isFolder(copy) }
    }
    throw damage
  }

  /** What was there at a change, without the edits from before it that the user has taken back since. Null where there are none. */
  private async withoutUndone(
    { undone = [] }: Goal,
    change: Change | undefined,
    held: () => Promise<string | null>,
  ): Promise<Uint8Array | null> {
    const { at = 0 } = change ?? {}
    const edits = undone.filter(edit => edit.at < at && at < (edit.undoneAt ?? 0))
    const copy = edits.length > 0 ? await held() : null
    let bytes: Uint8Array | null = null
    for (const edit of edits) if (copy) bytes = (await this.without(edit, bytes ?? copy)) ?? bytes
    return bytes
  }

  /** What a file holds, but for an edit. Null where that can't be told apart from what came later. */
  private async without({ backup = '', after }: Change, now: string | Uint8Array): Promise<Uint8Array | null> {
    const edited = after && (await keptVersion(after, this.backupDir))
    if (!edited || (typeof now === 'string' && (await lstat(now)).size > largestText)) return null
    const [before, left] = await Promise.all([wholeVersion(backup).then(() => readFile(backup)), readFile(edited)])
    return workOnFile('withoutEdit', { before, after: left, now: typeof now === 'string' ? await readFile(now) : now })
  }

  /** What fails is named, and holds up nothing else. */
  async each(steps: Step[], work: (step: Step) => Promise<void>): Promise<void> {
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
export function foldersAbove(path: string): string[] {
  const above = dirname(comparablePath(path))
  return above === comparablePath(path) ? [] : [above, ...foldersAbove(above)]
}

export const liesIn = (path: string, folders: ReadonlySet<string>) =>
  foldersAbove(path).some(folder => folders.has(folder))

export const isFolder = async (path: string) => (await lstat(path).catch(() => null))?.isDirectory() === true

/** A command may have put a link in a file's place: what that leads to is another file. */
async function isSameFile(path: string, { source, isFolder }: Wanted): Promise<boolean> {
  const item = await lstat(path)
  if (!item.isFile() || isFolder) return false
  return item.nlink === 1 || typeof source !== 'string' || item.mtimeMs >= (await lstat(source)).ctimeMs
}
