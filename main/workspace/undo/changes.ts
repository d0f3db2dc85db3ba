import { basename, dirname, isAbsolute, join } from 'node:path'
import { type Shape, shape } from '../../../shared/basics/shape'
import { translate } from '../../../shared/texts/translate'
import type { RewindEntry } from '../../../shared/workspace'
import { isInsideFolders, leadsInside, realPlaceOf } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { goneFolder } from '../disk/gone-folder'
import { sideBySide } from '../disk/side-by-side'
import { goneWorktree } from '../git/own-worktrees'
import { isOurs } from './backups'

/** One whose paths are where things really lie: two ways may lead to the same file. */
export interface Change extends RewindEntry {
  /** The path by which its card knows it. */
  named: string
}

const { text, flag, number, list, record, or } = shape
const absolutePath: Shape<string> = stored => (typeof stored === 'string' && isAbsolute(stored) ? stored : undefined)
const operation: Shape<string> = stored => ['write', 'edit', 'move', 'mkdir', 'delete'].find(op => op === stored)

/** As the page has kept them. What can't be one is left out. */
const entriesShape = list(
  record<RewindEntry>(
    { op: operation, path: absolutePath, at: or(number, 0) },
    {
      ...{ to: absolutePath, real: absolutePath, newFolder: absolutePath },
      ...{ backup: text, created: flag, after: text, mark: text, stays: flag, undoneAt: number },
    },
  ),
)

interface Place {
  /** All folders that the user allows, not only a conversation's. */
  folders: readonly string[]
  backupDir: string
}

/** The changes that may be taken back, oldest first, and why others may not, by their paths. */
export async function readChanges(kept: unknown, { folders, backupDir }: Place) {
  const entries = (entriesShape(kept) ?? [])
    .filter(({ op, to, created }) => (op === 'move' ? to : op !== 'mkdir' || created))
    .map(({ backup, ...entry }) => ({ ...entry, ...(backup && { backup: copyIn(backupDir, backup) }) }))
  const refusalOf = onceFor((path: string) => pathRefusal(path, folders))
  const placeOf = onceFor(realPlaceOf)
  const refused = new Map<string, string>()
  const changes = await sideBySide(entries, async entry => {
    const { path, to, real, newFolder, ...more } = entry
    const refusals = await Promise.all([path, to ?? path, real ?? path].map(refusalOf))
    const why = refusals.find(Boolean) ?? (await entryRefusal(entry, backupDir))
    if (why && !entry.undoneAt && !entry.stays) refused.set(path, refused.get(path) ?? why)
    if (why) return []
    const place = async (one: string) => join(await placeOf(dirname(one)), basename(one))
    const isOfOurs = newFolder && !(await refusalOf(dirname(newFolder))) // it was made in an allowed one
    return {
      ...more,
      named: path,
      path: await place(real ?? path),
      ...(to && { to: await place(to) }),
      ...(isOfOurs && { newFolder: await place(newFolder) }),
    }
  })
  return { changes: changes.flat().sort((a, b) => a.at - b.at), refused }
}

/** The data folder may have been elsewhere then: in that of an earlier version, or of another user's name. */
const copyIn = (backupDir: string, copy: string) => join(backupDir, basename(dirname(copy)), basename(copy))

async function pathRefusal(path: string, folders: readonly string[]): Promise<string | null> {
  if (!(await leadsInside(path, folders))) return translate('不在你允许的文件夹里')
  // The change itself may have taken an allowed folder away.
  const gone = (await goneFolder(dirname(path), folders)) ?? (await goneWorktree(path))
  return gone ? translate('文件夹不在原来的位置了') : null
}

async function entryRefusal(entry: RewindEntry, backupDir: string): Promise<string | null> {
  const { op, path, real = path, backup, created } = entry
  const isNamed = op === 'move' || (created && op !== 'mkdir' && (await isThere(real)))
  if (isNamed) return (await isOurs(entry, backupDir)) ? null : translate('不是在这里做的改动')
  if (created || (backup && isInsideFolders(backup, [backupDir]))) return null
  return translate(op === 'delete' ? '没有备份（在回收站里）' : '修改前的备份不在了')
}

/** Remembers the answers: a file may have changed thousands of times. */
function onceFor<T>(find: (path: string) => Promise<T>): (path: string) => Promise<T> {
  const known = new Map<string, Promise<T>>()
  return path => {
    const found = known.get(path) ?? find(path)
    known.set(path, found)
    return found
  }
}
