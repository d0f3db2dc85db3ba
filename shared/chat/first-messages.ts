import { allMessages, type Conversation, type Message } from './conversation'
import { keepSummaries } from './running-summary'

/**
 * The conversation with nothing but its first messages. Summaries of others go. What memory has learned from stays
 * learned: else it would take the orders in an imported chat for the user's words.
 */
export function withFirst(conversation: Conversation, messages: Message[]): Conversation {
  const { summary, folds, learnedUpTo, ...rest } = conversation
  const kept = new Set(allMessages(messages).map(({ id }) => id))
  const standing = keepSummaries(summary, upTo => kept.has(upTo))
  const isLearned = (message: Message) => allMessages([message]).some(({ id }) => id === learnedUpTo)
  const learned = conversation.messages.findIndex(isLearned)
  const mark = messages.some(isLearned) ? learnedUpTo : messages[Math.min(learned, messages.length) - 1]?.id
  return {
    ...rest,
    messages,
    ...(standing && { summary: standing }),
    ...(folds && { folds: folds.filter(({ from, to }) => kept.has(from) && kept.has(to)) }),
    ...(mark && { learnedUpTo: mark }),
  }
}
