import { type Conversation, newAnswerMessage, newVariant } from '../../../shared/conversation'
import { resolveModelChoice } from '../../../shared/model-choice'
import type { ModelChoice } from '../../../shared/providers'
import { getStoreState, setStoreState } from '../renderer-store'
import { startTurn, type TurnOptions } from '../turns/start-turn'
import { currentConversation } from './choices'
import { updateConversation } from './conversation-cache'

/** Has an answer written once more, as a further variant. */
export function regenerateReply(msgId: string, options: Pick<TurnOptions, 'noImages'> = {}): void {
  const ready = readyToAnswer()
  if (!ready) return
  const { id } = ready.conversation
  const variant = newVariant(ready.choice.model.id, ready.choice.provider.name)
  updateConversation(
    id,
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
  void startTurn(id, msgId, variant.id, options)
}

/** Changes a sent message and goes on from there: what followed it is gone. */
export function editAndResend(msgId: string, text: string): void {
  const ready = readyToAnswer()
  const { messages = [], id = '' } = ready?.conversation ?? {}
  const index = messages.findIndex(message => message.id === msgId && message.role === 'user')
  const edited = messages[index]
  if (!ready || edited?.role !== 'user') return
  const answer = newAnswerMessage(ready.choice.model.id, ready.choice.provider.name)
  updateConversation(
    id,
    conversation => ({
      ...conversation,
      updatedAt: answer.createdAt,
      messages: [...messages.slice(0, index), { ...edited, text }, answer],
    }),
    { meta: true, save: 'now' },
  )
  setStoreState(() => ({ artifactId: null }))
  void startTurn(id, answer.id, answer.variants[0]?.id ?? '')
}

/** The open conversation, when nothing is being written in it and a model can answer. */
function readyToAnswer(): { conversation: Conversation; choice: ModelChoice } | undefined {
  const state = getStoreState()
  const conversation = currentConversation(state)
  const choice = state.settings && resolveModelChoice(state.settings, conversation?.modelRef)
  return conversation && choice && !state.streaming[conversation.id] ? { conversation, choice } : undefined
}
