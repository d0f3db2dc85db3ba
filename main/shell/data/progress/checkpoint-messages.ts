import { type Shape, shape } from '../../../../shared/basics/shape'
import type {
  AssistantMessage,
  ContentPart,
  ProviderMessage,
  ToolMessage,
} from '../../../../shared/models/provider-messages'

const { text, list, record } = shape
const content: Shape<unknown> = stored =>
  stored === null ? null : (text(stored) ?? list(record({ type: text }))(stored))
const call = record({ id: text, function: record({ name: text }) })

/** The history of a turn or an agent, as it was stored. */
export const historyShape: Shape<ProviderMessage[]> = list(
  record<AssistantMessage>({ role: text }, { content, tool_calls: list(call) }),
)

/** When all is longer than that, only the latest messages keep their pictures. Others get a note in their place. */
export function dropPicturesForRestart(messages: ProviderMessage[], longest: number): ProviderMessage[] {
  if (textLength(messages) <= longest) return messages
  return messages.map((message, i) => (i < messages.length - 4 ? withoutPictures(message) : message))
}

/** Nearly the length of the JSON, which takes a second to write where a video is in it. */
export function textLength(value: unknown): number {
  if (typeof value === 'string') return value.length
  if (typeof value !== 'object' || value === null) return 0
  return Object.values(value).reduce<number>((sum, field) => sum + textLength(field), 0)
}

/**
 * Services refuse a call without a result. Each call that was cut off gets the text that `resultFor` gives for it, behind
 * the results that are there.
 */
export function fillMissingToolResults(
  messages: ProviderMessage[],
  resultFor: (callId: string, tool: string) => string,
): ProviderMessage[] {
  const last = messages.findLastIndex(message => message.role !== 'tool')
  const calls = (messages[last] as AssistantMessage | undefined)?.tool_calls ?? []
  const answered = new Set(messages.slice(last + 1).map(message => (message as ToolMessage).tool_call_id))
  return [
    ...messages,
    ...calls
      .filter(call => !answered.has(call.id))
      .map(call => ({ role: 'tool', tool_call_id: call.id, content: resultFor(call.id, call.function.name) }) as const),
  ]
}

function withoutPictures(message: ProviderMessage): ProviderMessage {
  if (message.role === 'tool' && message._images?.length) {
    const { _images, ...result } = message
    return withoutPictures({ ...result, content: withNote(result.content, _images.length) })
  }
  const { content } = message
  if (!Array.isArray(content)) return message
  const others = content.filter(part => part.type !== 'image_url')
  const left = content.length - others.length
  return left === 0 ? message : ({ ...message, content: withNote(others, left) } as ProviderMessage)
}

function withNote(content: string | ContentPart[], pictures: number): string | ContentPart[] {
  const text = `[${pictures} picture(s) left out when Tavrin restarted]`
  return typeof content === 'string' ? `${content}\n${text}` : [...content, { type: 'text', text }]
}
