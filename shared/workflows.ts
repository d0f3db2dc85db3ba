import type { AgentCall } from './agents'
import type { ReplyTarget } from './chat/reply-target'
import type { ApprovalRequest, PlanStep } from './tools/tool'

export type WorkflowStatus = 'running' | 'paused' | 'done' | 'failed' | 'stopped'

/** What the user can do to a run; the last two to one of its agents. */
export type WorkflowAction = 'pause' | 'resume' | 'stop' | 'stop-agent' | 'restart-agent'

/** A workflow run as the window shows it. */
export interface WorkflowRunView {
  id: string
  convId: string
  name: string
  description: string
  status: WorkflowStatus
  startedAt: number
  endedAt?: number
  tokens: number
  /** How many there are; how many of them work or wait follows. */
  agents: number
  running: number
  queued: number
  phases: WorkflowPhaseView[]
  /** The latest lines. */
  logs: string[]
  asks: WorkflowAsk[]
  /** Many agents or tokens: the user is warned. */
  large?: true
  /** Shortened. */
  result?: string
  error?: string
  scriptPath: string
  /** The message whose tool call started it. */
  at?: ReplyTarget
  callId?: string
  /** The file its script was saved to. */
  saved?: string
  /** The run whose finished agents it took over. */
  relaunchOf?: string
}

/** One phase and how its agents stand. Agents without a phase come first, under an empty title. */
export interface WorkflowPhaseView {
  title: string
  detail?: string
  total: number
  done: number
  running: number
  failed: number
  stopped: number
  tokens: number
}

/** An agent of a workflow that waits for the user's approval. */
export interface WorkflowAsk {
  agent: string
  label: string
  /** The request to answer. */
  rid: string
  callId: string
  /** Of the tool. */
  name: string
  approval: ApprovalRequest
}

/** A run with all of its agents. It is read anew at every piece of news, so long texts come only for what is open. */
export interface WorkflowRunDetail extends WorkflowRunView {
  agentList: WorkflowAgentRow[]
  agent?: WorkflowAgentView
  script?: string
}

/** What of a run is open in the progress dialog. */
export interface OpenWorkflowParts {
  agentId?: string | null
  script?: boolean
}

/** An agent in a list. */
export interface WorkflowAgentRow {
  id: string
  label: string
  /** Empty without one. */
  phase: string
  /** Cached: taken from the relaunched run. */
  status: 'queued' | 'running' | 'done' | 'failed' | 'stopped' | 'cached'
  tokens: number
  startedAt?: number
  endedAt?: number
  /** While it works: its call that waits for the user, else the newest. */
  now?: WorkflowAgentCall
  /** The user has stopped it, and not the whole run. */
  byUser?: true
}

export interface WorkflowAgentView extends Omit<WorkflowAgentRow, 'now' | 'byUser'> {
  /** Order in which the script asked for it. */
  seq: number
  model: string
  type: string
  /** Shortened. */
  prompt: string
  /** The latest. */
  calls: WorkflowAgentCall[]
  plan?: PlanStep[]
  /** Shortened. */
  result?: string
  error?: string
  /** The agent must answer in a given form. */
  schema?: true
}

export interface WorkflowAgentCall extends AgentCall {
  status: 'running' | 'done' | 'error' | 'waiting'
  /** The error's text. */
  result?: string
}

/** Card data of the `workflow` tool. */
export interface WorkflowToolMeta {
  kind: 'workflow'
  name: string
  description?: string
  /** Titles. */
  phases?: string[]
  /** Once started. */
  runId?: string
  status?: WorkflowStatus
  /** How many there were, once ended, and how many of them failed or were stopped; so are the tokens. */
  agents?: number
  failed?: number
  stopped?: number
  tokens?: number
  error?: string
}

/** A workflow script found on disk. */
export interface SavedWorkflow {
  /** Run as "/name". */
  name: string
  description: string
  /** The description in the user's language, when there is one. */
  shown?: string
  /** An open folder's, the user's own, the home folder's, shipped. */
  source: 'project' | 'tavrin' | 'claude' | 'bundled'
  file: string
  /** Titles. */
  phases?: string[]
  whenToUse?: string
  /** Why it can't be run. Such a one is only listed, under the name of its file. */
  problem?: string
}
