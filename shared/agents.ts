import type { ReplyTarget } from './chat/reply-target'
import type { EffortLevel } from './models/effort'

/** Where a sub-agent stands. Teammates are idle between rounds; a waiting one has handed work to agents of its own. */
export type AgentStatus = 'queued' | 'running' | 'waiting' | 'idle' | 'done' | 'failed' | 'stopped'

/** Or waiting to be. */
export function isAtWork({ status }: { status: AgentStatus }): boolean {
  return status === 'queued' || status === 'running' || status === 'waiting'
}

/** A sub-agent, fork or teammate as the window shows it. */
export interface AgentView {
  id: string
  /** To message it by; a teammate's name on the team. */
  name?: string
  label: string
  /** Name of its kind, or "fork". */
  type: string
  /** Tells it apart from a shell task. */
  task?: undefined
  /** 1 when the main assistant started it. */
  depth: number
  /** The agent that started it. */
  parent: string | null
  model: string
  background: boolean
  status: AgentStatus
  startedAt: number
  endedAt?: number
  /** Input and output so far. */
  tokens: number
  /** Tool calls so far. */
  steps: number
  /** While a tool runs. */
  now?: AgentCall
  /** The message it works for. */
  at?: ReplyTarget
  /** Tool calls from the main assistant's down to the one that started it. */
  path: string[]
  teammate?: true
  /** A teammate that may only read until its plan is done. */
  planning?: true
  /** One of the agent's calls waits for the user's approval. */
  wait?: true
}

/** A tool call in progress. */
export interface AgentCall {
  name: string
  /** Shortened. */
  args: string
}

/** A background command or monitor, listed among the agents. */
export interface ShellTaskView {
  id: string
  label: string
  type: 'command' | 'monitor'
  task: 'command' | 'monitor'
  depth: number
  /** The agent that started it. */
  parent: string | null
  model: ''
  background: boolean
  status: 'running' | 'done' | 'failed' | 'stopped'
  startedAt: number
  endedAt?: number
  tokens: 0
  steps: 0
  at?: ReplyTarget
  path: string[]
  /** Shortened. */
  command: string
  /** Last line of output. */
  last?: string
  /** Exit code; null when killed. */
  code?: number | null
  /** Notifications sent; monitors only. */
  events?: number
}

/** Everything that works for a conversation besides its main request: agents first, then commands and monitors. */
export interface AgentsState {
  convId: string
  list: (AgentView | ShellTaskView)[]
}

/** News from background work for the main assistant or a running sub-agent. */
export interface AgentNote {
  id: string
  /** The agent, command, monitor or workflow run it is about. */
  agent: string
  /** The answer in which that began, by its variant id. */
  at?: string
  label: string
  kind: 'done' | 'failed' | 'stopped' | 'event' | 'idle' | 'plan' | 'shutdown' | 'message'
  /** Absent for sub-agents and teammates. */
  task?: 'command' | 'monitor' | 'workflow'
  /** Exit code of a command or monitor. */
  code?: number | null
  /** What the model reads. */
  text: string
  teammate?: true
  /** A sub-agent has a report but was not done; a workflow has a result, though some of its agents failed or were cut off. */
  partial?: true
}

/** A note as the page shows it: its text only for a monitor's event, and then just the first line. */
export type AgentNoteView = Omit<AgentNote, 'id' | 'at' | 'text'> & { text?: string }

/** A message or notification waiting for an agent. */
export interface AgentMail {
  from: string
  text: string
  /** Notifications only. */
  note?: AgentNoteView
}

/** Card data of the tools that start, message, stop and read agents. */
export interface AgentToolMeta {
  kind: 'agent'
  /** Label of the run, or who was addressed. */
  name: string
  /** The started run; its kind and model follow. */
  id?: string
  type?: string
  model?: string
  background?: true
  teammate?: true
  /** The report was cut short by an error or by a limit to its steps, tokens or length. */
  partial?: true
  error?: string
}

/** A kind of sub-agent: built in, or read from a definition file. */
export interface AgentKind {
  name: string
  /** Tells the model what it is for. */
  description: string
  /** Built in, an open folder's, the user's own, the home folder's. */
  source: 'builtin' | 'project' | 'tavrin' | 'claude'
  file?: string
  /** The agent's own instructions. */
  prompt: string
  /** As written in the file; absent: every tool of the turn. */
  tools?: string[]
  /** Kinds it may start; absent: any. */
  spawn?: string[]
  disallowed?: string[]
  /** An id or part of one. */
  model?: string
  /** A missing preferred model is no news. */
  softModel?: boolean
  effort?: EffortLevel
  /** Steps of one run. */
  maxTurns?: number
  /** Put into its first message. */
  skills?: string[]
  background?: boolean
  color?: string
  /** Absent: all. */
  mcpServers?: string[]
  /** The agent keeps a memory folder of this scope. */
  memory?: 'user' | 'project' | 'local'
  /** The agent works in a git worktree of its own. */
  isolation?: 'worktree'
  readOnly?: boolean
  /** The agent does not get the folders' instruction files. */
  omitInstructions?: boolean
  /** Listed, but never used. */
  error?: 'reserved name' | 'no description' | 'no name' | 'same name'
}

/** A kind as the settings page lists and edits it. */
export type AgentKindEntry = Pick<AgentKind, 'name' | 'source'> &
  Partial<
    Pick<
      AgentKind,
      | 'description'
      | 'file'
      | 'tools'
      | 'model'
      | 'effort'
      | 'maxTurns'
      | 'background'
      | 'color'
      | 'readOnly'
      | 'memory'
      | 'isolation'
      | 'prompt'
      | 'error'
    >
  >

/** What the editor sends of a kind. Without a file, it is a new one. */
export type AgentKindDraft = Omit<AgentKindEntry, 'source' | 'readOnly' | 'error'>

/** One item of the task list that a team shares. */
export interface TeamTask {
  /** "1", "2", … */
  id: string
  subject: string
  description: string
  /** What is being done while it is in progress. */
  activeForm?: string
  status: 'pending' | 'in_progress' | 'completed'
  /** Tasks that wait for this one; mirrors their blockedBy. */
  blocks: string[]
  /** Tasks this one waits for. */
  blockedBy: string[]
  metadata?: Record<string, unknown>
  /** "lead" or a teammate's name. */
  owner?: string
  createdBy: string
  /** The answer in which it was planned, by its variant id. */
  at?: string
  createdAt: number
  updatedAt: number
}

export interface TeamTasksState {
  convId: string
  tasks: TeamTask[]
}

/** Card data of the team task tools. */
export interface TeamTaskMeta {
  kind: 'team-task'
  op: 'create' | 'update' | 'list' | 'get'
  id?: string
  subject?: string
  status?: TeamTask['status'] | 'deleted'
  owner?: string
  error?: string
}
