import type { Page } from '../../../desktop'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { StepResult, ToolCall, ToolDeclaration } from '../../../shared/tools/tool'
import type { RequestBody } from '../../models'
import type { SubRun } from '../turn'

/** Who starts a turn, and with what. */
export interface TurnStart {
  request: ChatRequest
  signal: AbortSignal
  emit(event: TurnEvent): void
  /** Aborts the signal. */
  stop(): void
  /** The window that asked, or the one that took its place. */
  page: Page
  /** Tells whether a model on this computer is still being loaded. */
  loading?: { readonly loading: boolean } | null
  /** Present for a turn inside another one. */
  sub?: SubRun
  /** Tells that other one that a tool has changed something. */
  changed?(): void
}

/** One request to the model within a turn. */
export interface ModelStep {
  /** As they were sent. */
  messages: readonly ProviderMessage[]
  tools: ToolDeclaration[]
  /** The request as its service took it, once the answer begins. */
  sent?: RequestBody
  result: StepResult
  startedAt: number
  /** What the user has seen of the answer. Thinking that was taken for it at first has gone again. */
  shown: string
  /** Calls that are being written: their cards are there already. */
  cards: Map<string, ToolCall>
}

/** What comes after a round: the same one again, the next one, or the end. */
export type Move = 'again' | 'next' | TurnEnd

/** How a turn ended. Its last event tells it. */
export type TurnEnd = Extract<TurnEvent, { type: 'done' | 'error' | 'aborted' }>
