/*
 * Rebuilds an agent's output from its tool card in the chat's messages. The parts of all assistant
 * variants are searched in depth for the card, and the texts inside it are gathered into one
 * report per round. The result is never live.
 */
import type { AgentToolMeta } from '../../../shared/agents'
import { allMessages, type Message, type MessagePart, type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import type { TaskOutput } from '../services'
import { asData, sanitizeAgentReport } from '../words/as-data'
import { paragraphs } from '../words/round-end'

/** A chat that was branched or imported has its agents' cards, and nothing else of them. */
export function reportOnCard(messages: Message[], id: string): TaskOutput | null {
  const parts = allMessages(messages).flatMap(message =>
    message.role === 'assistant' ? message.variants.flatMap(variant => variant.parts) : [],
  )
  const card = cardOf(parts, id)
  if (!card) return null
  const name = asData(toolMeta<AgentToolMeta>(card, 'agent')?.name ?? '')
  // With rounds A and then B, the list is [B, A]: B becomes the report and A follows as an earlier
  // one.
  const [report = '', ...earlier] = reportsIn(card.sub?.parts ?? []).map(sanitizeAgentReport)
  const stand = `The sub-agent "${name}" (${id}) worked in the chat that this one is a copy of, and can't go on here. ${report ? 'Its report:' : 'It gave no report.'}`
  return {
    name,
    isLive: false,
    stand,
    told: paragraphs(report, ...earlier.map(one => `Its report before that:\n\n${one}`)),
  }
}

/**
 * Searches depth first, since an agent's card can lie inside that of another. A card with the
 * right id but no `sub` is passed over.
 */
function cardOf(parts: readonly MessagePart[], id: string): ToolPart | undefined {
  for (const part of parts) {
    if (part.type !== 'tool') continue
    const found =
      toolMeta<AgentToolMeta>(part, 'agent')?.id === id && part.sub ? part : cardOf(part.sub?.parts ?? [], id)
    if (found) return found
  }
  return undefined
}

/** The newest first. What it wrote before a call is none. */
function reportsIn(parts: readonly MessagePart[]): string[] {
  // The current round is at index 0. "Looking", a tool call, then "Found 3" leaves "Found 3"; a
  // round that ends with a call stays empty and is dropped.
  const rounds = ['']
  for (const part of parts) {
    if (part.type === 'steer' && part.resume) rounds.unshift('')
    else if (part.type === 'tool') rounds[0] = ''
    else if (part.type === 'text') rounds[0] = paragraphs(rounds[0], part.text.trim())
  }
  return rounds.filter(Boolean)
}
