import type { AccountView } from '../../shared/account/account'
import type { AgentsState, TeamTask } from '../../shared/agents'
import type { BrowserTabState } from '../../shared/browser'
import type { AppInfo } from '../../shared/channels/application'
import type { ResumableTask } from '../../shared/channels/chat'
import type { Attachment, Conversation, ConversationIndexEntry } from '../../shared/chat/conversation'
import type { SteerMessage } from '../../shared/chat/turn-events'
import type { McpServerState } from '../../shared/mcp/mcp'
import type { KilnorState } from '../../shared/models/kilnor'
import type { LocalModelStatus } from '../../shared/models/local-models'
import type { ModelRef } from '../../shared/models/providers'
import type { ConversationCrons, ScheduledTask } from '../../shared/schedule'
import type { PowerMode } from '../../shared/settings/power'
import type { Settings } from '../../shared/settings/settings'
import type { UpdateState } from '../../shared/updates'
import type { WorkflowRunView } from '../../shared/workflows'
import type { RewindEntry } from '../../shared/workspace'

/** By conversation id, unless a comment says otherwise. */
type By<Value> = Record<string, Value>

/** All that the main window knows. Records are never changed in place, so that views can compare them by identity. */
export interface RendererState {
  /** Settings and conversations are loaded. */
  ready: boolean
  info: AppInfo | null
  settings: Settings | null

  /** Newest first. */
  convs: ConversationIndexEntry[]
  /** Conversations loaded so far. */
  cache: By<Conversation>
  /** Null while a new chat is drafted. */
  currentId: string | null
  /** Pictures, videos and sounds of the web that the user has had it load. */
  fromWeb: ReadonlySet<string>
  /** Request id of the turn that runs. */
  streaming: By<string>
  /** Sent into the running turn, not taken in yet. */
  steerQueue: By<SteerMessage[]>
  /** The running summary is being extended. */
  compacting: By<true>
  /** The user has asked for a summary, from a message on or up to one. */
  summarizing: By<'from' | 'upto'>
  /** Interrupted answers that can go on, by variant id. */
  resumable: Record<string, ResumableTask>
  /** The one rewind that can still be undone. */
  lastRewind: Rewind | null

  /** What a new chat starts with. */
  draftModel: ModelRef | null
  draftProject: string | null
  draftFolders: string[]
  draftNoMemory: boolean
  /** Its first message stands in the box. */
  draftWritten: boolean
  /** Stored files that go with what is written and not sent, in any chat. */
  draftFiles: readonly string[]
  /** Null: the default. */
  draftPower: PowerMode | null
  draftResearch: boolean
  draftUltracode: boolean
  /** They wait for the message box to take them. */
  composerFills: readonly ComposerFill[]

  agentsLive: By<AgentsState['list']>
  teamTasks: By<TeamTask[]>
  /** Workflows by run id. */
  workflows: Record<string, WorkflowRunView>
  browserTabs: By<BrowserTabState>
  crons: By<ConversationCrons>
  schedTasks: ScheduledTask[] | null
  /** The user's MCP servers by id. */
  mcp: Record<string, McpServerState>
  /** Local models by address of the service and model; see `cachedLocalStatus`. */
  localModels: Record<string, LocalModelStatus>
  kilnor: KilnorState | null
  update: UpdateState | null
  /** What the last update brought. It outlasts the note in the sidebar. */
  lastUpdatedNote: UpdateState['updated'] | null
  account: AccountView | null

  /** Raised whenever memory files may have changed. */
  memoryRev: number
  /** Raised after every attempt to learn. */
  learnRev: number
  learning: By<true>
  tidying: boolean

  dark: boolean
  sidebarOpen: boolean
  /** The window leaves no room for the sidebar beside the chat, or beside the chat and the side panel. */
  narrowPanel: boolean
  /** The side panel shows one of these three. */
  artifactId: string | null
  preview: PreviewTarget | null
  browserOpen: boolean

  settingsTab: string | null
  paletteOpen: boolean
  profileOpen: boolean
  projectEditor: { id: string | null } | null
  /** Id of the conversation. */
  summaryOpen: string | null
  foldOpen: { convId: string; id: string } | null
  rewind: { convId: string; msgId: string | null } | null
  /** Without `edit` the list, else the editor of a task or of a new one. */
  schedulesOpen: { edit?: string } | null
  /** Without a run, the list. */
  workflowsOpen: { runId: string | null } | null
  /** A card to open and scroll to, for a moment: the calls down to it, and the message that holds them. */
  focusAgent: { path: string[]; msgId?: string } | null
  /** Address of the picture. */
  viewer: string | null
  editor: PictureToEdit | null
  confirm: ConfirmRequest | null
  toasts: Toast[]
}

/** Content for the composer from elsewhere. */
export interface ComposerFill {
  convId: string
  text: string
  atts: Attachment[]
  /**
   * It stands before what is written, and in place of what the last such fill had put there, unless the user has changed
   * that. Else the text is added on a new line.
   */
  replace: boolean
  /** It comes with a rewind or its undo. What an earlier rewind has cut stands nowhere else, and makes way for no other. */
  cut?: boolean
}

/** A file of a message, or one of an open folder, shown from this line on. */
export type PreviewTarget = { att: Attachment } | { path: string; name: string; line?: number }

export interface PictureToEdit {
  src: string
  /** The attachment waiting in the composer that the result replaces. */
  replaceId?: string
}

export interface ConfirmQuestion {
  title: string
  message?: string
  okText?: string
  cancelText?: string
  danger?: boolean
}

export interface ConfirmRequest extends ConfirmQuestion {
  resolve(answer: boolean): void
}

/** What it takes to undo a rewind. */
export interface Rewind {
  convId: string
  /** Tells what it did. */
  note: string
  /** What it did to files. */
  opposite: RewindEntry[]
  /** Changes marked as undone, as `changeKey`. */
  marked: ReadonlySet<string>
  cut?: CutMessages
}

export interface CutMessages extends Pick<Conversation, 'messages' | 'summary' | 'folds' | 'learnedUpTo'> {
  /** The last message that stayed. */
  after: string | undefined
}

/** A short message over the window that goes away by itself. */
export interface Toast {
  id: string
  text: string
  kind: ToastKind
  action?: ToastAction
  /** The conversation that it speaks of. It goes once that is seen. */
  of?: string
  /** It stays for so long that the user can close it. */
  closable?: boolean
  /** How often it was said again while it was shown. */
  again?: number
  /** The toast is on its way out. */
  leaving?: boolean
}

export type ToastKind = 'info' | 'success' | 'error'

export interface ToastAction {
  label: string
  run(): void
}

export function initialState(): RendererState {
  return {
    ready: false,
    info: null,
    settings: null,
    convs: [],
    cache: {},
    currentId: null,
    fromWeb: new Set(),
    streaming: {},
    steerQueue: {},
    compacting: {},
    summarizing: {},
    resumable: {},
    lastRewind: null,
    draftModel: null,
    draftProject: null,
    draftFolders: [],
    draftNoMemory: false,
    draftWritten: false,
    draftFiles: [],
    draftPower: null,
    draftResearch: false,
    draftUltracode: false,
    composerFills: [],
    agentsLive: {},
    teamTasks: {},
    workflows: {},
    browserTabs: {},
    crons: {},
    schedTasks: null,
    mcp: {},
    localModels: {},
    kilnor: null,
    update: null,
    lastUpdatedNote: null,
    account: null,
    memoryRev: 0,
    learnRev: 0,
    learning: {},
    tidying: false,
    dark: new URLSearchParams(location.search).get('dark') === '1',
    sidebarOpen: isSidebarWanted() && !isNarrowWindow(),
    narrowPanel: isNarrowWindow(),
    artifactId: null,
    preview: null,
    browserOpen: false,
    settingsTab: null,
    paletteOpen: false,
    profileOpen: false,
    projectEditor: null,
    summaryOpen: null,
    foldOpen: null,
    rewind: null,
    schedulesOpen: null,
    workflowsOpen: null,
    focusAgent: null,
    viewer: null,
    editor: null,
    confirm: null,
    toasts: [],
  }
}

/** How the user left the sidebar when the window had room for it. */
export function isSidebarWanted(): boolean {
  return localStorage.getItem('zivel.sidebar') !== '0'
}

/** Up to a certain width a sidebar beside the chat would leave too little room for the text. */
export function isNarrowWindow(width = window.innerWidth): boolean {
  return width <= 820
}
