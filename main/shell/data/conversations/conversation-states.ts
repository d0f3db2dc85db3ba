import { allMessages, type Conversation, type MessagePart } from '../../../../shared/chat/conversation'

/** It has all that the former has, and is later. */
export function isLaterState(state: Conversation, former: Conversation): boolean {
  return lastChange(state) > lastChange(former) && missingIn(state, former).length === 0
}

/**
 * What only the other one has, by the ids of messages, of variants of answers and of what the user has said into these. A
 * message with other words is another one: edited here, it would have its former words among its versions. Of an answer,
 * one may have no more than the beginning.
 */
export function missingIn(conversation: Conversation, other: Conversation): string[] {
  const said = new Set(saidIn(conversation).map(({ what }) => what))
  return saidIn(other).flatMap(({ id, what }) => (said.has(what) ? [] : id))
}

function saidIn({ messages }: Conversation): { id: string; what: string }[] {
  return allMessages(messages).flatMap(one => {
    if (one.role === 'user') return { id: one.id, what: `${one.id} ${one.text}` }
    const ids = one.variants.flatMap(({ id, parts }) => [id, ...parts.flatMap(addedIn)])
    return ids.map(id => ({ id, what: id }))
  })
}

const addedIn = (part: MessagePart) => (part.type === 'steer' && !part.from ? part.id : [])

/** An answer that ends changes the time of nothing but itself. */
function lastChange({ messages, updatedAt }: Conversation): number {
  const answers = messages.flatMap(message => (message.role === 'assistant' ? message.variants : []))
  return answers.reduce((last, { finishedAt = 0 }) => Math.max(last, finishedAt), updatedAt)
}
