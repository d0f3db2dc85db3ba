import { allMessages, type Conversation } from '../../../../shared/chat/conversation'

/** It has all that the former has, and is later. */
export function isLaterState(state: Conversation, former: Conversation): boolean {
  return lastChange(state) > lastChange(former) && missingIn(state, former).length === 0
}

/** The messages, and variants of answers, that only the other one has, by their ids. */
export function missingIn(conversation: Conversation, other: Conversation): string[] {
  const said = new Set(saidIn(conversation))
  return saidIn(other).filter(id => !said.has(id))
}

function saidIn({ messages }: Conversation): string[] {
  return allMessages(messages).flatMap(one => (one.role === 'user' ? one.id : one.variants.map(({ id }) => id)))
}

/** An answer that ends changes the time of nothing but itself. */
function lastChange({ messages, updatedAt }: Conversation): number {
  const answers = messages.flatMap(message => (message.role === 'assistant' ? message.variants : []))
  return answers.reduce((last, { finishedAt = 0 }) => Math.max(last, finishedAt), updatedAt)
}
