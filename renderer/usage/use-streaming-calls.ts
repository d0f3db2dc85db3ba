/*
 * Derives the running requests from the store anew at each clock tick. The keys of the streaming
 * state name the conversations, the cache supplies them, and the last message of each gives model,
 * provider and start. The token count is an estimate from the text received so far.
 */
import type { MessageVariant } from '../../shared/chat/conversation'
import { useClock } from '../content/texts/clock'
import { estimateStreamTokens } from '../content/texts/usage-texts'
import { type RendererState, useStore } from '../state'

/** A request whose answer still streams in. */
export interface StreamingCall {
  convId: string
  title: string
  model: string
  provider: string
  /** Tokens so far, as we estimate them. */
  out: number
  /**
   * May be a fraction, as 1500 ms give 1.5, but is held at 0 if the answer was created after the
   * last tick.
   */
  secs: number
}

/** Refreshed twice a second. */
export function useStreamingCalls(): StreamingCall[] {
  const now = useClock(true, 500)
  const streaming = useStore(state => state.streaming)
  const cache = useStore(state => state.cache)
  // A conversation that isn't cached, or has no streaming answer yet, gives undefined; the empty
  // array lets flatMap drop it.
  return Object.keys(streaming).flatMap(id => callIn(cache[id], now) ?? [])
}

/**
 * Only the last message counts, and in it the first variant that streams, so a conversation yields
 * at most one call.
 */
function callIn(conversation: RendererState['cache'][string] | undefined, now: number): StreamingCall | undefined {
  const message = conversation?.messages.at(-1)
  const variant = message?.role === 'assistant' && message.variants.find(({ status }) => status === 'streaming')
  if (!conversation || !variant) return undefined
  return {
    convId: conversation.id,
    title: conversation.title,
    model: variant.model,
    provider: variant.providerName,
    out: estimateStreamTokens(streamedText(variant)),
    secs: Math.max(0, now - variant.createdAt) / 1000,
  }
}

function streamedText({ parts }: MessageVariant): string {
  return parts
    .map(part => {
      // The model writes the arguments of a tool call too, so they count towards its output.
      if (part.type === 'tool') return part.args
      return 'text' in part && typeof part.text === 'string' ? part.text : ''
    })
    .join('')
}
