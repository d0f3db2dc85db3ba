import {
  activeVariant,
  type Conversation,
  type MessageVariant,
  newAnswerMessage,
  newVariant,
} from '../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import { keepSummaries } from '../../../shared/chat/running-summary'
import type { ModelChoice } from '../../../shared/models/providers'
import { fetchPaidMedia, paidMediaIn } from '../media/gen-job-actions'
import { getStoreState, setStoreState } from '../renderer-store'
import { historyBefore } from '../request/chat-request'
import { abandonOrdersOf, abandonWorkOf } from '../turns/background/abandon-work'
import { forgetResumableOf } from '../turns/resume'
import { rewordLoop } from '../turns/schedules/schedules'
import { startTurn, type TurnOptions } from '../turns/start/start-turn'
import { wakeForAgentNews } from '../turns/start/unasked-turns'
import { appendExchange } from './append-exchange'
import { currentConversation, modelToAsk } from './choices'
import { updateConversation } from './conversation-cache'
import { switchVariant } from './edit-conversations'
import { allAnswers, loopsIn } from './message-parts'
import { deleteUnusedAttachments } from './rewind'

/** Has an answer written once more. One that still has to fetch what it has paid for does that. */
export function regenerateReply(msgId: string, options: Pick<TurnOptions, 'noImages'> = {}): void {
  const message = currentConversation(getStoreState())?.messages.find(({ id }) => id === msgId)
  const shown = message?.role === 'assistant' ? activeVariant(message) : undefined
  const paid = shown ? paidMediaIn(shown) : []
  if (paid.length === 0) answerAnew(msgId, options)
  else void fetchPaidMedia(msgId, paid).then(isFetching => isFetching || answerAnew(msgId, options))
}

function answerAnew(msgId: string, options: Pick<TurnOptions, 'noImages'>): void {
  const ready = readyToAnswer(msgId)
  if (!ready) return
  const { id: convId, messages } = ready.conversation
  const replaced = allAnswers(messages.filter(({ id }) => id === msgId))
  abandonOrdersOf(convId, replaced)
  if (messages.at(-1)?.id === msgId) addVariant(ready, msgId, replaced, options)
  else askAgain(ready, msgId, options)
}

function addVariant(
  ready: Ready,
  msgId: string,
  replaced: MessageVariant[],
  options: Pick<TurnOptions, 'noImages'>,
): void {
  const { id: convId, folds } = ready.conversation
  const variant = newVariant(ready.choice.model.id, ready.choice.provider.name)
  // What one that failed had sent out may be half done, and is paid for.
  void abandonWorkOf(
    convId,
    replaced.filter(({ status }) => status !== 'error'),
  )
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      ...(folds && { folds: folds.filter(({ to }) => to !== msgId) }), // one would tell of the answer before
      updatedAt: variant.createdAt,
      messages: conversation.messages.map(message =>
        message.id === msgId && message.role === 'assistant'
          ? { ...message, variants: [...message.variants, variant], active: message.variants.length }
          : message,
      ),
    }),
    { meta: true, save: 'now' },
  )
  const target: ReplyTarget = { convId, msgId, variantId: variant.id }
  void startTurn(target, { ...options, goesOn: true })
}

/**
 * Others stand below an answer that failed. What it was to answer is sent once more, with its files and the limits of its
 * timer: what is being written always stands last, so that the order of the messages is that of all that was done.
 */
function askAgain({ conversation, choice }: Ready, msgId: string, options: Pick<TurnOptions, 'noImages'>): void {
  const asked = historyBefore(conversation, { msgId }).findLast(message => message.role === 'user')
  if (!asked) return
  const { id, role, createdAt, versions, version, ...content } = asked
  void startTurn(appendExchange(conversation.id, content, choice), { ...options, goesOn: true })
}

/**
 * Has a sent message answered with other words. What stood there stays, as an earlier version with all that followed.
 * False when nothing went out.
 */
export function editAndResend(msgId: string, text: string): boolean {
  const ready = readyToAnswer(msgId)
  const found = ready && versionsAt(ready.conversation, msgId)
  if (!found) return false
  const { id: convId } = ready.conversation
  const { before, shown, versions } = found
  const replaced = ready.conversation.messages.slice(before.length + 1)
  void abandonWorkOf(convId, allAnswers(replaced))
  const answer = newAnswerMessage(ready.choice.model.id, ready.choice.provider.name)
  const loop = loopsIn([shown])[0]
  if (loop && !loopsIn(before).includes(loop)) void rewordLoop(convId, loop, text)
  // What a timer's prompt was about says nothing of the user's new words.
  const scheduled = shown.scheduled && { ...shown.scheduled, title: undefined }
  const edited = { ...shown, text, ...(scheduled && { scheduled }), versions, version: versions.length }
  const messages = [...before, edited, answer]
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      updatedAt: answer.createdAt,
      messages,
      summary: keepSummaries(conversation.summary, upTo => upTo !== msgId), // it would tell of the old words
    }),
    { meta: true, save: 'now' },
  )
  setStoreState(() => ({ artifactId: null }))
  const target: ReplyTarget = { convId, msgId: answer.id, variantId: answer.variants[0].id }
  void startTurn(target)
  return true
}

/** Shows another version of a sent message, with all that followed it there. */
export function switchVersion(msgId: string, place: number): void {
  const state = getStoreState()
  const conversation = currentConversation(state)
  const found = conversation && !state.streaming[conversation.id] && versionsAt(conversation, msgId)
  if (!found) return
  const { before, shown, versions } = found
  const [sent, ...after] = versions[place] ?? []
  if (sent?.role !== 'user') return
  const { attachments } = shown
  const next = { ...sent, ...(attachments && { attachments }), versions: versions.toSpliced(place, 1), version: place }
  updateConversation(conversation.id, current => ({ ...current, messages: [...before, next, ...after] }), {
    save: 'now',
  })
  setStoreState(() => ({ artifactId: null }))
  void wakeForAgentNews(conversation.id) // it has waited for this version
}

/** Goes to the version of the open conversation in which an answer stands, unless something is being written in it. */
export function showAnswer(id: string): void {
  const state = getStoreState()
  const conversation = currentConversation(state)
  if (!conversation || state.streaming[conversation.id]) return
  for (const message of conversation.messages) {
    if (message.role === 'assistant') {
      const variant = message.variants.findIndex(one => one.id === id)
      if (variant >= 0 && variant !== message.active) switchVariant(message.id, variant)
      continue
    }
    const { versions = [], version = 0 } = message
    const place = versions.findIndex(one => allAnswers(one).some(answer => answer.id === id))
    if (place < 0) continue
    switchVersion(message.id, place < version ? place : place + 1)
    showAnswer(id) // it may stand in a version of a version
    return
  }
}

/** A sent message with all its versions in order, the one shown among them. */
function versionsAt({ messages }: Conversation, msgId: string) {
  const index = messages.findIndex(({ id }) => id === msgId)
  const shown = messages[index]
  if (shown?.role !== 'user') return undefined
  const { versions = [], version = 0, attachments: _, ...own } = shown
  const after = messages.slice(index + 1)
  return { before: messages.slice(0, index), shown, versions: versions.toSpliced(version, 0, [own, ...after]) }
}

interface Ready {
  conversation: Conversation
  choice: ModelChoice
}

/** The open conversation, when the message is still in it, nothing is being written there and a model can answer. */
function readyToAnswer(msgId: string): Ready | undefined {
  const state = getStoreState()
  const conversation = currentConversation(state)
  if (!conversation?.messages.some(({ id }) => id === msgId) || state.streaming[conversation.id]) return undefined
  const choice = modelToAsk(conversation.modelRef)
  if (!choice) return undefined
  deleteUnusedAttachments(conversation.id)
  forgetResumableOf(conversation.id)
  return { conversation, choice }
}
