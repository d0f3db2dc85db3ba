/*
 * Writes the summaries that a user asks for and takes them away again. A fold stands for the
 * messages from one to the end, while the conversation's summary stands for those before a
 * message. Both kinds are written through summariseFor, which marks the chat as busy, waits for
 * the model and hands back the conversation as it was before. As the chat can change during that
 * wait, the callers compare it with the store again and return false, storing nothing, when their
 * checks fail.
 */
import { randomId } from '../../../shared/basics/random-id'
import { activeVariant, type Conversation, type Message } from '../../../shared/chat/conversation'
import { keepSummaries } from '../../../shared/chat/running-summary'
import { translate } from '../../../shared/texts/translate'
import { updateConversation } from '../conversations/conversation-cache'
import { cleanIpcError } from '../ipc'
import { modelBeside } from '../models/work-beside'
import { openFold, openSummary, prefillComposer } from '../panels'
import { without } from '../records'
import { getStoreState, setStoreState } from '../renderer-store'
import { applyFolds } from '../request/history'
import { showToast } from '../toasts'
import { forgetResumableOf } from '../turns/resume'
import { canSummarise, type Summary, summarise } from './summarise'

export function removeSummary(convId: string): void {
  updateConversation(convId, conversation => without(conversation, 'summary'), { save: 'now' })
  openSummary(null)
}

/** Brings back the messages that a fold stands for. */
export function dropFold(convId: string, foldId: string): void {
  updateConversation(
    convId,
    conversation => ({ ...conversation, folds: conversation.folds?.filter(({ id }) => id !== foldId) }),
    { save: 'now' },
  )
  openFold(null)
}

/** Puts a summary in place of all messages from one on. The note says what it is to keep. */
export async function foldMessages(convId: string, msgId: string, note = ''): Promise<boolean> {
  const summarised = await summariseFor(convId, msgId, 'from', note)
  if (!summarised) return false
  const { summary, before, index } = summarised
  const last = before.messages.at(-1)?.id ?? ''
  const { messages = [] } = getStoreState().cache[convId] ?? {}
  const end = messages.findIndex(({ id }) => id === last)
  const first = messages[index]
  // A message can keep its id while another variant of its answer becomes the active one, which
  // the search by id can't notice.
  const isAnswered = answerShown(messages[end]) !== answerShown(before.messages.at(-1)) // anew, while it was summarised
  // `end` is -1 when the last message is gone, which is below any index and so refused. Messages
  // added after it do no harm: they stay outside the fold.
  if (first?.id !== msgId || end < index || isAnswered) return false
  // Both ends count: with index 4 and end 9, six messages are covered.
  const covered = new Set(messages.slice(index, end + 1).map(({ id }) => id))
  const wish = note.trim()
  const fold = {
    id: randomId(10),
    from: msgId,
    to: last,
    ...summary,
    count: covered.size,
    at: Date.now(),
    ...(wish && { note: wish }),
  }
  // Older folds that start inside the new range go, as the new one stands for their messages too;
  // one that starts earlier stays.
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      summary: keepSummaries(conversation.summary, upTo => upTo !== last), // the fold has that id now
      folds: [...(conversation.folds ?? []).filter(({ from }) => !covered.has(from)), fold],
    }),
    { save: 'now' },
  )
  forgetResumableOf(convId)
  prefillComposer(convId, first)
  showToast(translate('已把 {0} 条消息总结成摘要', covered.size), 'success')
  return true
}

/**
 * Undefined for user messages and missing ones alike, so that only an assistant's variant can make
 * a difference.
 */
const answerShown = (message: Message | undefined) =>
  message?.role === 'assistant' ? activeVariant(message)?.id : undefined

/** Summarises everything before a message. */
export async function summarizeUpTo(convId: string, msgId: string, note = ''): Promise<boolean> {
  const summarised = await summariseFor(convId, msgId, 'upto', note)
  if (!summarised) return false
  const { summary, before, index } = summarised
  const upTo = before.messages[index - 1]?.id ?? ''
  const { messages = [] } = getStoreState().cache[convId] ?? {}
  const now = messages.findIndex(({ id }) => id === msgId)
  // The message may have moved, but must still follow the one where the summary ends. `now` is -1
  // if it was removed, and 0 if nothing stands before it any more.
  if (now < 1 || messages[now - 1]?.id !== upTo) return false
  updateConversation(
    convId,
    conversation => {
      // A summary that ends at one of these ids reaches further than the new one, so it is turned
      // down as its `before`.
      const later = new Set(conversation.messages.slice(now).map(({ id }) => id))
      const earlier = keepSummaries(conversation.summary, id => !later.has(id)) // this one is to count here
      return { ...conversation, summary: { upTo, ...summary, count: now, at: Date.now(), before: earlier } }
    },
    { save: 'now' },
  )
  showToast(translate('前 {0} 条消息已总结成摘要', now), 'success')
  return true
}

/** The summary asked for, with the conversation as it was then: messages may have come or gone while it was written. */
async function summariseFor(
  convId: string,
  msgId: string,
  direction: 'from' | 'upto',
  note: string,
): Promise<{ summary: Summary; before: Conversation; index: number } | undefined> {
  const { cache, streaming, summarizing } = getStoreState()
  const before = cache[convId]
  const index = before?.messages.findIndex(({ id }) => id === msgId) ?? -1
  // Index 0 will do for 'from', but 'upto' needs at least one message before it.
  const possible = direction === 'from' ? index >= 0 : index > 0
  if (!before || !possible || streaming[convId] || summarizing[convId]) return undefined
  // Set before the first await, so a second request for this chat stops at the check above;
  // compactConversation looks at the same flag.
  setStoreState(state => ({ summarizing: { ...state.summarizing, [convId]: direction } }))
  try {
    const range = direction === 'from' ? before.messages.slice(index) : before.messages.slice(0, index)
    const summary = await summarizeMessages({ ...before, messages: range }, note)
    return summary && { summary, before, index }
  } finally {
    // Also runs when something throws, because a flag left behind would block all later summaries
    // of this chat.
    setStoreState(state => ({ summarizing: without(state.summarizing, convId) }))
  }
}

/** Tells the user when it can't be done. */
async function summarizeMessages(conversation: Conversation, note: string): Promise<Summary | undefined> {
  const { settings } = getStoreState()
  const { id, messages, folds } = conversation
  const choice = settings && modelBeside(settings, conversation)
  if (!canSummarise(choice)) {
    showToast(translate('这个对话的模型不能写摘要'), 'error')
    return undefined
  }
  // Failures end here as a toast and undefined, so the callers need no catch of their own.
  try {
    const summary = await summarise(choice, {
      convId: id,
      messages: applyFolds(messages, folds),
      note,
      timeoutMs: 300_000,
    })
    if (!summary) showToast(translate('模型没写出摘要，可以再试一次'), 'error')
    return summary
  } catch (error) {
    showToast(translate('没能写出摘要：{0}', cleanIpcError(error)), 'error')
    return undefined
  }
}
