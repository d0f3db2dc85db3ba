/**
 * What the user did with the result of a tool, kept on its card. These name the conversation: by the time that a file is
 * put back, the user may have opened another one.
 */
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import type { MemoryChange } from '../../../shared/memory'
import type { ToolMeta } from '../../../shared/tools/tool'
import type { MemoryToolMeta, VideoToolMeta } from '../../../shared/tools/tool-cards'
import { ipcClient } from '../ipc'
import { getStoreState, setStoreState } from '../renderer-store'
import { readPreviewAgain } from '../renew-preview'
import { standingLine } from '../request/turn-activity'
import { updateConversation } from './conversation-cache'
import { goneWith } from './file-journal'
import { callKey, isUndone, withParts, withToolMeta } from './message-parts'
import { loadConversation } from './open-conversation'

/**
 * `replaced`: hash of what the file held until then. The model can bring that back. `whole`: the paths of files that are as
 * they were before the change, so that later ones are gone, too.
 */
export function markFileChangeUndone(
  convId: string,
  call: ToolPart,
  { replaced, whole }: { replaced: string | null; whole: ReadonlySet<string> },
): void {
  const gone = goneWith(call, getStoreState().cache[convId], whole)
  const undoneAt = Date.now()
  for (const kind of ['fs', 'cmd'])
    changeCards(
      convId,
      kind,
      other => gone.has(callKey(other)),
      meta => ({ ...meta, undoneAt, ...(replaced && kind === 'fs' && { replaced }) }),
    )
  markFileChangesUndone(convId, gone, true)
}

/** Marks changes of files, by their calls' keys, as undone, or takes the mark away again, after an undone rewind. */
export function markFileChangesUndone(convId: string, calls: ReadonlySet<string>, undone: boolean): void {
  const isMeant = (call: ToolPart) => calls.has(callKey(call))
  for (const kind of ['fs', 'cmd'])
    changeCards(convId, kind, isMeant, ({ undone: _, ...meta }) => (undone ? { ...meta, undone } : meta))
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
  change: (meta: ToolMeta & { undone?: unknown }) => ToolMeta,
): void {
  const changed: ToolPart[] = []
  const changeCard = (meta: ToolMeta, call: ToolPart) => {
    if (meta.kind !== kind || !isMeant(call)) return meta
    const after = { ...call, meta: change(meta) }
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
