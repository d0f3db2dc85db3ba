import type { AgentNoteView } from './agents'
import type { GenInputs, GenJobEvent, GenParams, GenStartEvent, MediaItem } from './generation'
import type { ThinkingFields } from './models/effort'
import type { PowerLimits } from './power'
import type { ApprovalMode } from './settings'
import type { ApprovalRequest, ToolMeta } from './tool'
import type { UsageRecord } from './usage'

/** The answer that a request fills. */
export interface ReplyTarget {
  convId: string
  /** The assistant message. */
  msgId: string
  variantId: string
}

/** All that the main process gets to know about a turn. */
export interface ChatRequest {
  requestId: string
  convId?: string
  /** Absent for a sub-agent, whose events travel inside those of the turn that started it. */
  target?: ReplyTarget
  messages: ProviderMessage[]
  /** The answers that come before this one, by variant id. */
  answersBefore?: string[]

  model: string
  baseURL: string
  /** May be empty. */
  apiKey: string
  providerId?: string
  providerName?: string
  preset?: string
  temperature: number | null
  maxTokens: number | null
  think?: ThinkingFields
  /** The model sees pictures. */
  vision?: boolean

  power?: PowerLimits
  /** Offer the web tools. */
  tools: boolean
  /** Deep research. */
  research?: boolean
  folders: string[]
  memory: boolean
  /** Nor do its agents use the memory folders of their kinds. */
  incognito?: true
  /** Present when a tool server is switched on; `loaded` names the server tools used lately. */
  mcp?: { loaded: string[] }
  skills?: boolean
  /** The conversation's pictures, videos, sounds and subtitles. */
  media?: MediaItem[]
  decks?: DeckRecord[]
  files?: MadeFile[]
  templates?: TemplateRef[]
  pdfs?: PdfEntry[]
  /** The tables and Word files the user sent. */
  tables?: SentFile[]
  documents?: SentFile[]
  /** Present when the messages don't hold all of the chat. */
  earlier?: EarlierPart
  /** The model worked with the computer in one of the last answers. */
  computerUsed?: boolean
  /** The tools called for earlier answers of the conversation. */
  toolsBefore?: string[]
  /** What the model has lately asked for by `more_tools`. */
  needs?: string[]
  /** Every task is done through a workflow. */
  ultracode?: boolean
  /** This one message asked for a workflow. */
  ultracodeAsked?: boolean

  /** A picture to change. */
  edit?: PictureEdit
  /** The generation itself, when the chosen model makes videos instead of text. */
  gen?: DirectGeneration

  /** What the user asked, at most 200 characters: the title of the task in the usage book and after a restart. */
  ask?: string
  /** The interrupted request whose saved progress this turn goes on from. */
  resume?: string
  /** In place of the approval mode of the settings. */
  wsMode?: ApprovalMode
  /** The scheduled task that started the turn. */
  taskId?: string
  /** The prompt on a timer that the turn answers: it waits no longer. */
  cronId?: string
}

/** The part of a chat that the model no longer reads: it is summarised, or there is no room for it. */
export interface EarlierPart {
  /** Id of its last message. */
  upTo: string
  /** Names of what was attached there. */
  files: string[]
  /** The newest long text that the user pasted there. */
  pasted?: string
}

/** A slide deck made in the conversation. */
export interface DeckRecord {
  /** "d" and a number. */
  id: string
  /** Address of its description. */
  spec: string
  /** Address of the PowerPoint file. */
  src?: string
  title: string
  /** How many there are. */
  slides: number
  theme?: string
}

/** A letter, table or other file that was made for the user in the conversation. */
export interface MadeFile {
  /** "w" and a number. */
  id: string
  name: string
  /** Its address. */
  src: string
  /** Address of the text that it was made of. A slide deck's PDF has none. */
  source?: string
}

export interface SentFile {
  /** The file's. */
  name: string
  /** Its address. */
  src: string
}

/** A PowerPoint file the user sent, to be used as a template. */
export interface TemplateRef {
  /** "t" and a number. */
  id: string
  /** Address of the stored file. */
  ref: string
  name: string
}

/** A PDF the user sent. */
export interface PdfEntry {
  /** "f" and a number. */
  id: string
  /** Address of the stored file. */
  ref: string
  name: string
  pages?: number
}

/** Addresses of the picture and, when only a part may change, of its mask. */
export interface PictureEdit {
  image: string
  mask?: string
  prompt: string
}

export interface DirectGeneration extends Required<GenInputs> {
  prompt: string
  params: GenParams
  /** 1 to 4. */
  count: number
}

/**
 * One message as OpenAI-style services take it. Fields that begin with an underscore are notes to ourselves: they are
 * left out when a request body is written.
 */
export type ProviderMessage = SystemMessage | UserMessage | AssistantMessage | ToolMessage

export interface SystemMessage {
  role: 'system'
  content: string | ContentPart[]
}

export interface UserMessage {
  role: 'user'
  content: string | ContentPart[]
  /** Written by the program: never to be taken for the user's words. */
  _tavrin?: boolean
}

export interface AssistantMessage {
  role: 'assistant'
  /** Null when the model only called tools. */
  content: string | ContentPart[] | null
  tool_calls?: ProviderToolCall[]
  reasoning_content?: string
  /** The same as `reasoning_content`, for services that call it so. */
  reasoning?: string
  /** The answer's blocks as a Messages service sent them. It wants them back unchanged. */
  _blocks?: Record<string, unknown>[]
  _signed?: SignedThinking
}

/** What a chat-completions service sent with its calls. It refuses the next step without them; others know no use for them. */
export interface SignedThinking {
  /** The service and model that sent them, by `hostModelKey`. */
  by: string
  /** The message's `reasoning_details`. */
  details: Record<string, unknown>[]
  /** The `extra_content` of calls. */
  extras: { callId: string; content: unknown }[]
}

export interface ProviderToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
  /** The service's own tool set that the call belongs to. */
  _toolset?: string
}

export interface ToolMessage {
  role: 'tool'
  tool_call_id: string
  content: string | ContentPart[]
  /** Data URLs of pictures that belong to the result. */
  _images?: string[]
  _toolset?: string
  /** The call failed. Set only with `_toolset`. */
  _error?: boolean
}

/**
 * A piece of a message. Media are attachment addresses when a page sends them; the main process puts `data:` URLs in
 * their place.
 */
export type ContentPart = (
  | { type: 'text'; text: string; cache_control?: { type: 'ephemeral' } }
  | { type: 'image_url'; image_url: { url: string } }
  | { type: 'video_url'; video_url: { url: string } }
  | { type: 'input_audio'; input_audio: { data: string; format: string } }
  | { type: 'file'; file: { filename: string; file_data: string } }
) &
  ContentNotes

export function textPart(text: string): ContentPart {
  return { type: 'text', text }
}

export function isPicturePart(part: ContentPart): boolean {
  return part.type === 'image_url'
}

interface ContentNotes {
  /** The file's name, to tell a model that can't read it what was there. */
  _name?: string
  /** The address of the stored file whose data this holds. */
  _file?: string
  /** Shrink the picture to this longest side, in pixels. */
  _thumb?: number
  /** Added by the program: never to be taken for what the user said or sent. */
  _tavrin?: boolean
  /** Not sent; records which stored video the text and stills before it describe. */
  _ref?: boolean
  /** A screenshot of computer use; old ones are thinned out. */
  _screen?: boolean
  /** Shown to check a slide deck. A deck is made over and over until it is right; only its newest pictures stay. */
  _deck?: boolean
}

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
  /** A remark in the user's language. `cut`: the answer ended at its length limit. */
  | { type: 'notice'; message: string; cut?: true }
  /** The service takes no thinking effort. */
  | { type: 'effort_rejected' }
  /** The service named the real size of the model's context window. */
  | { type: 'context_learned'; tokens: number }
  /** Of one more model request. */
  | { type: 'usage'; usage: RequestUsage }
  | { type: 'context'; context: ContextUsage }
  /** A second one for the same id only replaces the arguments, which are JSON text and may still be incomplete. */
  | { type: 'tool_start'; id: string; name: string; args: string }
  /** All arguments so far. */
  | { type: 'tool_args'; id: string; args: string }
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
  | { type: 'done' }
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
  | 'retry'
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

/** What one model request used. */
export type RequestUsage = Pick<
  UsageRecord,
  | 'input'
  | 'output'
  | 'cached'
  | 'reasoning'
  | 'cacheWrite'
  | 'searches'
  | 'estimated'
  | 'images'
  | 'videos'
  | 'videoSec'
  | 'audioSec'
>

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
