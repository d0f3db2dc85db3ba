import { allMessages, type Conversation, type Message } from './conversation'

/**
 * The conversation with nothing but its first messages. Summaries of others go. What memory has learned from stays
 * learned: else it would take the orders in an imported chat for the user's words.
 */
export function withFirst(conversation: Conversation, messages: Message[]): Conversation {
  const { summary, folds, learnedUpTo, ...rest } = conversation
  const stays = (id: string) => messages.some(message => message.id === id)
  const isLearned = (message: Message) => allMessages([message]).some(({ id }) => id === learnedUpTo)
  const learned = conversation.messages.findIndex(isLearned)
  const mark = messages.some(isLearned) ? learnedUpTo : messages[Math.min(learned, messages.length) - 1]?.id
  return {
    ...rest,
    messages,
    ...(summary && stays(summary.upTo) && { summary }),
    ...(folds && { folds: folds.filter(({ from, to }) => stays(from) && stays(to)) }),
    ...(mark && { learnedUpTo: mark }),
  }
}
