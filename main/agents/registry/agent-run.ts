import type { AgentCall, AgentNoteView } from '../../../shared/agents'
import type { ProviderMessage } from '../../../shared/chat'
import type { Terms } from '../../../shared/leave'
import type { TokenLedger } from '../../chat'
import type { SavedAgentRun } from '../../shell'

/** A sub-agent, fork or teammate at work, held by its conversation's registry. */
export interface AgentRun extends Omit<SavedAgentRun, 'call' | 'worktree' | 'wsMode' | 'history'> {
  /** Those of its caller. They become narrower when work on narrower ones tells it what to do. */
  terms: Terms
  /** Its caller does not wait. */
  background: boolean
  /** Of the current round. */
  ac: AbortController
  /** To go on from in a further round. */
  history: ProviderMessage[] | null
  /** Read before its next step. */
  inbox: AgentMail[]
  tokens: number
  steps: number
  now: AgentCall | null
  /** One of its calls waits for the user's approval. */
  wait: boolean
  /** Sub-agents of its own that it waits for. */
  waits: number
  /** Who is told of its end: an agent's id, or "main". */
  replyTo: string
  /** A plan handed in, until the lead is told. */
  planned?: string
  /** The last round stopped at its step limit. */
  capped?: boolean
  /** It has left the team. */
  gone?: boolean
  /** It leaves when this round ends. */
  shuttingDown?: boolean
  /** The lead has asked it to leave, and it has not answered yet. */
  shutdownAsked?: true
  /** The user ended a teammate's round, not the teammate. */
  interrupted?: boolean
  /** Then its end is no news to the model. */
  stoppedByModel?: boolean
  /** Sends it to the background; present only while its caller waits. */
  detach?(): void
  /** Starts a further round with a message. It spends from the ledger of the task that sends it, or has one of its own. */
  resume?(mail: AgentMail, replyTo: string, ledger?: TokenLedger): boolean
  /** Writes it to disk as it is now. */
  save?(): void
}

/** A message or notification waiting for an agent. */
export interface AgentMail {
  from: string
  text: string
  /** Notifications only. */
  note?: AgentNoteView
  /** Hands a notification on to the main assistant, when the agent has ended without reading it. */
  passOn?(): void
}
