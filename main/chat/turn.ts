import type { AgentKind, AgentMail } from '../../shared/agents'
import type { ChatRequest } from '../../shared/chat/chat'
import type { TurnEvent } from '../../shared/chat/turn-events'
import type { UsageFeature } from '../../shared/chat/usage'
import type { MediaIndex, VideoFacts } from '../../shared/media/media-item'
import type { ProviderMessage } from '../../shared/models/provider-messages'
import type { ApiFormat } from '../../shared/models/providers'
import type { Settings } from '../../shared/settings/settings'
import type { Terms } from '../../shared/tools/leave'
import type { PlanStep, ToolDeclaration, ToolMeta } from '../../shared/tools/tool'
import type { OwnStep } from '../../shared/tools/tool-facts'
import type { Worktree } from '../../shared/workspace'
import type { SavedAgentRun } from '../shell'
import type { ToolCard } from './tool-family'

/** A turn as the tools see it: what they decide by, and what it does for them. */
export interface Turn {
  readonly request: ChatRequest
  /** Under this key an area keeps what belongs to a conversation: its id, or the request's when there is none. */
  readonly convId: string
  /** Aborted when the user stops the turn. */
  readonly signal: AbortSignal
  /** As they are at this moment. */
  readonly settings: Settings
  /** By what the turn guesses which tools it needs: see `taskWords`. */
  readonly question: string
  /** Only what the user wrote in their last message, without the files that they sent with it. */
  readonly words: string
  /** The open folders that may be used; the first is every tool's default. */
  readonly roots: readonly string[]
  /** The model runs on this computer. Our own engine doesn't count. */
  readonly isLocal: boolean
  /** The model runs in Ollama. */
  readonly isOllama: boolean
  /** The language that the service speaks. */
  readonly style: ApiFormat
  readonly reading: ReadingSizes
  /** Present in a turn inside another one. */
  readonly sub: SubRun | null
  /** False for sub-agents that may only look. */
  readonly mayChange: boolean
  /** The conversation's media; tools add what they make. */
  readonly media: MediaIndex
  /** Families that a loaded skill asks for, such as "slides", whatever the user's words say. */
  readonly needs: ReadonlySet<string>
  /** What the model has been sent so far. */
  readonly messages: readonly ProviderMessage[]
  /** The checklist that the model keeps. */
  plan: PlanStep[]
  /** Where requests made for the turn are booked. */
  readonly account: { taskId: string; feature: UsageFeature }
  /** Of the task that it works for at this moment. */
  readonly ledger: TokenLedger
  emit(event: TurnEvent): void
  /** As if the user had pressed stop: ends this turn and those that it works for, up to the main request. */
  stop(): void
  /**
   * Takes what only one of a conversation's agents can use at a time, until this turn ends. Null when granted; else the
   * words that name the holder, for the model.
   */
  claimResource(resource: SharedResource): string | null
  /** Offers more tools from the next step on. A tool of the same name is replaced. */
  addTools(tools: ToolDeclaration[]): void
  /** Adds to the system message from the next step on. */
  addGuidance(text: string): void
  /** A card for something that the program does by itself, such as a check. */
  openCard(name: OwnStep, args: Record<string, unknown>, among?: AgentSteps): OwnCard
  /** The text of a PDF, Word, Excel or PowerPoint file, read by the window. */
  readDocument(name: string, bytes: Uint8Array): Promise<string>
  readDocumentFile(path: string): Promise<string>
  /** Frames, length and sound of a stored video, looked at by the window. */
  videoFacts(src: string): Promise<VideoFacts | null>
  /**
   * Runs another turn inside this one. It resolves when that turn has ended; how, its events tell. What it calls counts
   * as done by this one, so the answer may speak of it.
   */
  runNested(nested: NestedTurn): Promise<void>
}

export type SharedResource = 'computer' | 'browser'

/** How much of a page or result the model gets at once. */
export interface ReadingSizes {
  /** Long texts are read on in parts, and more is searched. */
  full: boolean
  /** Characters of one part of a page. */
  pageChars: number
  /** Characters of a tool server's answer. */
  resultChars: number
}

/** Those of an agent whose own turn has not begun yet. */
export interface AgentSteps extends Pick<NestedTurn, 'signal' | 'emit'> {
  requestId: string
}

export interface OwnCard extends ToolCard {
  end(ok: boolean, meta: ToolMeta, denied?: boolean): void
}

export interface NestedTurn {
  request: ChatRequest
  signal: AbortSignal
  emit(event: TurnEvent): void
  /** Aborts the signal, on the user's behalf. */
  stop(): void
  sub: SubRun
}

/** What a turn inside another turn carries besides its request. */
export interface SubRun {
  /** The task in the usage book that its requests count towards. */
  taskId: string
  index: MediaIndex
  agent: TurnAgent
  /** The kind of agent. */
  def: AgentKind
  /** Which tools it sees and may call. `server`: the tool server that the tool comes from. */
  allows(tool: string, server?: string): boolean
  /** It may only look and has to hand in a plan. */
  planning?: boolean
  /** It has answered. Something may still have it go on. */
  answered(): void
  /** Takes the messages before and after every step, and at the end with the answer. */
  keep(messages: ProviderMessage[]): void
  /** Takes them where a main turn would save its progress. `now`: what is lost would be done, or paid for, once more. */
  save?(messages: ProviderMessage[], now: boolean): void
  /** In place of the request's folders. */
  roots?: string[]
  /** Folders where its file tools never ask. */
  free?: string[]
  /** Where it works, when not in the user's own files. */
  worktree?: Worktree | undefined
  /** Only for agents of a workflow. */
  workflow?: WorkflowAnswer
  /** Set by a tool: the turn ends after the current step. */
  end?: boolean
}

type AgentFacts = 'id' | 'convId' | 'name' | 'label' | 'type' | 'depth' | 'parent' | 'at' | 'path' | 'teammate'

/** An agent as the turn in which it works sees it. */
export interface TurnAgent extends Readonly<Pick<SavedAgentRun, AgentFacts>> {
  /** Those of its caller. They become narrower when work on narrower ones tells it what to do. */
  terms: Terms
  /** Of the task that it works for: whoever has last told it what to do pays for it. */
  ledger: TokenLedger
  /** Its caller does not wait. */
  background: boolean
  /** Read before its next step. */
  inbox: AgentMail[]
  /** `plan`: handed in by a teammate that plans first. */
  round: { plan: string | undefined; end(reason: 'limit' | 'tokens' | 'shutdown'): void }
  /** The lead has asked it to leave, and it has not answered yet. */
  shutdownAsked?: true
}

/** How an agent of a workflow hands back its result. */
export interface WorkflowAnswer {
  /** JSON Schema of the result; without one its last text counts. */
  schema?: Record<string, unknown>
  /** Results that did not match. */
  tries: number
  /** Reminders to hand one back. */
  nudges: number
  value?: unknown
  /** Why there is no value. */
  error?: string
}

/**
 * What a task has used and may use, in tokens. A message of the user begins a task, and so does each round of a timer; all
 * that follows from it has the same ledger: agents and what they write to each other, workflows, and the turns for which
 * their news wakes the assistant.
 */
export interface TokenLedger {
  spent: number
  /** 0: not known yet. */
  limit: number
  /** The user is asked for more, or has refused it. Undefined: the question was taken back. */
  more?: Promise<boolean | undefined> | undefined
  /** A reminder has begun it. */
  fromReminder?: true
}
