/**
 * What the user did with the result of a tool, kept on its card. These name the conversation: by the time that a file is
 * put back, the user may have opened another one.
 */
import { toolMeta } from '../../../shared/conversation'
import type { MemoryChange } from '../../../shared/memory'
import type { ToolMeta } from '../../../shared/tool'
import type { MemoryToolMeta, VideoToolMeta } from '../../../shared/tool-cards'
import { getStoreState, setStoreState } from '../renderer-store'
import { readPreviewAgain } from '../renew-preview'
import { updateConversation } from './conversation-cache'
import { withParts, withToolMeta } from './message-parts'
import { loadConversation } from './open-conversation'

export function markFileChangeUndone(convId: string, callId: string): void {
  markFileChangesUndone(convId, new Set([callId]), true)
}

/** Marks changes of files as undone, or takes the mark away again, after an undone rewind. */
export function markFileChangesUndone(convId: string, callIds: ReadonlySet<string>, undone: boolean): void {
  changeCards(convId, callIds, 'fs', ({ undone: _, ...meta }) => (undone ? { ...meta, undone } : meta))
  readPreviewAgain()
}

export function markMemoryChangeUndone(convId: string, callId: string): void {
  changeCards(convId, new Set([callId]), 'memory', meta => ({ ...meta, undone: true }))
  refreshMemoryView()
}

/** Marks the card of a change that was taken back elsewhere: the mark keeps learning from making it again. */
export async function markCardOfMemoryChange({ id, by, convId }: MemoryChange): Promise<void> {
  if (by !== 'model' || !convId) return
  await loadConversation(convId)
  const card = getStoreState()
    .cache[convId]?.messages.flatMap(message => (message.role === 'assistant' ? message.variants : []))
    .flatMap(({ parts }) => parts)
    .find(part => part.type === 'tool' && toolMeta<MemoryToolMeta>(part, 'memory')?.changeId === id)
  if (card?.type === 'tool') markMemoryChangeUndone(convId, card.id)
}

export function patchVideoMeta(convId: string, callId: string, fields: Partial<VideoToolMeta>): void {
  changeCards(convId, new Set([callId]), 'video', meta => ({ ...meta, ...fields }))
}

/** Lets memory pages read their files again. */
export function refreshMemoryView(): void {
  setStoreState(({ memoryRev }) => ({ memoryRev: memoryRev + 1 }))
}

function changeCards(
  convId: string,
  callIds: ReadonlySet<string>,
  kind: string,
  change: (meta: ToolMeta & { undone?: unknown }) => ToolMeta,
): void {
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      messages: withParts(conversation.messages, parts =>
        withToolMeta(parts, callIds, meta => (meta.kind === kind ? change(meta) : meta)),
      ),
    }),
    { save: 'now' },
  )
}
