/*
 * Turns one tool call of an answer into what the thread shows, by asking the gathered cards in
 * order which of them takes it.
 */
import type { ReactNode } from 'react'
import type { ToolPart } from '../../shared/conversation'
import { agentCards } from '../agents'
import type { AnswerView, ToolCard } from '../content/steps/tool-card'
import { generationCards } from '../generation'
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

export function drawTool(part: ToolPart, answer: AnswerView): ReactNode {
  // Cards that decide by a function get the whole part, so they can look at more than the name.
  const card = toolCards.find(({ tools }) => (typeof tools === 'function' ? tools(part) : tools.includes(part.name)))
  return (card ?? genericCard).draw(part, answer)
}
