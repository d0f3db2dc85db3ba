/*
 * Registers how calls of the two generation tools are drawn in an answer. For each call, draw
 * looks through the flattened parts of the variant for its generation and for a waiting
 * media_check, and passes both to GenerateStep, whose module is imported lazily.
 */
import type { MessagePart, ToolPart } from '../../shared/chat/conversation'
import type { GenPart } from '../../shared/chat/generation'
import type { ToolCard } from '../content/steps/tool-card'
import { onFirstUse } from '../kit/on-first-use'
import { flattenParts, regenerateReply } from '../state'

const GenerateStep = onFirstUse(() => import('./GenerateStep'), 'GenerateStep')

export const generationCards: ToolCard[] = [
  {
    tools: ['generate_image', 'generate_video'],
    draw(part, { message, variant, isLast, busy }) {
      const parts = flattenParts(variant.parts)
      return (
        <GenerateStep
          key={part.id}
          part={part}
          gen={generationOf(part, parts)}
          held={parts.some(one => one.type === 'tool' && one.name === 'media_check' && one.status === 'waiting')}
          msgId={message.id}
          onRetry={isLast && !busy ? regenerateReply : undefined}
        />
      )
    },
  },
]

/**
 * The search starts behind the call and matches on callId. Were the call not in the list, indexOf
 * would give -1 and the whole list would be searched.
 */
function generationOf(call: ToolPart, parts: MessagePart[]): GenPart | undefined {
  return parts
    .slice(parts.indexOf(call) + 1)
    .find((part): part is GenPart => part.type === 'gen' && part.callId === call.id)
}
