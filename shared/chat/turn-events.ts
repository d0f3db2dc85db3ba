import type { AgentNoteView } from '../agents'
import type { ApprovalRequest, ToolMeta } from '../tools/tool'
import type { GenJobEvent, GenStartEvent } from './generation'
import type { ReplyTarget } from './reply-target'
import type { RequestUsage } from './usage'

/** An event as pages receive it. */
export type ChatEvent = ChatEventEnvelope & TimedEvent

/** With the time when it happened: a page that was reloaded hears of it later. What a page tells itself happens now. */
export type TimedEvent = TurnEvent & { at?: number | undefined }

export interface ChatEventEnvelope {
  requestId: string
  /** Counts from 1, so that a reloaded page can skip what the replay already told it. */
  seq: number
  /** Set on what background work sends after the turn has ended: where it belongs. */
  late?: ReplyTarget
}

/** What the user adds while a turn runs. */
export interface SteerMessage {
  id: string
  text: string
}

/** What a running turn tells. Exactly one of `done`, `error` and `aborted` ends it. */
export type TurnEvent =
  | { type: 'text'; delta: string }
  | { type: 'reasoning'; delta: string }
  /** The last `length` characters were thinking, not an answer. */
  | { type: 'retro_reasoning'; length: number }
  /** Takes this text back from the end of the answer. */
  | { type: 'retract'; text: string }
  | ProgressEvent
  /**
   * A remark in the user's language. `cut`: the answer ended at a length limit. `unmet`: it tells that something wasn't
   * done, or got lost.
   */
  | { type: 'notice'; message: string; cut?: true; unmet?: true }
  /** The task has used up its steps, and gets none but its answer: it may not be done. */
  | { type: 'capped'; steps: number }
  /** The service takes no thinking effort. */
  | { type: 'effort_rejected' }
  /** The service named the real size of the model's context window. */
  | { type: 'context_learned'; tokens: number }
  /** The service named all depths to which the model can think, in its own words and lowest first. */
  | { type: 'efforts_learned'; levels: string[] }
  /** Of one more model request. */
  | { type: 'usage'; usage: RequestUsage }
  | { type: 'context'; context: ContextUsage }
  /** A call starts twice: when it is written, and when it runs. The arguments are JSON text and may still be incomplete. */
  | { type: 'tool_start'; id: string; name: string; args: string }
  /** All arguments so far. `queued`: the call begins, with one more `tool_start`, when those before it have ended. */
  | { type: 'tool_args'; id: string; args: string; queued?: true }
  /** More live output. */
  | { type: 'tool_output'; id: string; text: string }
  /** New card data, also after the call's end. */
  | { type: 'tool_update'; id: string; meta: ToolMeta }
  /** New card data; counts only while the call runs. */
  | { type: 'tool_meta'; id: string; meta: ToolMeta }
  | { type: 'tool_wait'; id: string; approval: ApprovalRequest }
  | { type: 'tool_resume'; id: string }
  | { type: 'tool_end'; id: string; ok: boolean; meta: ToolMeta; denied?: boolean }
  /** A message was taken into the running turn; `from` names the sender when it isn't the user. */
  | { type: 'steer'; id: string; text: string; from?: string }
  | AgentEvent
  /** News from background work was handed to the model. */
  | { type: 'agent_note'; notes: AgentNoteView[] }
  | GenStartEvent
  | GenJobEvent
  | ({ type: 'error' } & ChatErrorInfo)
  /** `awaits`: agents or a workflow of it, or a scheduled task's command, go on, and the conversation takes up their results. */
  | { type: 'done'; awaits?: true }
  | { type: 'aborted' }

/** The answer's one status line; each replaces the one before. */
export interface ProgressEvent {
  type: 'progress'
  label: string
  /** When the wait began. */
  since?: number
  /** When it ended, if it has. */
  until?: number
  stage?: ProgressStage
  /** Milliseconds that the wait took last time. */
  eta?: number
  /** Longer advice. */
  hint?: string
  /** 0 to 100. */
  pct?: number
}

export type ProgressStage =
  | 'mcp'
  /** The answer doesn't go on for now. It ends with the next piece of it. */
  | 'stalled'
  /** A sub-agent waits for its place, then starts. */
  | 'queue'
  | 'start'
  /** A model on this computer gets ready. */
  | 'load'
  | 'kilnor-start'
  | 'kilnor-load'
  | 'ready'

/** One event of a sub-agent's own turn. */
export interface AgentEvent {
  type: 'agent'
  /** The `agent` tool call whose card shows the sub-agent. */
  id: string
  /** Request id of the sub-agent's current round; approvals are answered under it. */
  rid: string
  event: TurnEvent | ResumedEvent
  model?: string
}

/** A message brought a sub-agent back that had finished. */
export interface ResumedEvent {
  type: 'resumed'
  /** The new round's request id. */
  rid: string
  text: string
  from: string
}

/** How full the context window is after a step, in tokens. */
export interface ContextUsage {
  used: number
  /** 0 when unknown. */
  window: number
  parts: { system: number; tools: number; media: number; messages: number }
  /** Counted from the characters: the service gave no number. */
  estimated: boolean
}

/** Why a turn failed. Pages offer a way out by the kind: sign in, recharge, change the model, try again. */
export interface ChatErrorInfo {
  kind: ChatErrorKind
  /** In the user's language. */
  message: string
  /** Technical text, may be empty. */
  detail: string
  /** The service's own number for the failed task. */
  taskId?: string
  /** See `GenJob`. */
  unfetched?: boolean
}

export type ChatErrorKind =
  /** The model can't see pictures. */
  | 'vision'
  /** A request with pictures was refused, and nothing says why. */
  | 'pictures'
  /** More than the model can read at once. */
  | 'context'
  /** Blocked by the service's content policy. */
  | 'filter'
  /** The Tavrin account: signed out, out of credit. */
  | 'signin'
  | 'recharge'
  /** The computer has too little for this model. */
  | 'memory'
  /** No such model. */
  | 'model'
  /** The model is there, but not for this account, or not now. */
  | 'closed'
  | 'quota'
  | 'balance'
  /** Wrong or missing key. */
  | 'auth'
  /** A setting is missing or wrong. */
  | 'config'
  | 'server'
  | 'network'
  /** Nothing came back. */
  | 'empty'
  | 'other'
