import { toolMeta } from '../../../shared/chat/conversation'
import type { FileChangeMeta } from '../../../shared/workspace'
import { ipcClient } from '../ipc'
import { getStoreState } from '../renderer-store'
import { allAnswers, flattenParts } from './message-parts'

/**
 * Files that went back to before these changes, the oldest first, have all that they held then: also edits that the user has
 * taken back since. These are taken out again.
 */
export async function keepUndone(convId: string, changes: readonly Pick<FileChangeMeta, 'path' | 'at'>[]) {
  const answers = allAnswers(getStoreState().cache[convId]?.messages ?? [])
  const edits = flattenParts(answers.flatMap(({ parts }) => parts)).flatMap(part => {
    const meta = part.type === 'tool' ? toolMeta<FileChangeMeta>(part, 'fs') : undefined
    const { at: copied = 0 } = changes.find(({ path }) => path === meta?.path) ?? {}
    const { op, undone, at = 0, undoneAt = 0 } = meta ?? {}
    return meta && op === 'edit' && undone && at < copied && copied < undoneAt ? meta : []
  })
  for (const edit of edits.reverse()) await ipcClient.undoChange(edit, true).catch(() => {}) // its copies may be gone
}
