import type { LiveReply } from '../../../../shared/channels/chat'
import type { MessageVariant, ToolPart } from '../../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { TimedEvent } from '../../../../shared/chat/turn-events'
import { updateVariant, variantAt } from '../../conversations/conversation-cache'
import { flattenParts, isUndone, questionsIn, withToolMeta } from '../../conversations/message-parts'
import { loadConversation } from '../../conversations/open-conversation'
import { ipcClient } from '../../ipc'
import { fillComposer } from '../../panels'
import { mapChanged, without } from '../../records'
import { getStoreState, setStoreState } from '../../renderer-store'
import { applyChatEvent } from './apply-chat-event'
import { isTerminalEvent } from './end-turn'
import { handleChatEvent } from './handle-chat-event'
import { liveRequests, reattachBuffers } from './live-requests'
import { notifyApproval } from './notify-turn'

type Followed = LiveReply & { target: ReplyTarget }

/** Takes up the answers that went on while the page reloaded. Never fails: what can't be taken up counts as interrupted. */
export async function reattachLiveRequests(): Promise<void> {
  const logs: LiveReply[] = await ipcClient.chatLive().catch(() => [])
  // Of a conversation's answers the one that still runs comes last, so that its mark is the one that stays.
  const replies = logs.filter(isWanted).sort((one, other) => Number(other.ended) - Number(one.ended))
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
    // One that had failed and was taken up again has several: only the last is writing it.
    const isLast = reply === replies.findLast(({ target }) => target.variantId === reply.target.variantId)
    if (isLast && variantAt(reply.target)?.status === 'streaming') reattach(reply)
    else catchUp(reply)
  }
}

/** What the user stopped just before the reload is left alone, unless work of it has gone on in the background. */
function isWanted(reply: LiveReply): reply is Followed {
  const stopped = reply.events.at(-1)?.type === 'aborted'
  return reply.target !== undefined && !liveRequests.has(reply.requestId) && !stopped
}

/** Writes the answer anew from what the main process kept, then goes on with what arrived in the meantime. */
function reattach({ requestId, target, events, seq, unread }: Followed): void {
  liveRequests.set(requestId, target)
  if (unread?.length) setStoreState(({ steerQueue }) => ({ steerQueue: { ...steerQueue, [target.convId]: unread } }))
  rewrite(target, variant => replayed(variant, events))
  const held = reattachBuffers.get(requestId) ?? []
  reattachBuffers.delete(requestId)
  for (const event of events.filter(isTerminalEvent)) handleChatEvent({ requestId, seq, ...event })
  for (const event of held) if (event.seq > seq) handleChatEvent(event)
}

/** Nobody has been told of a question that came while there was no page. */
function rewrite(target: ReplyTarget, change: (variant: MessageVariant) => MessageVariant): void {
  const known = questionsAt(target).map(({ id }) => id)
  updateVariant(target, change, 'now')
  const missed = questionsAt(target).find(({ id }) => !known.includes(id))
  if (missed?.approval) notifyApproval(target, missed.approval)
}

function questionsAt(target: ReplyTarget): ToolPart[] {
  const answer = variantAt(target)
  return answer ? questionsIn(answer) : []
}

const applyPastEvent = (variant: MessageVariant, event: TimedEvent) => applyChatEvent(variant, event, event.at)

function replayed(variant: MessageVariant, events: TimedEvent[]): MessageVariant {
  // The main process knows only the current request. What a resumed answer had before it is kept, with its usage.
  const resumedAt = variant.parts.findLastIndex(({ type }) => type === 'resume')
  const start = without(variant, 'progress', 'error', 'errorKind', 'errorDetail', 'errorTaskId', 'finishedAt')
  const fresh: MessageVariant =
    resumedAt < 0
      ? { ...without(start, 'notices', 'usage'), parts: [] }
      : { ...start, parts: start.parts.slice(0, resumedAt + 1) }
  const told = events.filter(event => !isTerminalEvent(event) && (resumedAt < 0 || event.type !== 'usage'))
  return keepUndone(variant, told.reduce(applyPastEvent, fresh))
}

/** The main process doesn't know either what the user took back meanwhile. */
function keepUndone(before: MessageVariant, after: MessageVariant): MessageVariant {
  const undone = new Set(
    flattenParts(before.parts).flatMap(part => (part.type === 'tool' && isUndone(part) ? [part.id] : [])),
  )
  return undone.size
    ? {
        ...after,
        parts: withToolMeta(after.parts, (meta, { id }) => (undone.has(id) ? { ...meta, undone: true } : meta)),
      }
    : after
}

/** The answer itself is over, but its background work may have gone on, and may now wait for the user. */
function catchUp({ requestId, target, events, seq }: Followed): void {
  const { convId } = target
  const held = reattachBuffers.get(requestId) ?? []
  reattachBuffers.delete(requestId)
  liveRequests.delete(requestId)
  setFree(convId, requestId)
  const end = events.findIndex(isTerminalEvent)
  const late = end < 0 ? [] : events.slice(end + 1)
  if (late.length > 0) rewrite(target, variant => withLateWork(variant, events, late))
  for (const event of held) if (event.seq > seq) handleChatEvent(event)
}

/** What the user has said since the page came back was taken for words into a running answer. */
function setFree(convId: string, requestId: string): void {
  const { streaming, steerQueue } = getStoreState()
  if (streaming[convId] !== requestId) return
  const text = (steerQueue[convId] ?? []).map(item => item.text).join('\n\n')
  setStoreState(() => ({ streaming: without(streaming, convId), steerQueue: without(steerQueue, convId) }))
  if (text) fillComposer({ convId, text, atts: [], replace: false })
}

/** A run that was saved as it ended stays, with its times. */
function withLateWork(variant: MessageVariant, events: TimedEvent[], late: TimedEvent[]): MessageVariant {
  const told = replayed(variant, events).parts.filter(part => part.type === 'tool')
  const parts = mapChanged(variant.parts, part => {
    if (part.type !== 'tool' || !late.some(event => event.type === 'agent' && event.id === part.id)) return part
    const { sub } = told.find(({ id }) => id === part.id) ?? {}
    return sub && (sub.status === 'streaming' || sub.status !== part.sub?.status) ? { ...part, sub } : part
  })
  return late.filter(({ type }) => type === 'tool_update').reduce(applyPastEvent, { ...variant, parts })
}
