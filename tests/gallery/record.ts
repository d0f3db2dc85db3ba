import type {
  AnswerMessage,
  Conversation,
  Message,
  MessagePart,
  SentMessage,
  ToolPart,
} from '../../shared/conversation'

/** The words in the language of the window. */
export type Say = (zh: string, en: string) => string

export const now = Date.now()

export function chat(id: string, title: string, messages: Message[]): Conversation {
  const modelRef = { providerId: 'practice', model: 'ginkgo-3' }
  return { id, title, createdAt: now - 6e5, updatedAt: now - 5e5, messages, modelRef, folders: ['/home/ding/thesis'] }
}

let count = 0
const nextId = () => `recorded-${++count}`

export function sent(text: string, more: Partial<SentMessage> = {}): SentMessage {
  return { id: nextId(), role: 'user', createdAt: now - 6e5, text, ...more }
}

export function answer(parts: MessagePart[], more: Partial<AnswerMessage['variants'][number]> = {}): AnswerMessage {
  const variant = {
    id: nextId(),
    model: 'ginkgo-3',
    providerName: '练习',
    parts,
    status: 'done' as const,
    createdAt: now - 6e5,
    finishedAt: now - 5e5,
    effort: 'high' as const,
    usage: { input: 11_200, output: 1200, cached: 0, reasoning: 300 },
    ...more,
  }
  return { id: nextId(), role: 'assistant', createdAt: now - 6e5, variants: [variant], active: 0 }
}

export const text = (words: string): MessagePart => ({ type: 'text', text: words })

export const thought = (words: string, seconds: number): MessagePart => ({
  type: 'reasoning',
  text: words,
  startedAt: now - 6e5,
  endedAt: now - 6e5 + seconds * 1000,
})

export function tool(name: string, args: object, more: Partial<ToolPart> = {}): ToolPart {
  return { type: 'tool', id: nextId(), name, args: JSON.stringify(args), status: 'done', startedAt: now - 6e5, ...more }
}
