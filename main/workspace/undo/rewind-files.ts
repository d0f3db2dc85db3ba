import { lstat, readdir, rmdir } from 'node:fs/promises'
import { translate } from '../../../shared/texts/translate'
import type { RewindEntry, RewindResult } from '../../../shared/workspace'
import { log } from '../../shell'
import { isThere } from '../disk/is-there'
import { makeWay } from '../disk/make-way'
import { withFoldersFor } from '../disk/with-folders'
import { moveItem } from '../files/move-file'
import { failureText } from '../tool-failure'
import { copyItem } from './backups'
import { replaceItem } from './replace-item'
import { entryRefusal, normalizeChangeJournal, rewindRefusal } from './rewind-journal'
import { discard, snapshotBeforeRewind } from './rewind-snapshot'
import type { UndoContext } from './undo-change'

/** Takes changes back, the newest first: a file ends as it was before the oldest. */
export async function rewindFiles(journal: unknown, context: UndoContext): Promise<RewindResult> {
  const { folders, backupDir } = context
  const entries = normalizeChangeJournal(journal, backupDir)
  const paths = await pathsToKeep(entries, folders)
  const snapshot = paths.length > 0 ? await snapshotBeforeRewind(paths, backupDir) : null
  const skipped = new Map<string, string>()
  let restored = 0
  for (const entry of entries.toReversed()) {
    const why = await takeBack(entry, context, snapshot?.failed ?? new Map()).catch(failureText)
    if (why === null) restored++
    else if (why && !skipped.has(entry.path)) skipped.set(entry.path, why)
  }
  log(`rewind: ${restored} change(s) put back, ${skipped.size} skipped`)
  return {
    restored,
    skipped: [...skipped].map(([path, why]) => ({ path, why })),
    ...(snapshot && paths.length > snapshot.failed.size && { undoId: snapshot.id }),
  }
}

/** A folder that was made goes only when it is empty: what lies in it needs no copy. */
async function pathsToKeep(entries: RewindEntry[], folders: readonly string[]): Promise<string[]> {
  const paths = new Set<string>()
  for (const { op, path, to } of entries) {
    if (op === 'mkdir' && (await holdsAnything(path))) continue
    for (const touched of to ? [path, to] : [path]) if (!(await rewindRefusal(touched, folders))) paths.add(touched)
  }
  return [...paths]
}

/** Null when the change was taken back, else the reason; an empty one is nothing to speak of. */
async function takeBack(
  entry: RewindEntry,
  context: UndoContext,
  notKept: ReadonlyMap<string, string>,
): Promise<string | null> {
  const { op, path, to, created, backup } = entry
  const refusal = (await entryRefusal(entry, context.folders)) ?? notKept.get(path) ?? (to && notKept.get(to))
  if (refusal) return refusal
  if (op === 'mkdir') {
    if (!created || !(await isThere(path)) || (await holdsAnything(path))) return ''
    await rmdir(path)
    return null
  }
  if (op === 'move') return to ? moveBack(path, to, context) : ''
  if (created) {
    if (await isThere(path)) await discard(path, context.trash)
    return null
  }
  const hasBackup = backup !== undefined && (await isThere(backup))
  if (op === 'delete') {
    if (!hasBackup) return translate('没有备份（在回收站里）')
    if (!(await makeWay(path))) return translate('原位置已有同名文件')
    await withFoldersFor(path, () => copyItem(backup, path))
    return null
  }
  if (!hasBackup) return translate('修改前的备份不在了')
  await replaceItem(backup, path)
  return null
}

async function moveBack(path: string, to: string, context: UndoContext): Promise<string | null> {
  if (!(await isThere(to))) return translate('移动后的文件不在了')
  if (!(await makeWay(path))) return translate('原位置已有同名文件')
  await moveItem(to, path, context)
  return null
}

/** Also true of what is no folder. */
async function holdsAnything(path: string): Promise<boolean> {
  const item = await lstat(path).catch(() => null)
  return item !== null && (!item.isDirectory() || (await readdir(path)).length > 0)
}
