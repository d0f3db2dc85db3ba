/*
 * Brings a conversation with unfinished answers into a settled state, from messages through
 * variants down to their parts. Whatever needs no change is handed back as the same object, so a
 * caller can tell by identity whether anything was settled.
 */
import type { Conversation, MessagePart, MessageVariant } from '../../../shared/conversation'
import { mapChanged, without } from '../records'
import { stopRunningGenJobs, stopStreamingVariant } from './settle-parts'

/** Ends every answer that was still being written when the program stopped. What its cards showed by then stays. */
export function settleInterruptedConversation(conversation: Conversation): Conversation {
  const now = Date.now()
  const messages = mapChanged(conversation.messages, message => {
    if (message.role !== 'assistant') return message
    const variants = mapChanged(message.variants, variant => interrupted(variant, now))
    return variants === message.variants ? message : { ...message, variants }
  })
  // Relies on mapChanged returning the same array when no item changed.
  return messages === conversation.messages ? conversation : { ...conversation, messages }
}

function interrupted(variant: MessageVariant, now: number): MessageVariant {
  if (variant.status !== 'streaming') return variant
  const parts = mapChanged(variant.parts, part => interruptedPart(part, now))
  return { ...variant, status: 'stopped', interrupted: true, parts }
}

/**
 * A running tool ends as an error, one still waiting for approval as denied; both lose their
 * approval request. The nested answer is settled first, whatever the tool's own status. Without
 * one, both sides of the comparison are undefined and the part stays as it is.
 */
function interruptedPart(part: MessagePart, now: number): MessagePart {
  if (part.type === 'gen') return stopRunningGenJobs(part, now)
  if (part.type !== 'tool') return part
  const sub = part.sub && stopStreamingVariant(part.sub, now)
  const settled = sub === part.sub ? part : { ...part, sub }
  if (part.status === 'running') return { ...without(settled, 'approval'), status: 'error' }
  if (part.status === 'waiting') return { ...without(settled, 'approval'), status: 'denied' }
  return settled
}
