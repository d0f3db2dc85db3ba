import { type ComponentType, createElement, type ReactNode } from 'react'
import type { AnswerMessage, MessageVariant, ToolPart } from '../../../shared/chat/conversation'

/**
 * Says which component draws the calls of some tools. Each screen keeps its rows in a `cards.tsx` of its own;
 * `renderer/conversation/tool-cards.ts` lists these files.
 */
export interface ToolCard {
  /** Names of tools, or a test where the name alone does not tell. */
  tools: readonly string[] | ((part: ToolPart) => boolean)
  /** Pass a card only what it needs: it is drawn again whenever one of these changes. */
  draw(part: ToolPart, answer: AnswerView): ReactNode
}

/** Most cards need no more than their call. */
export function plainCard(tools: ToolCard['tools'], Card: ComponentType<{ part: ToolPart }>): ToolCard {
  return { tools, draw: part => createElement(Card, { key: part.id, part }) }
}

/** The answer in which a call stands. */
export interface AnswerView {
  message: AnswerMessage
  variant: MessageVariant
  /** Being written now. */
  streaming: boolean
  /** The conversation's last message. */
  isLast: boolean
  /** Something is being written somewhere in the conversation. */
  busy: boolean
  /** Begins the ids of all Markdown in the answer. */
  idPrefix: string
  /** Draws any call, for cards that hold calls themselves. Always the same function. */
  renderTool(part: ToolPart): ReactNode
}
