import type { AnswerMessage, Conversation, Message, MessagePart } from './conversation'

/**
 * What memory may know of a conversation: nothing that was said while it was off, and no title that may tell of it.
 * `wasOn` counts for answers of earlier versions, which don't say.
 */
export function partForMemory<Chat extends Pick<Conversation, 'title' | 'memoryWasOff' | 'messages'>>(
  chat: Chat,
  wasOn: boolean,
): Chat {
  const messages = saidToMemory(chat.messages, wasOn)
  const isWhole = !chat.memoryWasOff && messages.length === chat.messages.length
  return { ...chat, messages, title: isWhole ? chat.title : '' }
}

/**
 * A question goes with its answer. One that was answered several times was said each time. A later answer may repeat what
 * was said while memory was off: from there on only the user's own words are told.
 */
export function saidToMemory(messages: readonly Message[], wasOn: boolean, mayRepeat = false): Message[] {
  let isOn = wasOn
  const areOn = messages.toReversed().map(message => {
    if (message.role === 'assistant') isOn = message.variants.every(({ memory = wasOn }) => memory)
    return isOn
  })
  areOn.reverse()
  const firstOff = mayRepeat ? 0 : areOn.indexOf(false)
  return messages.flatMap((message, at) => {
    const repeats = firstOff >= 0 && at >= firstOff
    if (!areOn[at]) return []
    if (message.role === 'assistant') return repeats ? onlyUsersWords(message) : message
    if (!message.versions) return message
    return { ...message, versions: message.versions.map(version => saidToMemory(version, wasOn, repeats)) }
  })
}

function onlyUsersWords(answer: AnswerMessage): AnswerMessage {
  const isUsers = (part: MessagePart) => part.type === 'steer' && !part.from
  return { ...answer, variants: answer.variants.map(one => ({ ...one, parts: one.parts.filter(isUsers) })) }
}
