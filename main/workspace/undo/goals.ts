import { dirname, join, relative } from 'node:path'
import { comparablePath, liesWithin, samePath } from '../../shell'
import { mayHold } from './backups'
import type { Change } from './changes'

/** What belongs at a path once changes are taken back. */
export interface Goal {
  path: string
  /** Where the file or folder that belongs here lies now. Absent when it has been deleted. */
  now?: string | undefined
  /** It has to come back from there. */
  moves?: boolean
  /** Copies of what it held, the oldest first. */
  copies: string[]
  /** Earlier edits that the user took back by themselves, newest first: the copies still have them. */
  undone?: Change[]
  /** Somebody has worked on it between the changes. */
  hasOthers?: boolean
  /** Nothing belongs here. A folder that was only made goes when it is empty. */
  gone?: 'always' | 'empty' | undefined
  /** Newest first. */
  changes: Change[]
}

/**
 * All places that changes have touched, as they were before the oldest. They are worked out at once, without the states in
 * between: what already stands as it should is left alone, however far an earlier try came.
 */
export class Goals {
  private readonly all = new Map<string, Goal>()
  /** Changes that have left something, with where it lies now. */
  readonly left: { place: string; goal: Goal; change: Change & { after: string } }[] = []

  /** Places of things that were made while older ones were away. They go, wherever they have been moved. */
  readonly newer: string[] = []

  /** Oldest first. */
  constructor(changes: readonly Change[]) {
    for (const change of changes.toReversed()) {
      const { op, path, to = path, newFolder, undoneAt } = change
      if (undoneAt) {
        const goal = this.at(path)
        if (goal) goal.undone = [...(goal.undone ?? []), change]
        continue
      }
      if (op === 'move') this.moveBack(change, to)
      else this.restore(change)
      for (let folder = dirname(to); newFolder && isInside(folder, newFolder); folder = dirname(folder))
        this.unmake(folder)
    }
    for (const { path, to, stays } of changes) if (stays && to) this.leave(path, to)
  }

  get list(): Goal[] {
    return [...this.all.values()]
  }

  /** Of the place itself, not of one above it. */
  at(path: string): Goal | undefined {
    return this.all.get(comparablePath(path))
  }

  private restore(change: Change): void {
    const { op, path, backup, created, dir, after } = change
    const later = this.at(path)
    const goal = this.put(this.find(path))
    goal.changes.push(change)
    if (op === 'mkdir') {
      this.unmake(path)
      return
    }
    if (after) this.left.push({ place: goal.now ?? path, goal, change: { ...change, after } })
    const below = dir ? this.takeBelow(path) : []
    const [next] = goal.copies
    // After a deletion nothing lies there. Copies of a folder above tell nothing of that.
    const isOthers = after ? next && !mayHold(next, after) : [later, ...below].some(one => one?.copies.length)
    if (isOthers || below.some(({ hasOthers }) => hasOthers)) goal.hasOthers = true
    goal.changes.push(...this.replace(below))
    if (!created) this.replace([goal])
    if (op === 'delete' || (goal.gone && !created)) goal.now = undefined
    goal.gone = created ? 'always' : undefined
    goal.moves &&= !created && goal.now !== undefined
    goal.copies = created || !backup ? [] : [backup, ...goal.copies]
  }

  private unmake(folder: string): void {
    Object.assign(this.put(this.find(folder)), { gone: 'empty', copies: [] })
  }

  /** What has been moved to stay there belongs there, unless something else does. */
  private leave(path: string, to: string): void {
    const [moved, other] = [this.at(path), this.at(to)]
    if (!moved?.now || (other && !other.gone)) return
    this.all.delete(comparablePath(path))
    for (const one of [moved, ...this.takeBelow(path)]) {
      one.path = join(to, relative(path, one.path))
      this.put(Object.assign(one, { moves: one.now !== undefined && one.now !== one.path }))
    }
  }

  private moveBack(change: Change, to: string): void {
    const { path, stays } = change
    const goal = this.put(this.find(to))
    const inside = this.takeBelow(to)
    this.all.delete(comparablePath(to))
    const newer = [this.at(path) ?? [], this.takeBelow(path)].flat()
    if (newer.some(({ copies, hasOthers }) => copies.length > 0 || hasOthers)) goal.hasOthers = true // as after a deletion
    goal.changes.push(...this.replace(newer), ...(stays ? [] : [change]))
    this.put({ path: to, copies: [], gone: 'always', changes: [] })
    this.put(Object.assign(goal, { path, moves: goal.now !== undefined && goal.now !== path }))
    for (const one of inside) this.put(Object.assign(one, { path: join(path, relative(to, one.path)) }))
  }

  /** Of the place, or of the next one above it. */
  nearest(path: string): Goal | undefined {
    return this.at(path) ?? (dirname(path) === path ? undefined : this.nearest(dirname(path)))
  }

  /** Also of a place that no change names: what lies in a folder goes with it. */
  find(path: string): Goal {
    const above = this.nearest(path) ?? { path, now: path, copies: [] }
    if ('changes' in above && above.path === path) return above
    const place = (folder: string) => join(folder, relative(above.path, path))
    const { now, copies, gone } = above as Goal
    return { path, now: now && place(now), copies: copies.map(place), gone: gone && 'always', changes: [] }
  }

  private put(goal: Goal): Goal {
    this.all.set(comparablePath(goal.path), goal)
    return goal
  }

  /** Answers the changes of what has stood in the place of older things. */
  private replace(goals: Goal[]): Change[] {
    this.newer.push(...goals.flatMap(({ gone, now }) => (gone === 'always' && now ? now : [])))
    return goals.flatMap(({ changes }) => changes)
  }

  private takeBelow(folder: string): Goal[] {
    const below = this.list.filter(({ path }) => liesWithin(path, folder))
    for (const { path } of below) this.all.delete(comparablePath(path))
    return below
  }
}

const isInside = (path: string, folder: string) => samePath(path, folder) || liesWithin(path, folder)
