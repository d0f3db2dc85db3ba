/**
 * What the user did with the result of a tool, kept on its card. These name the conversation: by the time that a file is
 * put back, the user may have opened another one.
 */
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import type { MemoryChange } from '../../../shared/memory'
import type { ToolMeta } from '../../../shared/tools/tool'
import type { MemoryToolMeta, VideoToolMeta } from '../../../shared/tools/tool-cards'
import type { CommandMeta, FileChangeMeta, RewindEntry } from '../../../shared/workspace'
import { ipcClient } from '../ipc'
import { setStoreState } from '../renderer-store'
import { readPreviewAgain } from '../renew-preview'
import { standingLine } from '../request/turn-activity'
import { updateConversation } from './conversation-cache'
import { changeKey } from './file-journal'
import { callKey, isUndone, withParts, withToolMeta } from './message-parts'
import { loadConversation } from './open-conversation'

/**
 * Marks changes of files, as `changeKey`, as taken back, or takes the mark away again, after an undone rewind. `replaced`:
 * hash of what the file held until then. The model can bring that back.
 */
export function markFileChanges(convId: string, keys: ReadonlySet<string>, undone: boolean, replaced = ''): void {
  const undoneAt = undone ? Date.now() : undefined
  const isMeant = (call: ToolPart) => (change: Pick<RewindEntry, 'path' | 'to'>) => keys.has(changeKey(call, change))
  const changesOf = (call: ToolPart) => toolMeta<CommandMeta>(call, 'cmd')?.changes ?? []
  changeCards(
    convId,
    'fs',
    call => [toolMeta<FileChangeMeta>(call, 'fs') ?? []].flat().some(isMeant(call)),
    meta => ({ ...meta, undone: undone || undefined, undoneAt, ...(replaced && { replaced }) }),
  )
  changeCards(
    convId,
    'cmd',
    call => changesOf(call).some(isMeant(call)),
    (meta, call) => {
      const changes = changesOf(call).map(one => (isMeant(call)(one) ? { ...one, undoneAt } : one))
      return { ...meta, changes, undone: changes.every(one => one.undoneAt) || undefined }
    },
  )
  readPreviewAgain()
}

export function markMemoryChangeUndone(convId: string, changeId: string): void {
  const isMeant = (call: ToolPart) => toolMeta<MemoryToolMeta>(call, 'memory')?.changeId === changeId
  changeCards(convId, 'memory', isMeant, meta => ({ ...meta, undone: true }))
  refreshMemoryView()
}

/** Marks the card of a change that was taken back elsewhere: the mark keeps learning from making it again. */
export async function markCardOfMemoryChange({ id, by, convId }: MemoryChange): Promise<void> {
  if (by !== 'model' || !convId) return
  await loadConversation(convId)
  markMemoryChangeUndone(convId, id)
}

export function patchVideoMeta(convId: string, call: ToolPart, fields: Partial<VideoToolMeta>): void {
  const isMeant = (other: ToolPart) => callKey(other) === callKey(call)
  changeCards(convId, 'video', isMeant, meta => ({ ...meta, ...fields }))
}

/** Lets memory pages read their files again. */
export function refreshMemoryView(): void {
  setStoreState(({ memoryRev }) => ({ memoryRev: memoryRev + 1 }))
}

/** For turns at work, of this conversation's agents too. What later requests hold is written anew for each. */
export function tellOfUndone(convId: string, calls: ToolPart[]): void {
  if (calls.length === 0) return
  const lines = calls.map(call => [callKey(call), standingLine(call)])
  ipcClient.chatUndone(convId, Object.fromEntries(lines)).catch(() => {}) // the next request tells it
}

function changeCards(
  convId: string,
  kind: string,
  isMeant: (call: ToolPart) => boolean,
  change: (meta: ToolMeta, call: ToolPart) => ToolMeta,
): void {
  const changed: ToolPart[] = []
  const changeCard = (meta: ToolMeta, call: ToolPart) => {
    if (meta.kind !== kind || !isMeant(call)) return meta
    const after = { ...call, meta: change(meta, call) }
    if (isUndone(after) !== isUndone(call)) changed.push(after)
    return after.meta
  }
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      messages: withParts(conversation.messages, parts => withToolMeta(parts, changeCard)),
    }),
    { save: 'now' },
  )
  tellOfUndone(convId, changed)
}
