import {
  activeVariant,
  type Conversation,
  type Message,
  type MessagePart,
  type MessageVariant,
  type ToolPart,
} from '../../../shared/conversation'
import type { ToolMeta } from '../../../shared/tool'
import { mapChanged } from '../records'

/** All parts, those of sub-agents after the call that started them. */
export function flattenParts(parts: MessagePart[]): MessagePart[] {
  return parts.flatMap(part => (part.type === 'tool' && part.sub ? [part, ...flattenParts(part.sub.parts)] : [part]))
}

/** Whether something in the answer asks for the user's word, in a sub-agent's work too. */
export function waitsForUser({ parts }: MessageVariant): boolean {
  return parts.some(
    part =>
      part.type === 'tool' &&
      (part.status === 'waiting' || (part.sub?.status === 'streaming' && waitsForUser(part.sub))),
  )
}

/** Whether the answer that is being written stands still until the user has answered. */
export function answerWaits(conversation: Conversation | undefined): boolean {
  const message = conversation?.messages.findLast(({ role }) => role === 'assistant')
  const answer = message?.role === 'assistant' ? activeVariant(message) : undefined
  return answer?.status === 'streaming' && waitsForUser(answer)
}

/** The user took back what the call had changed. */
export function isUndone({ meta }: ToolPart): boolean {
  return meta !== undefined && 'undone' in meta && meta.undone === true
}

/** Changes the card data of some calls, wherever they are, sub-agents included. */
export function withToolMeta(
  parts: MessagePart[],
  callIds: ReadonlySet<string>,
  change: (meta: ToolMeta) => ToolMeta,
): MessagePart[] {
  return mapChanged(parts, part => {
    if (part.type !== 'tool') return part
    const meta = part.meta && callIds.has(part.id) ? change(part.meta) : part.meta
    const inside = part.sub && withToolMeta(part.sub.parts, callIds, change)
    if (meta === part.meta && inside === part.sub?.parts) return part
    return { ...part, meta, ...(part.sub && inside && { sub: { ...part.sub, parts: inside } }) }
  })
}

/** Messages with the parts of every answer changed, those of variants that aren't shown too. */
export function withParts(
  messages: Message[],
  change: (parts: MessagePart[], variant: MessageVariant) => MessagePart[],
): Message[] {
  return mapChanged(messages, message => {
    if (message.role === 'user') return message
    const variants = mapChanged(message.variants, variant => {
      const parts = change(variant.parts, variant)
      return parts === variant.parts ? variant : { ...variant, parts }
    })
    return variants === message.variants ? message : { ...message, variants }
  })
}
