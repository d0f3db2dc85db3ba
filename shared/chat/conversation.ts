import type { AgentNoteView } from '../agents'
import { randomId } from '../basics/random-id'
import type { VideoFacts } from '../media/media-item'
import type { EffortLevel } from '../models/effort'
import type { ModelRef } from '../models/providers'
import type { PowerMode } from '../settings/power'
import type { ApprovalMode } from '../settings/settings'
import { translate } from '../texts/translate'
import type { ApprovalRequest, ToolMeta } from '../tools/tool'
import type { GenParamKey, GenParams, GenPart, VideoSpecParam } from './generation'
import type { ChatErrorKind, ContextUsage, ProgressEvent } from './turn-events'
import type { RequestUsage } from './usage'

/**
 * A chat, stored whole as one JSON file. Older versions wrote such files too: a field marked optional may be missing,
 * and then means nothing, no or none. Times are milliseconds since the epoch.
 */
export interface Conversation {
  id: string
  title: string
  createdAt: number
  /** Last change to the list of messages; the sidebar sorts by it. Events of a running answer don't count. */
  updatedAt: number
  /** Sent messages and their answers in turn. */
  messages: Message[]
  modelRef: ModelRef
  /** Folders opened here. Only those that the settings still allow take effect. */
  folders: string[]
  projectId?: string
  pinned?: boolean
  /** A reminder came while it wasn't open. */
  unseen?: boolean
  /** Incognito: no memory in requests, nothing learned from this chat. */
  noMemory?: true
  /** Memory was off when something was said here: the title may tell of it. */
  memoryWasOff?: true
  /** Absent: the provider's default. */
  power?: PowerMode
  /** Deep research is on. */
  research?: true
  /** Every task is done through a workflow. */
  ultracode?: true
  /** The title was given on purpose: automatic titles keep away. */
  titleLocked?: true
  /** An automatic title was made, or none is wanted. */
  titled?: true
  scheduled?: ScheduledOrigin
  summary?: RunningSummary
  folds?: MessageFold[]
  /** Memory has learned from every message up to and including this one. */
  learnedUpTo?: string
  /** The chat's own system prompt. No screen edits it; a file that holds one is honoured. */
  systemPrompt?: string
  laterMessages?: LaterMessage[]
}

/** Of a role that only a later version knows. No page shows it. */
export interface LaterMessage {
  message: unknown
  /** The id of the one before it. Absent: it is the first. */
  after?: string | undefined
}

/** The scheduled task whose run opened a conversation. */
export interface ScheduledOrigin {
  taskId: string
  name: string
}

/** What lists show of a conversation without reading its file. */
export type ConversationIndexEntry = Pick<
  Conversation,
  'id' | 'title' | 'createdAt' | 'updatedAt' | 'pinned' | 'unseen' | 'projectId' | 'scheduled'
>

/** Numbers over all conversations for the profile card. */
export interface ConversationStats {
  conversations: number
  userMessages: number
  /** Every variant of every answer. */
  replies: number
  /** When the first conversation began; null without any. */
  firstAt: number | null
  /** Messages sent per local day, "YYYY-MM-DD". */
  days: Record<string, number>
}

export type Message = SentMessage | AnswerMessage

/** What the user sent, or what a timer or a sub-agent's news sent in the user's place. */
export interface SentMessage {
  id: string
  role: 'user'
  createdAt: number
  text: string
  attachments?: Attachment[]
  /** Sent by a timer, not typed. */
  scheduled?: MessageTimer
  /** The user wrote the ultracode keyword in this message. */
  ultracode?: true
  /** Its other versions, each with all that followed it, in the order of their making. They have the same attachments. */
  versions?: Message[][]
  /** How many of them are older than this one. */
  version?: number
  /** Notes for the model on what was done for good, such as a booking, in answers that a rewind has cut here. */
  doneBefore?: string[]
  /** Carries news from background agents, commands and monitors. */
  notice?: { kind: 'agents'; items: AgentNoteView[] }
}

/** The timer behind a message. */
export interface MessageTimer {
  kind: 'loop' | 'cron' | 'reminder' | 'wakeup' | 'task'
  /** Of the loop, cron or scheduled task; "loop" for a loop without one. */
  id: string
  label: string
  /** What it is about, for the user. The message itself is what the model is told. */
  title?: string | undefined
  /** The mode of the task, or of the work that set the timer, where it had one of its own. */
  wsMode?: ApprovalMode | undefined
}

/** The model's answer, in as many variants as were asked for. */
export interface AnswerMessage {
  id: string
  role: 'assistant'
  createdAt: number
  /** Never empty. */
  variants: MessageVariant[]
  /** Index of the variant shown; read it through `activeVariant`. */
  active?: number
}

/** One answer: what the model said and did, in order. */
export interface MessageVariant {
  /** For a sub-agent's work the id of its run. */
  id: string
  /** The request that fills it; set for sub-agents, whose approvals are answered under it. */
  rid?: string
  model: string
  /** The provider's name at that time. */
  providerName: string
  parts: MessagePart[]
  status: 'streaming' | 'done' | 'error' | 'stopped'
  createdAt: number
  finishedAt?: number
  usage?: VariantUsage
  /** How full the context window was after the last step. */
  context?: ContextUsage
  /** The one status line while the answer is made. */
  progress?: Omit<ProgressEvent, 'type'>
  /** Remarks added on the way. */
  notices?: string[]
  /** It ended at a length limit, before its end. */
  cut?: true
  /** One of the remarks tells that something wasn't done, or got lost. */
  unmet?: true
  /** It had to end after so many steps: the task may not be done. */
  capped?: number
  error?: string
  /** "config" when no usable model or key was there to begin with. */
  errorKind?: ChatErrorKind | 'config'
  errorDetail?: string
  /** The service's own number for the failed task. */
  errorTaskId?: string
  /** Thinking effort sent along; removed when the service refused it. */
  effort?: EffortLevel
  /** Made in deep research. */
  research?: true
  /** Memory was on when it was asked for, and until its end. Earlier versions didn't note it. */
  memory?: boolean
  /** The program stopped while this was being written. */
  interrupted?: true
}

/** What an answer used, summed over its requests and sub-agents. Counts of media are absent when zero. */
export type VariantUsage = Omit<RequestUsage, 'cacheWrite' | 'searches'>

export type MessagePart = TextPart | ReasoningPart | ToolPart | GenPart | SteerPart | NotePart | AskPart | ResumePart

export interface TextPart {
  type: 'text'
  text: string
}

export interface ReasoningPart {
  type: 'reasoning'
  text: string
  startedAt: number
  /** Absent while the model still thinks. */
  endedAt?: number
}

/** One tool call; its id is unique within the variant. */
export interface ToolPart {
  type: 'tool'
  id: string
  name: string
  /** JSON text; incomplete while it still streams in. */
  args: string
  /** "waiting" is for the user's approval, or without one for the calls before it, see `isQueued`. */
  status: 'running' | 'waiting' | 'done' | 'error' | 'denied'
  startedAt: number
  endedAt?: number
  /** What the call's card shows. The shape belongs to the tool; read it through `toolMeta`. */
  meta?: ToolMeta
  /** Live output while the call runs. */
  output?: string
  /** What the user is asked; kept when the answer was no. */
  approval?: ApprovalRequest
  /** The work of the sub-agent that this call started. */
  sub?: MessageVariant
}

/** A message taken into a running answer. */
export interface SteerPart {
  type: 'steer'
  id: string
  text: string
  at: number
  /** The sender when it wasn't the user. */
  from?: string
  /** The message woke a sub-agent that had finished. */
  resume?: boolean
}

/** News from background work that was handed to the model on the way. */
export interface NotePart {
  type: 'note'
  id: string
  items: AgentNoteView[]
  at: number
}

/** Asks for the settings that a video still lacks. */
export interface AskPart {
  type: 'ask'
  id: string
  kind: 'video'
  model: string
  prompt: string
  /** Addresses of the reference media. */
  images: string[]
  videos: string[]
  audios: string[]
  /** Chosen so far. */
  values: GenParams
  missing: GenParamKey[]
  params: VideoSpecParam[]
  /** The ratio may follow the picture. */
  adaptive: boolean
  state: 'waiting' | 'answered'
}

/** Where an interrupted answer was taken up again. */
export interface ResumePart {
  type: 'resume'
  at: number
  /** Its request had failed. Otherwise, the program had ended. */
  failed?: true
  /** The model writes its last words again: of the parts before this one, only so many stay once it has begun to. */
  keeps?: number
}

/** A file sent with a message. */
export interface Attachment {
  id: string
  kind: 'image' | 'video' | 'audio' | 'file'
  name: string
  mime: string
  /** Bytes. */
  size: number
  /** Name in the attachment store; see `attachmentUrl`. */
  file?: string
  /** Text found in a document. */
  text?: string
  /** The text was too long and is cut. */
  truncated?: boolean
  /** Pages of a PDF, slides of a deck, pieces in which a model can read a long picture. */
  pages?: number
  facts?: VideoFacts
  /** A mark-and-edit request sends the picture to change and a copy with the marks painted on. */
  edit?: 'source' | 'marked'
  /** Stored name of the mask that goes with the picture to change. */
  mask?: string
}

/** Stands in for the oldest messages in requests once a chat grows long. */
export interface RunningSummary {
  /** The last message it covers. */
  upTo: string
  text: string
  /** Messages covered. */
  count: number
  at: number
  model: string
  /** Written by the small model on this computer. */
  local?: boolean
  /** The one made before it. It counts again where the last message of this one is not shown. */
  before?: RunningSummary
}

/** A run of messages that the user replaced by a summary. */
export interface MessageFold {
  id: string
  /** First and last message replaced. */
  from: string
  to: string
  text: string
  /** Messages replaced. */
  count: number
  at: number
  model: string
  /** What the user wanted the summary to keep in mind. */
  note?: string
}

/** The title a new conversation has until a better one is made. */
export function firstTitle(text: string, attachments: Attachment[] = []): string {
  const title = text.trim().split(/\r?\n/, 1)[0] || attachments[0]?.name || translate('新对话')
  return shortTitle(title)
}

/** Cut after a word, where there is one that ends late enough. */
export function shortTitle(title: string): string {
  if (!/^.{41}/su.test(title)) return title
  return `${title.match(/^(?:.{24,39}(?=\s)|.{39})/su)?.[0].trimEnd()}…`
}

export function newSentMessage(
  content: Omit<SentMessage, 'id' | 'role' | 'createdAt'>,
  createdAt = Date.now(),
): SentMessage {
  return { id: randomId(16), role: 'user', createdAt, ...content }
}

/** An empty answer, ready to be filled by the named model. */
export function newAnswerMessage(model: string, providerName: string, createdAt = Date.now()) {
  const variants: [MessageVariant] = [newVariant(model, providerName, createdAt)]
  return { id: randomId(16), role: 'assistant', createdAt, variants, active: 0 } satisfies AnswerMessage
}

export function newVariant(model: string, providerName: string, createdAt = Date.now()): MessageVariant {
  return { id: randomId(12), model, providerName, parts: [], status: 'streaming', createdAt }
}

/** The messages of a conversation with those of all versions that aren't shown. */
export function allMessages(messages: Message[]): Message[] {
  return messages.flatMap(message =>
    message.role === 'user' && message.versions ? [...message.versions.flatMap(allMessages), message] : message,
  )
}

/** `at`: when it was said, or begun. */
export type Spoken = { at: number } & ({ role: 'user'; text: string } | { role: 'assistant'; parts: MessagePart[] })

/** Who speaks in a message: what the user has added to a running answer counts like a sent message. It ends with an answer. */
export function spokenIn(message: Message): Spoken[] {
  if (message.role === 'user') return [{ role: 'user', text: message.text, at: message.createdAt }]
  const said: Spoken[] = []
  const shown = activeVariant(message)
  let [at, parts]: [number, MessagePart[]] = [shown?.createdAt ?? message.createdAt, []]
  for (const part of shown?.parts ?? []) {
    if (part.type === 'steer' && !part.from) {
      said.push({ role: 'assistant', parts, at }, { role: 'user', text: part.text, at: part.at })
      at = part.at
      parts = []
    } else parts.push(part)
  }
  return [...said, { role: 'assistant', parts, at }]
}

/** What the user reads of a message. Of one that a timer sent, that is what it is about, not what the model is told. */
export function wordsShown({ text, scheduled }: SentMessage): string {
  return scheduled?.title ?? text
}

/** The message as it is shown now. */
export function withoutVersions(message: Message): Message {
  if (message.role === 'assistant') return message
  const { versions, version, ...shown } = message
  return shown
}

/** The variant shown. Stored files may lack the index or point past the end. */
export function activeVariant(message: AnswerMessage): MessageVariant | undefined {
  return message.variants[message.active ?? 0] ?? message.variants[0]
}

/** The call is written, and begins when those before it have ended. */
export function isQueued(part: MessagePart): boolean {
  return part.type === 'tool' && part.status === 'waiting' && !part.approval
}

/** The card data of a call, when it is of the kind that the caller's type describes. */
export function toolMeta<Meta extends ToolMeta>(part: ToolPart, kind: Meta['kind']): Meta | undefined {
  return part.meta?.kind === kind ? (part.meta as Meta) : undefined
}

/** Adds what one more request used. */
export function addUsage(sum: VariantUsage | undefined, more: Partial<VariantUsage>): VariantUsage {
  const total = (key: UsageCount) => (sum?.[key] ?? 0) + (more[key] ?? 0)
  const usage: VariantUsage = {
    input: total('input'),
    output: total('output'),
    cached: total('cached'),
    reasoning: total('reasoning'),
  }
  if (sum?.estimated || more.estimated) usage.estimated = true
  for (const key of mediaCounts) if (total(key)) usage[key] = total(key)
  return usage
}

const mediaCounts = ['images', 'videos', 'videoSec', 'audioSec'] as const
type UsageCount = Exclude<keyof VariantUsage, 'estimated'>

export function conversationSummaryOf(conversation: Conversation): ConversationIndexEntry {
  const { id, title, createdAt, updatedAt, pinned, unseen, projectId, scheduled } = conversation
  const rare = { ...(unseen && { unseen }), ...(scheduled && { scheduled }) }
  return { id, title, createdAt, updatedAt, pinned, projectId, ...rare }
}

/** The address under which pages, messages and tools know a stored attachment. */
export function attachmentUrl(file: string): string {
  return `zivel-file://att/${file}`
}

/** Before the name of what the user sent, where the model is to read it: an open folder may have another of that name. */
export const sentFolder = 'sent/'

const hour = 3_600_000

/** What was written while the computer's clock ran ahead stands below today's chats: else it would stay above all for good. */
export function newestFirst(entries: Iterable<ConversationIndexEntry>, now = Date.now()): ConversationIndexEntry[] {
  const today = new Date(now).setHours(0, 0, 0, 0)
  const placeOf = ({ updatedAt }: ConversationIndexEntry) => (updatedAt > now + hour ? today : updatedAt)
  return [...entries].sort((one, other) => placeOf(other) - placeOf(one) || other.updatedAt - one.updatedAt)
}
