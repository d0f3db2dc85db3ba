import type { BigIntStats } from 'node:fs'
import { join, relative } from 'node:path'
import type { Written } from '../../safety'
import { comparablePath, liesWithin, log } from '../../shell'
import { sideBySide } from '../disk/side-by-side'
import { statOf, versionOf } from '../disk/stat-of'
import { failureText } from '../failure-text'
import { foldersAbove, liesIn } from './steps'
import { Search } from './written-files'

interface Move {
  path: string
  to: string
}

/** What a command's own line moves: the same files and folders lie elsewhere when it has ended. */
export class MovedFiles {
  /** Where all lay that it may move. */
  private readonly before = new Map<string, string>()
  private readonly left = new Set<string>()
  /** Files that hold something else at their new places, by the old ones. */
  readonly changed = new Map<string, string>()

  constructor(
    private readonly written: readonly Written[],
    private readonly roots: readonly string[],
  ) {}

  /** Before the command. `copied`: files that it may change or delete. */
  async note(copied: Iterable<string>): Promise<void> {
    const moving = this.written.filter(({ from, moves }) => moves && from !== undefined)
    if (moving.length === 0) return
    for (const path of [...copied, ...moving.flatMap(({ from = [] }) => from)])
      for (const [place, item] of await this.search(path)) this.before.set(keyOf(item), place)
  }

  /** After it. In an order in which each finds its place free: what has taken each other's places has changed instead. */
  async find(): Promise<Move[]> {
    const away = new Map<string, string>()
    await sideBySide([...this.before], async ([key, path]) => {
      if ((await keyAt(path)) !== key) away.set(key, path)
    })
    if (away.size === 0) return []
    const found = new Map<string, Move>()
    for (const { path, moves } of this.written)
      for (const [to, item] of moves ? await this.search(path, one => away.has(keyOf(one))) : [])
        found.set(keyOf(item), { path: away.get(keyOf(item)) ?? '', to })
    const taken = new Set([...found.values()].map(({ to }) => to))
    for (const [key, path] of away) {
      // One that the line has changed as well is another file, but what is new under its new name can be nothing else.
      const to = found.has(key) ? undefined : this.written.find(({ from, moves }) => moves && from === path)?.path
      const now = to === undefined || taken.has(to) ? null : await keyAt(to)
      if (to === undefined || !now || this.before.has(now)) continue
      found.set(key, { path, to })
      this.changed.set(path, to)
    }
    const moves = inOrder([...found.values()])
    for (const { path } of moves) this.left.add(path)
    await sideBySide([...away], async ([key, path]) => {
      const folder = moves.find(move => liesWithin(path, move.path))
      if (folder && (await keyAt(join(folder.to, relative(folder.path, path)))) === key) this.left.add(path)
    })
    return moves
  }

  /** Whether what lay there lies elsewhere now. */
  has(path: string): boolean {
    return this.left.has(path)
  }

  private async search(path: string, isMeant = (_: BigIntStats) => true): Promise<Iterable<[string, BigIntStats]>> {
    const search = new Search(this.roots, isMeant)
    await search.follow({ path }).catch(error => log('moved files are not followed:', failureText(error)))
    return search.found
  }
}

/** A folder's time tells only what lies in it. */
function keyOf(item: BigIntStats): string {
  return item.isDirectory() ? `${item.dev}:${item.ino}:${item.birthtimeNs}` : versionOf(item)
}

async function keyAt(path: string): Promise<string | null> {
  const item = await statOf(path).catch(() => null)
  return item && keyOf(item)
}

/** What leaves a folder goes before it, and what comes into one after it. */
function inOrder(moves: Move[]): Move[] {
  const done: Move[] = []
  let left = moves.filter(({ path, to }) => !moves.some(one => liesWithin(path, one.path) && liesWithin(to, one.to)))
  for (let next = left; next.length > 0; ) {
    const full = new Set(left.map(({ path }) => comparablePath(path)))
    const around = new Set(left.flatMap(({ path }) => foldersAbove(path)))
    const coming = new Set(left.map(({ to }) => comparablePath(to)))
    next = left.filter(
      ({ path, to }) => !full.has(comparablePath(to)) && !around.has(comparablePath(path)) && !liesIn(to, coming),
    )
    left = left.filter(move => !next.includes(move))
    done.push(...next)
  }
  return done
}
