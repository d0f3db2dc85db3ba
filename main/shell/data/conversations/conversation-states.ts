import { allMessages, type Conversation } from '../../../../shared/chat/conversation'

/**
 * Where another state of a conversation has gone its own way: the first that was said there and never here. Undefined
 * when one of the two has all of the other.
 */
export function partingOf(here: Conversation, other: Conversation): string | undefined {
  return missingIn(other, here) && missingIn(here, other)
}

/** It has all that the former has, and is later. */
export function isLaterState(state: Conversation, former: Conversation): boolean {
  return lastChange(state) > lastChange(former) && !missingIn(state, former)
}

/** The id of a message, or of a variant of an answer, that only the other one has. */
function missingIn(conversation: Conversation, other: Conversation): string | undefined {
  const said = new Set(saidIn(conversation))
  return saidIn(other).find(id => !said.has(id))
}

function saidIn({ messages }: Conversation): string[] {
  return allMessages(messages).flatMap(one => (one.role === 'user' ? one.id : one.variants.map(({ id }) => id)))
}

/** An answer that ends changes the time of nothing but itself. */
function lastChange({ messages, updatedAt }: Conversation): number {
  const answers = messages.flatMap(message => (message.role === 'assistant' ? message.variants : []))
  return answers.reduce((last, { finishedAt = 0 }) => Math.max(last, finishedAt), updatedAt)
}
