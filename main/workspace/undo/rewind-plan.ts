import { translate } from '../../../shared/texts/translate'
import type { RewindEntry, RewindPlanItem } from '../../../shared/workspace'
import { contentHash } from '../disk/content-hash'
import { isThere } from '../disk/is-there'
import { entryRefusal, normalizeChangeJournal } from './rewind-journal'
import type { UndoContext } from './undo-change'

/** What a rewind would do to each path. The oldest change of a path decides: everything later goes with it. */
export async function planRewind(
  journal: unknown,
  { folders, backupDir }: Pick<UndoContext, 'folders' | 'backupDir'>,
): Promise<{ files: RewindPlanItem[] }> {
  const entries = normalizeChangeJournal(journal, backupDir)
  const files = new Map<string, RewindPlanItem>()
  const latest = new Map<string, RewindEntry>()
  for (const entry of entries) {
    const item = files.get(entry.path) ?? (await planEntry(entry))
    if (!item) continue
    files.set(entry.path, item)
    const refusal = await entryRefusal(entry, folders)
    if (refusal) item.problem ??= refusal
    latest.set(entry.path, entry)
    if (entry.to) latest.set(entry.to, entry)
  }
  for (const item of files.values()) {
    const last = latest.get(item.path)
    if (item.problem || last?.path !== item.path || !last.after) continue
    const now = await contentHash(item.path)
    if (now !== null && now !== last.after) item.changedSince = true
  }
  return { files: [...files.values()] }
}

async function planEntry({ op, path, to, backup, created }: RewindEntry): Promise<RewindPlanItem | null> {
  const hasBackup = backup !== undefined && (await isThere(backup))
  switch (op) {
    case 'write':
    case 'edit':
      if (created) return { path, action: 'remove' }
      return { path, action: 'restore', ...(!hasBackup && { problem: translate('修改前的备份不在了') }) }
    case 'move':
      return to ? { path, action: 'move-back', from: to } : null
    case 'delete':
      return { path, action: 'recreate', ...(!hasBackup && { problem: translate('没有备份（在回收站里）') }) }
    case 'mkdir':
      return created ? { path, action: 'rmdir' } : null
  }
}
