/*
 * Puts a sent message and a still empty answer at the end of a cached conversation, and returns
 * the ids by which events of the answer find it. The cache has to change first, since the save
 * reads the conversation from there.
 */
import {
  type Conversation,
  newAnswerMessage,
  newSentMessage,
  type SentMessage,
} from '../../../shared/chat/conversation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import type { ModelChoice } from '../../../shared/models/providers'
import { saveBesideRequest, updateConversation } from './conversation-cache'

/** Adds a message and its answer, still empty, and has them written. Says where the answer is to go. */
export function appendExchange(
  convId: string,
  content: Omit<SentMessage, 'id' | 'role' | 'createdAt'>,
  { provider, model }: ModelChoice,
  change: Partial<Conversation> = {},
): ReplyTarget {
  const sent = newSentMessage(content)
  const answer = newAnswerMessage(model.id, provider.name, sent.createdAt)
  updateConversation(
    convId,
    conversation => ({
      ...conversation,
      ...change,
      updatedAt: sent.createdAt,
      messages: [...conversation.messages, sent, answer],
    }),
    { meta: true },
  )
  // The update above names no save mode, so without this call nothing would get the exchange
  // written.
  saveBesideRequest(convId)
  return { convId, msgId: answer.id, variantId: answer.variants[0].id }
}
