import { dirname, join, relative, sep } from 'node:path'
import { comparablePath } from '../../shell'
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
  /** Hashes of what the changes have left, with where it lies now. */
  readonly left: { place: string; after: string }[] = []

  /** Oldest first. */
  constructor(changes: readonly Change[]) {
    for (const change of changes.toReversed()) {
      if (change.op === 'move' && change.to) this.moveBack(change, change.to)
      else this.restore(change)
    }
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
    const goal = this.reach(path)
    goal.changes.push(change)
    if (op === 'mkdir') {
      goal.gone = 'empty'
      return
    }
    if (after) this.left.push({ place: goal.now ?? path, after })
    if (dir) goal.changes.push(...this.takeBelow(path).flatMap(({ changes }) => changes))
    // What was deleted or made since is another file than the one that was there.
    if (op === 'delete' || (goal.gone && !created)) goal.now = undefined
    goal.gone = created ? 'always' : undefined
    goal.moves &&= !created && goal.now !== undefined
    goal.copies = created || !backup ? [] : [backup, ...goal.copies]
  }

  private moveBack(change: Change, to: string): void {
    const { path } = change
    const goal = this.reach(to)
    const inside = this.takeBelow(to)
    this.all.delete(comparablePath(to))
    const inWay = [this.at(path), ...this.takeBelow(path)] // newer than the move
    goal.changes.push(...inWay.flatMap(one => one?.changes ?? []), change)
    this.put({ path: to, copies: [], gone: 'always', changes: [] })
    this.put(Object.assign(goal, { path, moves: goal.now !== undefined }))
    for (const one of inside) this.put(Object.assign(one, { path: join(path, relative(to, one.path)) }))
  }

  /** What lies in a folder goes with it. */
  private reach(path: string): Goal {
    const known = this.at(path)
    if (known) return known
    let above = dirname(path)
    while (!this.at(above) && above !== dirname(above)) above = dirname(above)
    const { now = undefined, copies = [], gone } = this.at(above) ?? { now: above }
    const place = (folder: string) => join(folder, relative(above, path))
    return this.put({ path, now: now && place(now), copies: copies.map(place), gone: gone && 'always', changes: [] })
  }

  private put(goal: Goal): Goal {
    this.all.set(comparablePath(goal.path), goal)
    return goal
  }

  private takeBelow(folder: string): Goal[] {
    const below = this.list.filter(({ path }) => isBelow(path, folder))
    for (const { path } of below) this.all.delete(comparablePath(path))
    return below
  }
}

export function isBelow(path: string, folder: string): boolean {
  return comparablePath(path).startsWith(comparablePath(folder) + sep)
}
