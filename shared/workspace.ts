import type { AgentNote } from './agents'
import type { ReplyTarget } from './chat'
import type { ApprovalMode } from './settings'
import type { ApprovalRequest, ToolResult } from './tool'

/** What the chat engine hands to the file tools and `run_command`, built anew for every call. Main process only. */
export interface WorkspaceToolContext {
  roots: string[] // folders this turn may touch; the first is every tool's default
  mode: ApprovalMode // read at this call, so a changed setting counts at once
  commands: boolean // whether commands are allowed at this call
  signal: AbortSignal // aborted with the turn
  backupDir: string
  approve(request: ApprovalRequest): Promise<boolean>
  progress(text: string): void // live output for the call's card
  extract(path: string): Promise<string> // text of a PDF, Word, Excel or PowerPoint file
  free?: string[] // folders where writing and editing never ask: an agent's own memory
  shell(request: ShellRequest): Promise<ToolResult>
}

/** One line of a shown change: unchanged, removed, added, or a note standing for lines left out. */
export interface DiffRow {
  t: ' ' | '-' | '+' | '@'
  s: string
}

export type FileOperation = 'list' | 'read' | 'search' | 'write' | 'edit' | 'move' | 'mkdir' | 'delete'

/** Card data of every file tool. Stored in the conversation, it is also the record that undo and rewind work from. */
export interface FileChangeMeta {
  kind: 'fs'
  op: FileOperation
  path: string // absolute; of a move the source, of a search the folders joined by "; "
  count?: number // entries listed, lines of the file read, or hits
  added?: number // lines
  removed?: number
  diff?: DiffRow[]
  backup?: string // the copy taken before the change
  created?: boolean // write: a new file, not a replaced one; mkdir: the folder was not there before
  at?: number // ms, when the change was made
  after?: string // hash of the file right after write or edit; tells later whether someone else changed it
  to?: string // target of a move
  dir?: true // a folder was deleted
  error?: string
  undone?: boolean // set by the page once the user took the change back
}

/** One change to take back in a rewind: what its card kept, and when it happened. */
export interface RewindEntry {
  op: 'write' | 'edit' | 'move' | 'mkdir' | 'delete'
  path: string
  to?: string
  backup?: string
  created?: true
  after?: string
  dir?: true
  at: number
}

/** What a rewind would do to one path. */
export interface RewindPlanItem {
  path: string
  action: 'remove' | 'restore' | 'move-back' | 'recreate' | 'rmdir'
  from?: string // where a moved item is now
  problem?: string // why this path will be left alone
  changedSince?: boolean // the file differs from what the tools last left
}

export interface RewindResult {
  restored: number // changes put back
  skipped: { path: string; why: string }[]
  undoId?: string // names the state from before the rewind; absent when nothing could be saved
}

/** Card data of `run_command` and `monitor`, while they run and after. */
export interface CommandMeta {
  kind: 'cmd'
  command: string // of a monitor on a socket, its address
  cwd: string // empty when the call failed before it had one
  description?: string // the model's few words for the user
  exitCode?: number | null // null: killed or never started; absent while it runs
  output?: string // the end of the output, without terminal escapes
  bg?: BackgroundState // present once it runs in the background
  monitor?: MonitorState // monitors only
  error?: string
}

export interface BackgroundState {
  id: string // of the shell task
  running: boolean
  startedAt: number
  why: BackgroundReason
  endedAt?: number
  stopped?: boolean
}

/** The model asked for it, the wait ran out, or the user sent the command there. */
export type BackgroundReason = 'asked' | 'timeout' | 'user'

export interface MonitorState {
  events: number // notifications sent to the model
  ws?: string // the socket's address
  expired?: boolean // its time ran out
  tooMany?: boolean // stopped for too many events a minute
}

/** Card data of the check that runs when a turn has changed files. */
export interface VerifyMeta {
  kind: 'verify'
  ok: boolean
  label: string // the outcome in one line
  command?: string // the test command, or the one the model had run itself
  cwd?: string
  exitCode?: number | null
  output?: string
  files?: string[] // checked for syntax, or changed when the model had run the tests itself
  problems?: string[]
  skipped?: boolean // no file could be checked
  error?: string
}

/** A command line to run, after its checks and the user's approval. */
export interface ShellRequest {
  command: string
  cwd: string
  timeoutSec: number // after this the command goes on in the background
  background: boolean // do not wait at all
  description?: string
}

/** What a command or monitor needs to know of the tool call that starts it. Main process only. */
export interface ShellContext {
  convId: string // the request's id when there is no conversation
  callId: string
  parent: string | null // the running sub-agent; null for the main assistant
  depth: number // nesting depth of the caller
  replyTo: string // who is told of its end: a sub-agent's id, or "main"
  at?: ReplyTarget // the message that shows the call
  path: string[] // tool calls from the main turn down to this one
  update(meta: CommandMeta): void // new card data, also after the call has ended
  progress(text: string): void // live output for the card
  deliver(replyTo: string, note: Omit<AgentNote, 'id'>): void
  signal: AbortSignal // aborted with the turn
}

/** A command or monitor of one conversation, in the foreground or the background. Main process only. */
export interface ShellTask {
  id: string
  convId: string
  kind: 'command' | 'monitor'
  label: string
  command: string // of a monitor on a socket, its address
  parent: string | null // the sub-agent that started it; null for the main assistant
  depth: number // one more than its starter's
  replyTo: string // who is told of its end: a sub-agent's id, or "main"
  background: boolean
  quiet: boolean // a foreground command in its first seconds, not listed yet
  status: 'running' | 'done' | 'failed' | 'stopped'
  startedAt: number
  endedAt?: number
  code?: number | null // exit code, or a socket's close code; null when killed
  events: number // notifications a monitor has sent
  read: number // characters of output the model has read so far
  last: string // last line of output or of the latest event
  at?: ReplyTarget
  path: string[] // tool calls from the main turn down to the one that started it
  output(): string // all it has written, without terminal escapes
  stop(): void
  ended: Promise<void>
  detach?(): void // sends it to the background; present only while a foreground command is waited for
  stoppedByUser?: boolean
  stoppedByModel?: boolean // then its end is no news to the model
}

/** A web page or PDF as text. */
export interface WebPage {
  url: string // where the text came from, after redirects when known
  title: string
  text: string
  pdf?: number // pages found; PDFs only
}

export interface SearchHit {
  title: string
  url: string
  snippet: string // may be empty
}

/** Limits of one search, already checked. */
export interface SearchFilters {
  count?: number
  recency?: 'day' | 'week' | 'month' | 'year'
  sites?: string[] // bare domains
  region?: string // two capital letters
}

/** Card data of `web_search`. */
export interface SearchMeta {
  kind: 'search'
  query: string
  results: SearchHit[] // empty on failure
  filters?: SearchFilters
  via?: { engine: string; from: string; why: string } // another engine answered than the chosen one (`from`)
  error?: string
  server?: boolean // searched by the model's provider
}

/** Card data of `fetch_url`. */
export interface FetchMeta {
  kind: 'fetch'
  url: string
  title?: string
  chars?: number // length of the whole page
  pdf?: number // pages
  from?: number // the part given to the model, in characters; absent when it got the whole page
  to?: number
  pages?: [first: number, last: number] // the same part in PDF pages
  digest?: PageDigest
  error?: string
  server?: boolean // read by the model's provider
}

/** What a model on this computer did with the page: it is reading, has taken notes, or failed. */
export type PageDigest =
  | { model: string; reading: true }
  | { model: string; read: number; chars: number } // characters read, and length of the notes
  | { model: string; error: string }

/** Notes that a model on this computer took of a page. */
export interface PageNotes {
  text: string
  read: number // characters of the page it was given
  usage: { input: number; output: number } | null // tokens, when reported
  ms: number
}

/** How a turn's web tools behave; fixed for the whole turn. Main process only. */
export interface WebToolOptions {
  full: boolean // more results, and long pages read on in parts
  pageChars: number // length of one part
  reader?: { model: string; read(page: WebPage, focus: string, signal: AbortSignal): Promise<PageNotes> }
  onMeta(meta: FetchMeta): void // card data while the call still runs
  readDoc?(name: string, bytes: Uint8Array): Promise<string>
}
