import type { AgentNote, AgentNoteView } from '../../shared/agents'
import type { ChatRequest } from '../../shared/chat/chat'
import type { PdfFile } from '../../shared/slides/jobs'
import type { WebPage } from '../../shared/workspace'
import type { AnswerMedia, LocalModels } from '../models'
import type { MediaFacts, Program, Stores } from '../shell'
import type { Generation } from './generation'
import type { Approvals } from './requests/approvals'
import type { ConversationTurns } from './requests/conversation-turns'
import type { LiveReplies } from './requests/live-replies'
import type { PageWork } from './requests/page-work'
import type { SteerQueue } from './requests/steering'
import type { UndoneWork } from './requests/undone-work'
import type { ChatLists } from './state/chat-lists'
import type { TurnStart } from './state/turn-course'
import type { ToolFamily } from './tool-family'
import type { TokenLedger, Turn } from './turn'

/** What other areas bring to turns. Its code is read at the first one. */
export interface TurnAreas {
  /** The tool table, in the order in which the model reads it. */
  families: readonly ToolFamily[]
  generation: Generation
  /** Counted from 1. */
  drawPdfPage(file: PdfFile, page: number, signal: AbortSignal): Promise<{ png: Uint8Array; pages: number }>
}

/** What all turns work with. */
export interface Engine extends IdleEngine, TurnAreas {}

/** What is there before the first turn. Put together once, when the program starts. */
export interface IdleEngine {
  program: Stores & Pick<Program, 'platform'>
  approvals: Approvals
  replies: LiveReplies
  pageWork: PageWork
  steering: SteerQueue
  turns: ConversationTurns
  undone: UndoneWork
  lists: ChatLists
  /** Keeps the media that come inside answers; one for each turn. */
  openMedia(signal: AbortSignal, service: string): TurnMedia
  runTurn(start: TurnStart): Promise<void>
  notes: AgentNotes
  local: LocalModels
  /** Keeps a page that a model service has read, so that what the model quotes can be found on it. */
  keepPage(page: WebPage, convId: string): void
}

export interface TurnMedia extends AnswerMedia {
  /** All that was stored since it was last asked. */
  take(): MediaFacts[]
}

/** News from background work, which waits for the main assistant. */
export interface AgentNotes {
  /** What a request has to be told now. */
  take(request: ChatRequest): AgentNote[]
  /** Of the task that a request begins. One for which news has woken the assistant goes on with the task of that news. */
  ledgerOf(request: ChatRequest): TokenLedger
  /** The user wants no more of a task: its news waits for their next message. */
  stopped(task: Pick<Turn, 'convId' | 'ledger'>): void
  /** The request has come to a good end. What one that failed was told, the next one is told again. */
  used(request: ChatRequest): void
  /**
   * Agents or workflows are at work whose results will wake the conversation's assistant; with `all`, so is a command or
   * monitor, which may never end.
   */
  areExpected(convId: string, all?: boolean): boolean
  format(notes: AgentNote[]): string
  view(note: AgentNote): AgentNoteView
}
