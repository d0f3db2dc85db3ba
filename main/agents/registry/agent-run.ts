import type { AgentCall, AgentNoteView, AgentStatus } from '../../../shared/agents'
import type { ProviderMessage } from '../../../shared/chat'
import type { Terms } from '../../../shared/leave'
import type { TokenLedger } from '../../chat'
import type { SavedAgentRun } from '../../shell'
import type { Stopper } from '../../workspace'
import type { Round } from './round'

/** What an agent is from its first round to its last. */
type AgentFacts = Pick<
  SavedAgentRun,
  | 'id'
  | 'convId'
  | 'name'
  | 'label'
  | 'type'
  | 'depth'
  | 'parent'
  | 'model'
  | 'startedAt'
  | 'at'
  | 'path'
  | 'oneShot'
  | 'teammate'
>

/** A sub-agent, fork or teammate at work, held by its conversation's registry. */
export interface AgentRun extends Readonly<AgentFacts> {
  /** A teammate that is stopped has left the team. */
  status: AgentStatus
  /** The present one, else the last. */
  round: Round
  /** Of the last round. */
  endedAt?: number | undefined
  /** Its last answer. */
  report: string
  /** A teammate that may only read until its plan is done. */
  planning?: true
  /** Those of its caller. They become narrower when work on narrower ones tells it what to do. */
  terms: Terms
  /** Its caller does not wait. */
  background: boolean
  /** To go on from in a further round. */
  history: ProviderMessage[] | null
  /** Read before its next step. */
  inbox: AgentMail[]
  tokens: number
  steps: number
  now: AgentCall | null
  /** One of its calls waits for the user's approval. */
  wait: boolean
  /** Who is told of its end: an agent's id, or "main". */
  replyTo: string
  /** The lead has asked it to leave, and it has not answered yet. */
  shutdownAsked?: true
  /** Sends it to the background; present only while its caller waits. */
  detach?(): void
  /** Starts a further round with a message. It spends from the ledger of the task that sends it, or has one of its own. */
  resume?(mail: AgentMail, replyTo: string, ledger?: TokenLedger): boolean
  /** Stops it between its rounds. A teammate leaves the team. */
  retire?(by: Stopper): void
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
