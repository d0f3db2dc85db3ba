import { lstat } from 'node:fs/promises'
import { dirname, isAbsolute } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { RewindEntry } from '../../../shared/workspace'
import { isInsideFolders, leadsInside } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { goneFolder } from '../disk/gone-folder'
import { isOurs } from './backups'

const operations: unknown[] = ['write', 'edit', 'move', 'mkdir', 'delete'] satisfies RewindEntry['op'][]

/** The changes to take back as the page has kept them, oldest first. What can't be one is left out. */
export function normalizeChangeJournal(journal: unknown, backupDir: string): RewindEntry[] {
  const entries = Array.isArray(journal) ? journal : []
  return entries.flatMap(entry => readEntry(entry ?? {}, backupDir)).sort((a, b) => a.at - b.at)
}

function readEntry(entry: Record<keyof RewindEntry, unknown>, backupDir: string): RewindEntry[] {
  const { op, path, to, backup, created, after, mark, dir, at } = entry
  if (!operations.includes(op) || !isPath(path)) return []
  if ((op === 'move' && !isPath(to)) || (op === 'mkdir' && created !== true)) return []
  if (backup != null && !(isPath(backup) && isInsideFolders(backup, [backupDir]))) return []
  return [
    {
      op: op as RewindEntry['op'],
      path,
      ...(isPath(to) && { to }),
      ...(isPath(backup) && { backup }),
      ...(created === true && { created }),
      ...(typeof after === 'string' && { after }),
      ...(typeof mark === 'string' && { mark }),
      ...(dir === true && { dir }),
      at: Number(at) || 0,
    },
  ]
}

function isPath(value: unknown): value is string {
  return typeof value === 'string' && isAbsolute(value)
}

/** Why a path is left as it is; null when it may be put back. */
export async function rewindRefusal(path: string, folders: readonly string[]): Promise<string | null> {
  if (!(await leadsInside(path, folders))) return translate('不在你允许的文件夹里')
  if (await goneFolder(dirname(path), folders)) return translate('文件夹不在原来的位置了')
  const item = await lstat(path).catch(() => null)
  if (item?.isSymbolicLink()) return translate('是符号链接，没有还原')
  return item?.isFile() && item.nlink > 1 ? translate('是硬链接，没有还原') : null
}

type Refusals = (path: string) => Promise<string | null>

/** `rewindRefusal`, which looks only once at a path that was changed often. Holds until files are put back. */
export function refusalsIn(folders: readonly string[]): Refusals {
  const known = new Map<string, Promise<string | null>>()
  return path => {
    const refusal = known.get(path) ?? rewindRefusal(path, folders)
    known.set(path, refusal)
    return refusal
  }
}

/** The first reason among the paths that a change has touched. */
export async function entryRefusal(entry: RewindEntry, refusalOf: Refusals, backupDir: string): Promise<string | null> {
  const { op, path, to, created } = entry
  const refusal = (await refusalOf(path)) ?? (to ? await refusalOf(to) : null)
  const isNamed = op === 'move' || (created === true && op !== 'mkdir' && (await isThere(path)))
  return refusal ?? (isNamed && !(await isOurs(entry, backupDir)) ? translate('不是在这里做的改动') : null)
}
