import { sizeText } from './basics/format'
import { wordsTold } from './basics/word-count'
import { translate } from './texts/translate'

/** What a project tells assistants that work in it. The first file that says something counts. */
export const projectInstructionFiles = ['AGENTS.md', 'ORVA.md', 'CLAUDE.md', '.github/copilot-instructions.md']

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
  /** Absolute; of a move the source, of a search the folders joined by "; ". */
  path: string
  /** Only what the user sent was read, nothing in a folder. */
  sent?: true
  /** What was read lies in another file, such as an archive. */
  inner?: true
  /** Entries listed, lines of the file read, or hits. */
  count?: number
  /** Lines added. */
  added?: number
  removed?: number
  diff?: DiffRow[]
  /** Of a file that is no text, in bytes. */
  size?: number
  /** Of a PDF that was written, which only older chats have. */
  pages?: number
  /** Of a text document. */
  words?: number | undefined
  /** The copy taken before the change. */
  backup?: string
  /** Write: a new file, not a replaced one; mkdir: the folder was not there before. */
  created?: boolean
  /** Of a new file or a move: proof that it was made here. */
  mark?: string
  /** When the change was made. */
  at?: number
  /** Hash of the file right after write or edit; tells later whether someone else changed it. */
  after?: string
  /** Target of a move. */
  to?: string
  /** The outermost folder that had to be made for it. */
  newFolder?: string
  /** The file that was changed, where the path was a link to it. */
  real?: string
  /** A folder was deleted. */
  dir?: true
  error?: string
  /** Set by the page once the user took the change back. */
  undone?: boolean
  undoneAt?: number
  /** Hash of the file until then, as `after`. The model can bring that back. */
  replaced?: string
}

/** How much a change has written. */
export function extentText({ added = 0, removed = 0, size, pages, words }: Partial<FileChangeMeta>): string {
  const lines = size === undefined ? translate('+{0} −{1} 行', added, removed) : sizeText(size)
  return (pages ? translate('{0} 页', pages) : lines) + wordsTold(words)
}

/** One change of the user's files that can be taken back. */
export interface RewindEntry {
  op: 'write' | 'edit' | 'move' | 'mkdir' | 'delete'
  path: string
  to?: string
  /** The file that was changed, where the path was a link to it. */
  real?: string
  backup?: string
  created?: true
  after?: string
  mark?: string
  dir?: true
  /** The outermost folder that had to be made for it. */
  newFolder?: string
  at: number
  /** A command has only given it a free name: no list shows that. */
  unlisted?: true
  /** A move that isn't taken back. Earlier changes are, where the file lies since. */
  stays?: true
  /** When the user took it back. With an older copy, an edit is not to come back. */
  undoneAt?: number
}

export interface PutBackOptions {
  /** Nothing is touched. The answer tells what would be changed or skipped. */
  look?: boolean
  /** Paths that the user lets go, though somebody has worked there since. */
  agreed?: string[]
  /** An edit is taken back by itself while what it wrote still stands. */
  alone?: boolean
  /** How long the changes took, in milliseconds. The user may have saved meanwhile. */
  took?: number
}

export interface PutBackResult {
  /** Where somebody has worked since. When there are any, nothing was touched. */
  changedSince: string[]
  /** What is as it was before the changes. */
  done: UndonePath[]
  skipped: { path: string; why: string }[]
  /** What was done, to be taken back in the same way. */
  opposite: RewindEntry[]
}

export interface UndonePath {
  path: string
  /** Hash of what the file held until now. */
  replaced?: string
  /** Where that is kept. */
  copy?: string
  /** It lies in the trash, too. */
  trashed?: true
  /** Only the edit itself went, and later changes stay. */
  alone?: true
  /** Later changes went, too. */
  later?: true
}

/** Card data of `run_command` and `monitor`, while they run and after. */
export interface CommandMeta {
  kind: 'cmd'
  /** Of a monitor on a socket, its address. */
  command: string
  /** Empty when the call failed before it had one. */
  cwd: string
  /** The model's few words for the user. */
  description?: string
  /** The files that its line has overwritten, each with the copy taken before, or moved. In older chats also what was made. */
  changes?: RewindEntry[]
  /** Set by the page once the user took all of these changes back. */
  undone?: boolean
  /** Null: killed or never started; absent while it runs. */
  exitCode?: number | null
  /** The end of the output, without terminal escapes. */
  output?: string
  /** Present once it runs in the background. */
  bg?: BackgroundState
  /** Monitors only. */
  monitor?: MonitorState
  error?: string
}

export interface BackgroundState {
  /** Of the shell task. */
  id: string
  running: boolean
  startedAt: number
  why: BackgroundReason
  endedAt?: number
  stopped?: boolean
}

/** The model asked for it, the wait ran out, only what the command had started was left, or the user sent it there. */
export type BackgroundReason = 'asked' | 'timeout' | 'left' | 'user'

export interface MonitorState {
  /** Notifications sent to the model. */
  events: number
  /** The socket's address. */
  ws?: string
  /** The monitor's time ran out. */
  expired?: boolean
  /** Stopped for too many events a minute. */
  tooMany?: boolean
}

/** Card data of the check that runs when a turn has changed files. */
export interface VerifyMeta {
  kind: 'verify'
  ok: boolean
  /** The outcome in one line. */
  label: string
  /** The test command, or the one the model had run itself. */
  command?: string
  cwd?: string
  exitCode?: number | null
  output?: string
  /** Checked for syntax, or changed when the model had run the tests itself. */
  files?: string[]
  problems?: string[]
  /** No file could be checked. */
  skipped?: boolean
  /** The tests have failed in the same way before. */
  known?: boolean
  error?: string
}

/** A web page or PDF as text. */
export interface WebPage {
  /** Where the text came from, after redirects when known. */
  url: string
  title: string
  text: string
  /** Pages found; PDFs only. */
  pdf?: number
  /** The site answered with an error, which may be over in a moment. */
  failed?: true
  /** Whose answers it was made of, when it was read. */
  sources?: { address: string; from?: string }[]
}

export interface SearchHit {
  title: string
  url: string
  /** May be empty. */
  snippet: string
}

/** Limits of one search, already checked. */
export interface SearchFilters {
  count?: number
  recency?: 'day' | 'week' | 'month' | 'year'
  /** Bare domains. */
  sites?: string[]
  /** Two capital letters. */
  region?: string
}

/** Card data of `web_search`. */
export interface SearchMeta {
  kind: 'search'
  query: string
  /** Empty on failure. */
  results: SearchHit[]
  filters?: SearchFilters
  /** Another engine answered than the chosen one (`from`). */
  via?: { engine: string; from: string; why: string }
  error?: string
  /** Searched by the model's provider. */
  server?: boolean
}

/** Card data of `fetch_url`. */
export interface FetchMeta {
  kind: 'fetch'
  url: string
  title?: string
  /** Length of the whole page. */
  chars?: number
  /** Pages of a PDF. */
  pdf?: number
  /** The part given to the model, in characters; absent when it got the whole page. */
  from?: number
  to?: number
  /** The part given to the model, in PDF pages. */
  pages?: [first: number, last: number]
  digest?: PageDigest
  error?: string
  /** Read by the model's provider. */
  server?: boolean
}

/** What a model on this computer did with the page: it is reading, has taken notes, or failed. */
export type PageDigest =
  | { model: string; reading: true }
  | { model: string; read: number; chars: number } // characters read, and length of the notes
  | { model: string; error: string }

/** A second checkout of a repository, in which an agent works by itself. */
export interface Worktree {
  /** The repository's top folder. */
  top: string
  dir: string
  /** The worktree's own branch. */
  branch: string
  /** The commit on which the branch begins. */
  base: string
  /** What agents have written there by their file tools, or named in a report. It is work also where git ignores it. */
  made?: string[]
}
