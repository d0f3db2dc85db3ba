/*
 * Draws one tool call of an answer with the first card that takes it, behind a guard of its own.
 * `drawTool` only builds the elements; the card is looked up and drawn when React renders
 * `ToolCall`.
 */
import type { ReactNode } from 'react'
import type { ToolPart } from '../../shared/chat/conversation'
import { agentCards } from '../agents'
import type { AnswerView, ToolCard } from '../content/steps/tool-card'
import { generationCards } from '../generation'
import { Guard } from '../kit/Guard'
import { memoryCards } from '../memory'
import { scheduleCards } from '../schedule'
import { conversationCards, genericCard } from './cards'

/** The rows of every screen that draws calls. The first one that fits counts. */
const toolCards: ToolCard[] = [
  ...conversationCards,
  ...memoryCards,
  ...generationCards,
  ...agentCards,
  ...scheduleCards,
]

/** A damaged one only loses itself. */
export function drawTool(part: ToolPart, answer: AnswerView): ReactNode {
  return (
    <Guard key={part.id}>
      <ToolCall part={part} answer={answer} />
    </Guard>
  )
}

/**
 * A component of its own, so that an error in a card is thrown below the guard, not while the
 * guard's parent renders.
 */
function ToolCall({ part, answer }: { part: ToolPart; answer: AnswerView }) {
  const card = toolCards.find(({ tools }) => (typeof tools === 'function' ? tools(part) : tools.includes(part.name)))
  return (card ?? genericCard).draw(part, answer)
}
