import type { BigIntStats } from 'node:fs'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult, WriteApproval } from '../../../shared/tool'
import { approveAction } from '../approve-action'
import { statOf } from '../disk/stat-of'
import { withFoldersFor } from '../disk/with-folders'
import { ToolInputError } from '../tool-failure'
import { assertInside, insideFreeFolders } from '../tool-path'
import { backupFile } from '../undo/backups'
import { changed, denied, type FileToolContext } from './file-tool'
import type { NewContent } from './new-content'
import { createGuarded, overwriteGuarded } from './write-whole'

export interface FileChange extends Omit<NewContent, 'count'> {
  op: 'write' | 'edit'
  path: string
  /** The file from which the change was worked out; null: there was none. */
  before: BigIntStats | null
  question: Omit<WriteApproval, 'risk' | 'diff'>
  /** What the model reads afterwards. */
  done: string
}

/** Writes a file's new content: asks first, and keeps a copy of the old one. */
export async function changeFile(change: FileChange, context: FileToolContext): Promise<ToolResult> {
  const { op, path, before, bytes, hash: after, question, done, added, removed, diff } = change
  const { roots, free, signal } = context
  const shown = { op, path, added, removed, diff }
  const mayWrite = insideFreeFolders(path, free) || (await approveAction(context, { risk: 'write', ...question, diff }))
  if (!mayWrite) return denied(shown)

  signal.throwIfAborted()
  if (!isSame(before, await statOf(path))) {
    throw new ToolInputError(translate('文件在写入前被别的程序改动了：{0}。请重新读取后再改', path))
  }
  const created = op === 'write' && { created: before === null }
  if (before) {
    const backup = await backupFile(context, path)
    await overwriteGuarded(path, roots, bytes, backup)
    return changed(done, { ...shown, backup, ...created, after })
  }
  assertInside(path, roots)
  await withFoldersFor(path, () => createGuarded(path, roots, bytes))
  return changed(done, { ...shown, ...created, after })
}

/** The user may have worked on the file while the question was open. */
function isSame(before: BigIntStats | null, now: BigIntStats | null): boolean {
  return before?.mtimeNs === now?.mtimeNs && before?.size === now?.size && before?.ino === now?.ino
}
