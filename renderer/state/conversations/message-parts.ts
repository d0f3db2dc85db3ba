import {
  activeVariant,
  allMessages,
  type Conversation,
  isQueued,
  type Message,
  type MessagePart,
  type MessageVariant,
  type ToolPart,
} from '../../../shared/chat/conversation'
import type { GenPart } from '../../../shared/chat/generation'
import type { ToolMeta } from '../../../shared/tools/tool'
import { mapChanged } from '../records'

/** All parts, those of sub-agents after the call that started them. */
export function flattenParts(parts: MessagePart[]): MessagePart[] {
  return parts.flatMap(part => (part.type === 'tool' && part.sub ? [part, ...flattenParts(part.sub.parts)] : [part]))
}

/** All answers that a conversation holds, also variants and versions that aren't shown. */
export function allAnswers(messages: Message[]): MessageVariant[] {
  return allMessages(messages).flatMap(message => (message.role === 'assistant' ? message.variants : []))
}

/**
 * The answers that are shown, by variant id, and those that failed in their place: what these had begun goes on for the
 * one that is written instead.
 */
export function answersIn(messages: Message[]): string[] {
  return messages.flatMap(message => {
    if (message.role === 'user') return []
    const shown = activeVariant(message)
    return message.variants.filter(one => one === shown || one.status === 'error').map(({ id }) => id)
  })
}

/** The ids of the loops whose rounds these messages are. */
export function loopsIn(messages: Message[]): string[] {
  return messages.flatMap(one => (one.role === 'user' && one.scheduled?.kind === 'loop' ? one.scheduled.id : []))
}

/** The calls in an answer that ask for the user's word, in a sub-agent's work too. */
export function questionsIn({ parts }: MessageVariant): ToolPart[] {
  return parts.flatMap(part => {
    if (part.type !== 'tool') return []
    const inside = part.sub?.status === 'streaming' ? questionsIn(part.sub) : []
    return part.status === 'waiting' && !isQueued(part) ? [part, ...inside] : inside
  })
}

export function waitsForUser(answer: MessageVariant): boolean {
  return questionsIn(answer).length > 0
}

/** The calls for which the answer that is being written stands still until the user has answered. */
export function openQuestions(conversation: Conversation | undefined): ToolPart[] {
  const message = conversation?.messages.findLast(({ role }) => role === 'assistant')
  const answer = message?.role === 'assistant' ? activeVariant(message) : undefined
  return answer?.status === 'streaming' ? questionsIn(answer) : []
}

/** The call was cut short. Card data are kept in the language that was set when they were written. */
export function wasStopped({ meta }: Pick<ToolPart, 'meta'>): boolean {
  return ['已停止', 'Stopped'].includes(meta?.error ?? '')
}

/** The user took back what the call had changed. */
export function isUndone({ meta }: ToolPart): boolean {
  return meta !== undefined && 'undone' in meta && meta.undone === true
}

/** Names a call within its conversation: services may number the calls of each answer anew. */
export function callKey({ id, startedAt }: ToolPart): string {
  return `${id} ${startedAt}`
}

/** Changes the card data of calls, wherever they are, sub-agents included. */
export function withToolMeta(
  parts: MessagePart[],
  change: (meta: ToolMeta, part: ToolPart) => ToolMeta,
): MessagePart[] {
  return mapChanged(parts, part => {
    if (part.type !== 'tool') return part
    const meta = part.meta && change(part.meta, part)
    const inside = part.sub && withToolMeta(part.sub.parts, change)
    if (meta === part.meta && inside === part.sub?.parts) return part
    return { ...part, meta, ...(part.sub && inside && { sub: { ...part.sub, parts: inside } }) }
  })
}

/** Changes the cards of pictures and videos, wherever they are, sub-agents included. */
export function withGenerations(parts: MessagePart[], change: (part: GenPart) => GenPart): MessagePart[] {
  return mapChanged(parts, part => {
    if (part.type === 'gen') return change(part)
    if (part.type !== 'tool' || !part.sub) return part
    const inside = withGenerations(part.sub.parts, change)
    return inside === part.sub.parts ? part : { ...part, sub: { ...part.sub, parts: inside } }
  })
}

/** Messages with the parts of all answers changed. */
export function withParts(
  messages: Message[],
  change: (parts: MessagePart[], variant: MessageVariant) => MessagePart[],
): Message[] {
  return withAnswers(messages, variant => {
    const parts = change(variant.parts, variant)
    return parts === variant.parts ? variant : { ...variant, parts }
  })
}

/** Messages with every answer changed, as `allAnswers` finds them. */
export function withAnswers(messages: Message[], change: (variant: MessageVariant) => MessageVariant): Message[] {
  return mapChanged(messages, message => {
    if (message.role === 'user') {
      const { versions = [] } = message
      const changed = mapChanged(versions, version => withAnswers(version, change))
      return changed === versions ? message : { ...message, versions: changed }
    }
    const variants = mapChanged(message.variants, change)
    return variants === message.variants ? message : { ...message, variants }
  })
}
