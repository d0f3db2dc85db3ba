import type { ReplyTarget } from '../../../shared/chat'
import { type Conversation, newAnswerMessage, newVariant } from '../../../shared/conversation'
import { resolveModelChoice } from '../../../shared/models/model-choice'
import type { ModelChoice } from '../../../shared/providers'
import { getStoreState, setStoreState } from '../renderer-store'
import { changesLeft } from '../request/turn-activity'
import { forgetResumableOf } from '../turns/resume'
import { startTurn, type TurnOptions } from '../turns/start-turn'
import { currentConversation } from './choices'
import { updateConversation } from './conversation-cache'
import { deleteFilesOf, deleteUnusedAttachments } from './rewind'

/** Has an answer written once more, as a further variant. */
export function regenerateReply(msgId: string, options: Pick<TurnOptions, 'noImages'> = {}): void {
  const ready = readyToAnswer()
  if (!ready) return
  const { id: convId } = ready.conversation
  const variant = newVariant(ready.choice.model.id, ready.choice.provider.name)
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      updatedAt: variant.createdAt,
      messages: conversation.messages.map(message =>
        message.id === msgId && message.role === 'assistant'
          ? { ...message, variants: [...message.variants, variant], active: message.variants.length }
          : message,
      ),
    }),
    { meta: true, save: 'now' },
  )
  void startTurn({ convId, msgId, variantId: variant.id }, { ...options, goesOn: true })
}

/** Changes a sent message and goes on from there: what followed it is gone. */
export function editAndResend(msgId: string, text: string): void {
  const ready = readyToAnswer()
  if (!ready) return
  const { id: convId, messages } = ready.conversation
  const index = messages.findIndex(({ id }) => id === msgId)
  const edited = messages[index]
  if (edited?.role !== 'user') return
  const answer = newAnswerMessage(ready.choice.model.id, ready.choice.provider.name)
  // What a timer's prompt was about says nothing of the user's new words.
  const scheduled = edited.scheduled && { ...edited.scheduled, title: undefined }
  const gone = messages.slice(index + 1)
  const changed = [edited, ...gone].flatMap(message =>
    message.role === 'user' ? (message.changed ?? []) : changesLeft(message.variants),
  )
  const now = { ...edited, text, ...(scheduled && { scheduled }), ...(changed.length > 0 && { changed }) }
  const kept = [...messages.slice(0, index), now, answer]
  updateConversation(convId, conversation => ({ ...conversation, updatedAt: answer.createdAt, messages: kept }), {
    meta: true,
    save: 'now',
  })
  deleteFilesOf(convId, gone)
  setStoreState(() => ({ artifactId: null }))
  const target: ReplyTarget = { convId, msgId: answer.id, variantId: answer.variants[0].id }
  void startTurn(target)
}

/** The open conversation, when nothing is being written in it and a model can answer. */
function readyToAnswer(): { conversation: Conversation; choice: ModelChoice } | undefined {
  const state = getStoreState()
  const conversation = currentConversation(state)
  const choice = state.settings && resolveModelChoice(state.settings, conversation?.modelRef)
  if (!conversation || !choice || state.streaming[conversation.id]) return undefined
  deleteUnusedAttachments(conversation.id)
  forgetResumableOf(conversation.id)
  return { conversation, choice }
}
