import type { AgentCall, AgentMail, AgentStatus } from '../../../shared/agents'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { Turn, TurnAgent } from '../../chat'
import type { SavedAgentRun } from '../../shell'
import type { Stopper } from '../../workspace'
import type { Round } from './round'

/** A sub-agent, fork or teammate at work, held by its conversation's registry. */
export interface AgentRun extends TurnAgent, Readonly<Pick<SavedAgentRun, 'model' | 'startedAt' | 'oneShot'>> {
  /** A teammate that is stopped has left the team. */
  status: AgentStatus
  /** The present one, else the last. */
  round: Round
  /** Of the last round. */
  endedAt?: number | undefined
  /** Its last answer. Empty until its round has ended. */
  report: string
  /** What its report doesn't say: that it may be unfinished, and where its changes are. */
  caveats: string
  /** The reports of its rounds before the last, the newest first. */
  earlier: string[]
  /** It has a report of its last round, but ended before it was done. */
  partial: boolean
  /** A teammate that may only read until its plan is done. */
  planning?: true
  /** To go on from in a further round. */
  history: ProviderMessage[] | null
  inbox: PassedMail[]
  tokens: number
  steps: number
  now: AgentCall | null
  /** One of its calls waits for the user's approval. */
  wait: boolean
  /** Who is told of its end: an agent's id, or "main". */
  replyTo: string
  /** Sends it to the background; present only while its caller waits. */
  detach?(): void
  /** Starts a further round with a message. */
  resume?(mail: PassedMail, replyTo: string): boolean
  /** Stops it between its rounds. A teammate leaves the team. */
  retire?(by: Stopper): void
  /** Keeps it for the time after a restart, with what waits to be read. */
  save?(): void
}

/** The newest first. Once it goes on, they are those of its earlier rounds. */
export function reportsOf({ report, earlier = [] }: Pick<SavedAgentRun, 'report' | 'earlier'>): string[] {
  return report ? [report, ...earlier] : earlier
}

/** It answers once, and has. */
export function isThrough({ oneShot, report }: Pick<SavedAgentRun, 'oneShot' | 'report'>): boolean {
  return oneShot && report !== ''
}

export interface PassedMail extends AgentMail {
  /** In which it was written, unless the user wrote it. */
  turn?: Turn
  /** Hands a notification on to the main assistant, when the agent has ended without reading it. */
  passOn?(): void
}
