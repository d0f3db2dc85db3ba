import type { RequestUsage } from '../chat/usage'
import type { ContentPart, SignedThinking } from '../models/provider-messages'
import type { AppTier } from '../settings/settings'
import type { DiffRow } from '../workspace'

/** A tool offered to the model: one of ours, or one that the service runs itself, which goes out as it is. */
export type ToolDeclaration = FunctionTool | ServiceTool

export interface FunctionTool {
  type: 'function'
  function: { name: string; description: string; parameters: ToolParameters }
}

/** A JSON Schema of the arguments. Tools of foreign servers may add any keyword. */
export interface ToolParameters {
  type: 'object'
  properties?: Record<string, unknown>
  required?: string[]
  [keyword: string]: unknown
}

export interface ServiceTool {
  type: `web_search_${number}` | `web_fetch_${number}` | `computer_toolset_${number}`
  name?: string
  [field: string]: unknown
}

/** A call the model made. */
export interface ToolCall {
  id: string
  name: string
  /** JSON text as it came: maybe empty, maybe broken. */
  arguments: string
  /** The call's card was shown while the call still streamed in. */
  shown?: boolean
  /** The service's own tool set that the call belongs to. */
  toolset?: string
}

/** What running a call gave. A tool never throws at the model: each failure is a result too. */
export interface ToolResult {
  ok: boolean
  /** What the model reads; a failure begins "Error: " and says what to do instead. */
  text: string
  meta: ToolMeta
  /** The user said no. */
  denied?: boolean
  /** Data URLs of pictures that belong to the answer itself; only the service's own computer tools take them. */
  images?: string[]
  /** Pictures, with words between them, that the model is shown after the step. */
  look?: ContentPart[]
  /** Families of tools that a loaded skill needs, such as "slides". */
  tools?: string[]
  /** The call may have changed what other calls find: the same call as before is worth making again. */
  changed?: boolean
}

/**
 * What a call's card shows. `kind` says which card; the other fields belong to the tool, whose own type describes them.
 * The second half lets such a type pass, which has no room for unknown fields.
 */
export type ToolMeta = { kind: string; error?: string; [field: string]: unknown } | { kind: string; error?: string }

/** One step of the plan that the model keeps for a long task. */
export interface PlanStep {
  step: string
  status: 'pending' | 'in_progress' | 'completed'
}

/** Asks the user before a call goes on. */
export type ApprovalRequest =
  | ReadApproval
  | WriteApproval
  | DeleteApproval
  | CommandApproval
  | McpApproval
  | BrowserApproval
  | ComputerAccessApproval
  | ComputerActionApproval
  | WorkflowApproval
  | MediaApproval
  | BudgetApproval

interface Approval {
  /** The question, in the user's language. */
  title: string
  detail?: string
  /** What "allow for this conversation" covers; without it every request of the same risk. */
  scope?: string
  /** Where that covers more than this request: the scope of all of it. */
  leave?: string
  /** Ask every time: there is no "allow for this conversation". */
  once?: boolean
  /** The scheduled task on whose behalf the turn runs. */
  task?: string
  /** Asked in the middle of the call: a part of its work is done. */
  midway?: true
}

/** Of what may be private: a file with keys, or a page of this computer or its network. */
export interface ReadApproval extends Approval {
  risk: 'read'
}

export interface WriteApproval extends Approval {
  risk: 'write'
  diff?: DiffRow[]
  /** What the file will show to those who read it, where its lines are only the source of that. */
  page?: { html: string; path: string }
  /** What a model will be told later, when nobody may sit by. */
  words?: string
  /** The file is new. */
  created?: boolean
}

export interface DeleteApproval extends Approval {
  risk: 'delete'
}

/** `detail` is the command. */
export interface CommandApproval extends Approval {
  risk: 'command'
  cwd?: string
  /** The part of it that leave for common commands doesn't cover. */
  asksFor?: string
  /** What it also runs, because it lies in the folder. */
  programs?: string[]
  /** Nothing changes by it. */
  onlyLooks?: boolean
}

/** `detail` is the arguments. */
export interface McpApproval extends Approval {
  risk: 'mcp'
  /** The server's name. */
  server: string
}

export interface BrowserApproval extends Approval {
  risk: 'browser'
  /** The site's host. */
  site: string
  /** "send": also whatever else a page or its question may want. */
  kind: 'pay' | 'delete' | 'send'
  /** What the step does, in the words of the model. */
  purpose?: string
  /** The question that the step answers. */
  words?: string
  /** The page with the element ringed. */
  image?: string
}

/** `detail` is the model's reason. */
export interface ComputerAccessApproval extends Approval {
  risk: 'computer'
  kind: 'access'
  apps: AppRequest[]
  /** Apps the model named that are not there. */
  missing?: string[]
}

export interface ComputerActionApproval extends Approval {
  risk: 'computer'
  /** "save": a file that runs when it is opened. "answer": whatever else a dialog asks. */
  kind: 'pay' | 'delete' | 'send' | 'save' | 'answer'
  /** The app's name. */
  site: string
  pay?: boolean
  /** The screen around the target. */
  image?: string
  /** The target on that picture, as fractions of its width and height. */
  mark?: { x: number; y: number }
}

export interface WorkflowApproval extends Approval {
  risk: 'workflow'
  workflow: {
    name: string
    /** May be empty. */
    description: string
    /** Titles. */
    phases: string[]
    /** The whole script. */
    script: string
    /** A stored workflow run by its name: "allow" can be made to last. */
    saved: boolean
    /** The folder it runs in. */
    where?: string
  }
}

/** Many pictures or videos at once. */
export interface MediaApproval extends Approval {
  risk: 'media'
}

/** The task has used up its tokens. */
export interface BudgetApproval extends Approval {
  risk: 'budget'
}

/** An app that the model wants to use. */
export interface AppRequest {
  key: string
  name: string
  /** Its program file. */
  exe: string
  /** Suggested by the program; the user sets the real one. */
  tier: AppTier
  icon?: string
  running: boolean
}

/** "session" allows and remembers the scope for the conversation, or for the scheduled task. */
export type ApprovalDecision = 'allow' | 'session' | 'deny'

/** What the user set on the card besides the decision. An app left out is not allowed. */
export interface ApprovalExtra {
  apps?: { key: string; tier: AppTier }[]
}

/** What one model call has brought so far. It is filled while the answer streams, so it also tells what a failed call had. */
export interface StepResult {
  /** The answer without its thinking, media replaced by links to the stored copies. */
  content: string
  reasoning: string
  /** The field in which the thinking came, if it had one. Some services want it back there, and know no other. */
  reasoningField?: 'reasoning_content' | 'reasoning'
  toolCalls: ToolCall[]
  /** Something of this call has reached the user: it can't be repeated silently any more. */
  emitted: boolean
  /** The start of the response as received, for the log. */
  raw: string
  /** When the service last sent anything. */
  heardAt?: number
  /** Characters of tool arguments, for the estimate when the service counts no tokens. */
  argChars: number
  usage?: RequestUsage
  /** The service's reason for stopping: "stop", "length", "tool_calls", "content_filter", "pause" and others. */
  finish?: string
  /** See `AssistantMessage._blocks`. */
  blocks?: Record<string, unknown>[]
  signed?: SignedThinking
  /** Tools that the service ran by itself. */
  serverTools?: string[]
}
