import type { ProviderMessage, ReplyTarget } from './chat'
import type { ApprovalRequest, PlanStep } from './tool'

/** Where a sub-agent stands. Teammates are idle between rounds; a waiting one has handed work to agents of its own. */
export type AgentStatus = 'queued' | 'running' | 'waiting' | 'idle' | 'done' | 'failed' | 'stopped'

/** A sub-agent, fork or teammate as the window shows it. */
export interface AgentView {
  id: string
  name?: string // to message it by; a teammate's name on the team
  label: string
  type: string // name of its kind, or "fork"
  task?: undefined // tells it apart from a shell task
  depth: number // 1 when the main assistant started it
  parent: string | null // the agent that started it
  model: string
  background: boolean
  status: AgentStatus
  startedAt: number
  endedAt?: number
  tokens: number // input and output so far
  steps: number // tool calls so far
  now?: AgentCall // while a tool runs
  at?: ReplyTarget // the message it works for
  path: string[] // tool calls from the main assistant's down to the one that started it
  teammate?: true
  planning?: true // a teammate that may only read until its plan is done
  wait?: true // one of its calls waits for the user's approval
}

/** A tool call in progress. */
export interface AgentCall {
  name: string
  args: string // shortened
}

/** A background command or monitor, listed among the agents. */
export interface ShellTaskView {
  id: string
  label: string
  type: 'command' | 'monitor'
  task: 'command' | 'monitor'
  depth: number
  parent: string | null // the agent that started it
  model: ''
  background: boolean
  status: 'running' | 'done' | 'failed' | 'stopped'
  startedAt: number
  endedAt?: number
  tokens: 0
  steps: 0
  at?: ReplyTarget
  path: string[]
  command: string // shortened
  last?: string // last line of output
  code?: number | null // exit code; null when killed
  events?: number // notifications sent; monitors only
}

/** Everything that works for a conversation besides its main request: agents first, then commands and monitors. */
export interface AgentsState {
  convId: string
  list: (AgentView | ShellTaskView)[]
}

/** News from background work for the main assistant or a running sub-agent. */
export interface AgentNote {
  id: string
  agent: string // the agent, command, monitor or workflow run it is about
  label: string
  kind: 'done' | 'failed' | 'stopped' | 'event' | 'idle' | 'plan' | 'shutdown' | 'message'
  task?: 'command' | 'monitor' | 'workflow' // absent for sub-agents and teammates
  code?: number | null // exit code of a command or monitor
  text: string // what the model reads
  teammate?: true
}

/** A note as the page shows it: its text only for a monitor's event, and then just the first line. */
export type AgentNoteView = Omit<AgentNote, 'id' | 'text'> & { text?: string }

/** Card data of the tools that start, message, stop and read agents. */
export interface AgentToolMeta {
  kind: 'agent'
  name: string // label of the run, or who was addressed
  id?: string // this and the next two: only for a started run
  type?: string
  model?: string
  background?: true
  teammate?: true
  partial?: true // the report was cut short by the step limit
  error?: string
}

/** A kind of sub-agent: built in, or read from a definition file. */
export interface AgentKind {
  name: string
  description: string // tells the model what it is for
  source: 'builtin' | 'project' | 'tavrin' | 'claude' // built in, an open folder's, the user's own, the home folder's
  file?: string
  prompt: string // its own instructions
  tools?: string[] // as written in the file; absent: every tool of the turn
  spawn?: string[] // kinds it may start; absent: any
  disallowed?: string[]
  model?: string // an id or part of one
  softModel?: boolean // a missing preferred model is no news
  effort?: 'none' | 'low' | 'medium' | 'high' | 'xhigh' | 'max'
  maxTurns?: number // steps of one run
  skills?: string[] // put into its first message
  background?: boolean
  color?: string
  mcpServers?: string[] // absent: all
  memory?: 'user' | 'project' | 'local' // it keeps a memory folder of this scope
  isolation?: 'worktree' // it works in a git worktree of its own
  readOnly?: boolean
  omitInstructions?: boolean // it does not get the folders' instruction files
  error?: 'reserved name' | 'no description' | 'no name' // listed, but never used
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

/** A sub-agent, fork or teammate at work, held by its conversation's registry. Main process only. */
export interface AgentRun {
  id: string
  convId: string // the request's id when there is no conversation
  name?: string
  label: string
  type: string // name of its kind, or "fork"
  depth: number // the main assistant has 0
  parent: string | null // the agent that started it
  model: string
  providerName: string
  background: boolean // its caller does not wait
  status: AgentStatus
  startedAt: number
  endedAt?: number // of the last round
  ac: AbortController // of the current round
  history: ProviderMessage[] | null // to go on from in a further round
  report: string // its last answer
  inbox: AgentMail[] // read before its next step
  tokens: number
  steps: number
  now: AgentCall | null
  wait: boolean // one of its calls waits for the user's approval
  waits: number // sub-agents of its own that it waits for
  at?: ReplyTarget
  path: string[] // tool calls from the main assistant's down to the one that started it
  oneShot: boolean // it answers once and cannot go on
  replyTo: string // who is told of its end: an agent's id, or "main"
  teammate?: true
  planning?: true
  planned?: string // a plan handed in, until the lead is told
  capped?: boolean // the last round stopped at its step limit
  gone?: boolean // it has left the team
  shuttingDown?: boolean // it leaves when this round ends
  shutdownAsked?: { id: string; reason: string } // the lead's request, not answered yet
  interrupted?: boolean // the user ended a teammate's round, not the teammate
  stoppedByUser?: boolean
  stoppedByModel?: boolean // then its end is no news to the model
  detach?(): void // sends it to the background; present only while its caller waits
  resume?(text: string, from: string, replyTo: string): boolean // starts a further round with a message
}

/** A message or notification waiting for an agent. */
export interface AgentMail {
  from: string
  text: string
  note?: AgentNoteView // notifications only
}

/** What is kept of a run, so that a message can wake it after a restart. */
export interface SavedAgentRun
  extends Pick<
    AgentRun,
    | 'id'
    | 'convId'
    | 'name'
    | 'label'
    | 'type'
    | 'depth'
    | 'parent'
    | 'model'
    | 'status'
    | 'startedAt'
    | 'endedAt'
    | 'report'
    | 'path'
    | 'at'
    | 'oneShot'
    | 'stoppedByUser'
    | 'teammate'
  > {
  call: string // the tool call that started it
  history?: ProviderMessage[] | null // left out of the short file that lists are made from
}

/** One item of the task list that a team shares. */
export interface TeamTask {
  id: string // "1", "2", …
  subject: string
  description: string
  activeForm?: string // what is being done while it is in progress
  status: 'pending' | 'in_progress' | 'completed'
  blocks: string[] // tasks that wait for this one; mirrors their blockedBy
  blockedBy: string[] // tasks this one waits for
  metadata?: Record<string, unknown>
  owner?: string // "lead" or a teammate's name
  createdBy: string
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
  agents: number // this and the next two are counts
  running: number
  queued: number
  phases: WorkflowPhaseView[]
  logs: string[] // the latest lines
  asks: WorkflowAsk[]
  large?: true // many agents or tokens: the user is warned
  result?: string // shortened
  error?: string
  scriptPath: string
  at?: ReplyTarget // the message whose tool call started it
  callId?: string
  saved?: string // the file its script was saved to
  relaunchOf?: string // the run whose finished agents it took over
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
  rid: string // the request to answer
  callId: string
  name: string // of the tool
  approval: ApprovalRequest
}

/** A run with its script and every agent, read when the user opens it. */
export interface WorkflowRunDetail extends WorkflowRunView {
  script: string
  agentList: WorkflowAgentView[]
}

export interface WorkflowAgentView {
  id: string
  seq: number // order in which the script asked for it
  label: string
  phase: string // empty without one
  status: 'queued' | 'running' | 'done' | 'failed' | 'stopped' | 'cached' // cached: taken from the relaunched run
  model: string
  type: string
  tokens: number
  startedAt?: number
  endedAt?: number
  prompt: string // shortened
  calls: WorkflowAgentCall[] // the latest
  plan?: PlanStep[]
  result?: string // shortened
  error?: string
  schema?: true // it must answer in a given form
}

export interface WorkflowAgentCall extends AgentCall {
  status: 'running' | 'done' | 'error' | 'waiting'
  result?: string // the error's text
}

/** Card data of the `workflow` tool. */
export interface WorkflowToolMeta {
  kind: 'workflow'
  name: string
  description?: string
  phases?: string[] // titles
  runId?: string // once started
  status?: WorkflowStatus
  agents?: number // this and the next: once ended
  tokens?: number
  error?: string
}

/** A workflow script found on disk. */
export interface SavedWorkflow {
  name: string // run as "/name"
  description: string
  shown?: string // the description in the user's language, when there is one
  source: 'project' | 'tavrin' | 'claude' | 'bundled' // an open folder's, the user's own, the home folder's, shipped
  file: string
  phases?: string[] // titles
  whenToUse?: string
}
