import type { Conversation, Message } from './conversation'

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

/** A question goes with its answer. One that was answered several times was said each time. */
export function saidToMemory(messages: readonly Message[], wasOn: boolean): Message[] {
  let isOn = wasOn
  const said = messages.toReversed().flatMap(message => {
    if (message.role === 'assistant') isOn = message.variants.every(({ memory = wasOn }) => memory)
    if (!isOn) return []
    if (message.role === 'assistant' || !message.versions) return message
    return { ...message, versions: message.versions.map(version => saidToMemory(version, wasOn)) }
  })
  return said.reverse()
}
