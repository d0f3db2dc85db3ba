/*
 * Works out, without changing a file, what a rewind would do, with one item for each path that a
 * journal entry names as its `path`. Entries are gathered by path, oldest first; the oldest gives
 * the action, while all of them are checked for a refusal. The newest entry that touched the path
 * serves to tell whether the file was changed afterwards.
 */
import { translate } from '../../../shared/texts/translate'
import type { RewindEntry, RewindPlanItem } from '../../../shared/workspace'
import { isThere } from '../../shell/disk/is-there'
import { contentHash } from '../disk/content-hash'
import { sideBySide } from '../disk/side-by-side'
import { entryRefusal, normalizeChangeJournal, refusalsIn } from './rewind-journal'
import type { UndoContext } from './undo-change'

/** What a rewind would do to each path. The oldest change of a path decides: everything later goes with it. */
export async function planRewind(
  journal: unknown,
  { folders, backupDir }: Pick<UndoContext, 'folders' | 'backupDir'>,
): Promise<{ files: RewindPlanItem[] }> {
  const changes = new Map<string, [RewindEntry, ...RewindEntry[]]>()
  // Holds the newest entry by either end of a move, since a file moved onto a path is also the
  // last thing that happened there.
  const latest = new Map<string, RewindEntry>()
  for (const entry of normalizeChangeJournal(journal, backupDir)) {
    const before = changes.get(entry.path)
    if (before) before.push(entry)
    else changes.set(entry.path, [entry])
    latest.set(entry.path, entry)
    if (entry.to) latest.set(entry.to, entry)
  }
  const refusalOf = refusalsIn(folders)
  const files = await sideBySide([...changes.values()], async entries => {
    const item = await planEntry(entries[0])
    // The first problem found stays, and no further entry is checked after it.
    for (const entry of entries) {
      const refusal = item.problem ? null : await entryRefusal(entry, refusalOf, backupDir)
      if (refusal) item.problem = refusal
    }
    // If the last change was a move that ended here, its `path` is another one and no comparison
    // is made. With edits 1 to 2 to 3, the hash is held against `after` of the second edit.
    const last = latest.get(item.path)
    if (item.problem || last?.path !== item.path) return item
    const now = await contentHash(item.path)
    return now === null || now === last.after ? item : { ...item, changedSince: true }
  })
  return { files }
}

/**
 * Only restoring and recreating need a backup. Removing, moving back and `rmdir` work on what is
 * there now, so they report no problem about one.
 */
async function planEntry({ op, path, to, backup, created }: RewindEntry): Promise<RewindPlanItem> {
  const hasBackup = backup !== undefined && (await isThere(backup))
  switch (op) {
    case 'write':
    case 'edit':
      if (created) return { path, action: 'remove' }
      return { path, action: 'restore', ...(!hasBackup && { problem: translate('修改前的备份不在了') }) }
    case 'move':
      return { path, action: 'move-back', ...(to && { from: to }) }
    case 'delete':
      return { path, action: 'recreate', ...(!hasBackup && { problem: translate('没有备份（在回收站里）') }) }
    case 'mkdir':
      return { path, action: 'rmdir' }
  }
}
