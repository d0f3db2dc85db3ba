import type { LiveReply } from '../../../shared/channels/chat'
import type { ReplyTarget, TurnEvent } from '../../../shared/chat'
import type { MessageVariant } from '../../../shared/conversation'
import { updateVariant, variantAt } from '../conversations/conversation-cache'
import { flattenParts, isUndone, withToolMeta } from '../conversations/message-parts'
import { loadConversation } from '../conversations/open-conversation'
import { ipcClient } from '../ipc'
import { setStoreState } from '../renderer-store'
import { without } from '../without'
import { applyChatEvent } from './apply-chat-event'
import { isTerminalEvent } from './end-turn'
import { handleChatEvent } from './handle-chat-event'
import { liveRequests, reattachBuffers } from './live-requests'

type Followed = LiveReply & { target: ReplyTarget }

/** Takes up the answers that went on while the page reloaded. Never fails: what can't be taken up counts as interrupted. */
export async function reattachLiveRequests(): Promise<void> {
  const logs: LiveReply[] = await ipcClient.chatLive().catch(() => [])
  const replies = logs.filter(isWanted)
  // First all marks, then the first load: a conversation without its mark would be settled as interrupted.
  for (const { requestId } of replies) reattachBuffers.set(requestId, [])
  setStoreState(({ streaming }) => ({
    streaming: {
      ...streaming,
      ...Object.fromEntries(replies.map(({ target, requestId }) => [target.convId, requestId])),
    },
  }))
  for (const reply of replies) {
    await loadConversation(reply.target.convId).catch(error => console.error('loading a conversation failed', error))
    if (variantAt(reply.target)?.status === 'streaming') reattach(reply)
    else giveUp(reply)
  }
}

/** What the user stopped just before the reload is left alone. */
function isWanted(reply: LiveReply): reply is Followed {
  const stopped = reply.ended && reply.events.some(({ type }) => type === 'aborted')
  return reply.target !== undefined && !liveRequests.has(reply.requestId) && !stopped
}

/** Writes the answer anew from what the main process kept, then goes on with what arrived in the meantime. */
function reattach({ requestId, target, events, seq }: Followed): void {
  liveRequests.set(requestId, target)
  updateVariant(target, variant => replayed(variant, events), 'now')
  const held = reattachBuffers.get(requestId) ?? []
  reattachBuffers.delete(requestId)
  for (const event of events.filter(isTerminalEvent)) handleChatEvent({ requestId, seq, ...event })
  for (const event of held) if (event.seq > seq) handleChatEvent(event)
}

function replayed(variant: MessageVariant, events: TurnEvent[]): MessageVariant {
  // The main process knows only the current request. What a resumed answer had before it is kept, with its usage.
  const resumedAt = variant.parts.findLastIndex(({ type }) => type === 'resume')
  const start = without(variant, 'progress', 'error', 'errorKind', 'errorDetail', 'errorTaskId', 'finishedAt')
  const fresh: MessageVariant =
    resumedAt < 0
      ? { ...without(start, 'notices', 'usage'), parts: [] }
      : { ...start, parts: start.parts.slice(0, resumedAt + 1) }
  const told = events.filter(event => !isTerminalEvent(event) && (resumedAt < 0 || event.type !== 'usage'))
  return keepUndone(variant, told.reduce(applyChatEvent, fresh))
}

/** The main process doesn't know either what the user took back meanwhile. */
function keepUndone(before: MessageVariant, after: MessageVariant): MessageVariant {
  const undone = new Set(
    flattenParts(before.parts).flatMap(part => (part.type === 'tool' && isUndone(part) ? [part.id] : [])),
  )
  return undone.size
    ? { ...after, parts: withToolMeta(after.parts, undone, meta => ({ ...meta, undone: true })) }
    : after
}

function giveUp({ requestId, target: { convId } }: Followed): void {
  reattachBuffers.delete(requestId)
  liveRequests.delete(requestId)
  setStoreState(({ streaming }) => (streaming[convId] === requestId ? { streaming: without(streaming, convId) } : {}))
}
