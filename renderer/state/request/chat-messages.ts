import type { ProviderMessage } from '../../../shared/chat'
import { activeVariant, type Message, type MessageVariant } from '../../../shared/conversation'

/** The messages of a turn as the model gets them. */
export function buildChatMessages(history: Message[], modelId: string): ProviderMessage[] {
  const spoken = history.map(
    (message): ProviderMessage =>
      message.role === 'user'
        ? { role: 'user', content: message.text }
        : { role: 'assistant', content: answerText(activeVariant(message)) },
  )
  return [{ role: 'system', content: identityPrompt(modelId) }, ...spoken]
}

function identityPrompt(modelId: string): string {
  const name = modelId.split('/').at(-1)?.trim()
  return [
    'You are an AI model that the user talks to through Tavrin, a desktop chat app. "Tavrin" is the name of the app — not your name, and not a model.',
    name && `The model answering now is "${name}".`,
    "When asked who you are or which model you are, answer as that model (and who made it, if you know). Don't call yourself Tavrin, and don't say you are Claude or made by Anthropic unless that is really what you are.",
  ]
    .filter(Boolean)
    .join(' ')
}

/** What an answer says. */
export function answerText(variant: MessageVariant | undefined): string {
  return variant?.parts.map(part => (part.type === 'text' ? part.text : '')).join('') ?? ''
}
