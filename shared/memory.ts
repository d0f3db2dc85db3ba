/** What Tavrin remembers of its user: a few Markdown files with one fact in each line, and how they change. */
import type { OneShotRequest } from './channels/chat'

/** Who the user is. */
export const profilePath = '/profile.md'
/** How the user wants answers and work. */
export const preferencesPath = '/preferences.md'
/** A model gets these with every question; the other files when they matter. */
export const corePaths: readonly string[] = [profilePath, preferencesPath]

export interface MemoryFile {
  /** One of the core paths, or "/topics/<name>.md", "/people/<name>.md", "/projects/<name>.md". */
  path: string
  /** One line on what it covers; may be empty. */
  description: string
  body: string
  /** Another one whenever the text is. */
  version: string
  updatedAt: number
  /** How many facts. */
  lines: number
}

export interface ChangeOrigin {
  /** The user in the settings, the model in a chat, or learning and tidying. */
  by: 'user' | 'model' | 'auto'
  convId?: string
  convTitle?: string
  /** When the user said it. Absent: just now. 0: it says nothing new. */
  saidAt?: number
}

export interface MemoryChange extends ChangeOrigin {
  id: string
  t: number
  /** Empty when all of memory was cleared. */
  path: string
  op: 'add' | 'replace' | 'remove' | 'write' | 'delete' | 'tidy' | 'undo' | 'clear'
  /** Lines of the body. */
  added: string[]
  removed: string[]
  /** Of tidying: the facts before and after. */
  counts?: [number, number]
  undone?: boolean
}

export interface MemoryListing {
  files: MemoryFile[]
  /** Newest first. */
  changes: MemoryChange[]
  dir: string
}

export type UndoResult = { ok: true } | { ok: false; message: string }

/** Names a model in a single question to it. */
export type ModelCallFields = Pick<OneShotRequest, 'baseURL' | 'apiKey' | 'model' | 'providerId' | 'providerName'>

/** The part of a conversation that has not been learned from yet. */
export interface LearnJob {
  convId: string
  /** Empty where it may tell of what memory must not know. */
  convTitle: string
  /** When the conversation was last spoken in. */
  saidAt: number
  /** Oldest first. */
  messages: { role: 'user' | 'assistant'; text: string; at: number }[]
  /** The user asked for it. */
  explicit: boolean
  model: ModelCallFields
  /** Asked in turn when one fails. */
  fallbacks: ModelCallFields[]
}

export interface FailedModel {
  model: string
  error: string
}

export interface LearnResult {
  changes: MemoryChange[]
  /** Whose answer was used. */
  model?: string
  failed?: FailedModel[]
  /** Why changes that the model wanted were refused. */
  refused?: string[]
  /**
   * The user had said nothing, no model gave an answer that could be read, memory has no room for what it said, or the
   * user wants nothing remembered of the chat any more.
   */
  skipped?: 'nothing' | 'unreadable' | 'full' | 'refused'
}

/** How the last learning went. */
export interface LearnReport {
  at: number
  ok: boolean
  convId?: string
  convTitle?: string
  /** Whose answer was used, or the last one that failed. */
  model: string
  /** Numbers of lines. */
  added?: number
  removed?: number
  /** Models that were tried before that one. */
  failed?: FailedModel[]
  error?: string
}

export interface TidyRequest {
  /** None: the files that are due. */
  paths?: string[]
  model: ModelCallFields
}

export interface TidyResult {
  changes: MemoryChange[]
  /** Files that the model was given. */
  checked: number
  /** Files whose rewrite would have lost too much, or could not be read. */
  rejected: number
  /** The last failure of asking or writing. */
  error?: string
}

/** A file with fewer facts has nothing to merge. */
export const fewestFactsToTidy = 2
