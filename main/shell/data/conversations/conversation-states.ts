import { allMessages, type Conversation, type MessagePart } from '../../../../shared/chat/conversation'

/** It has all that the former has, and more. Times tell only of what was cut: the clock of another computer may be wrong. */
export function isLaterState(state: Conversation, former: Conversation): boolean {
  if (missingIn(state, former).length > 0) return false
  return state.updatedAt > former.updatedAt || (!wasCut(former) && missingIn(former, state).length > 0)
}

/** Whatever is added gives the chat its own time. */
function wasCut({ messages, updatedAt }: Conversation): boolean {
  const added = allMessages(messages).flatMap(one => [one, ...(one.role === 'user' ? [] : one.variants)])
  return !added.some(({ createdAt }) => createdAt === updatedAt)
}

/**
 * What only the other one has, by the ids of messages, of variants of answers and of what the user has said into these. A
 * message with other words is another one: edited here, it would have its former words among its versions. So is an answer
 * that came to another end, or to other pictures: one may have no more than the beginning.
 */
export function missingIn(conversation: Conversation, other: Conversation): string[] {
  const said = new Set(saidIn(conversation).map(({ what }) => what))
  return saidIn(other).flatMap(({ id, what }) => (said.has(what) ? [] : id))
}

function saidIn({ messages }: Conversation): { id: string; what: string }[] {
  return allMessages(messages).flatMap(one => {
    if (one.role === 'user') return { id: one.id, what: `${one.id} ${one.text}` }
    const ids = one.variants.flatMap(({ id, finishedAt, parts }) => [
      id,
      ...(finishedAt ? [`${id} ${finishedAt}`] : []),
      ...parts.flatMap(addedIn),
    ])
    return ids.map(id => ({ id, what: id }))
  })
}

function addedIn(part: MessagePart): string[] {
  if (part.type === 'tool') return part.sub?.parts.flatMap(addedIn) ?? []
  if (part.type === 'gen') return part.jobs.flatMap(({ src, endedAt }, i) => (src ? `${part.id} ${i} ${endedAt}` : []))
  return part.type === 'steer' && !part.from ? [part.id] : []
}
