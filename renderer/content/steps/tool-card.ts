import type { ReactNode } from 'react'
import type { AnswerMessage, MessageVariant, ToolPart } from '../../../shared/conversation'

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
