import type { EffortLevel } from '../models/effort'
import type { KilnorSource } from '../models/kilnor'
import type { ModelRef, ProviderEntry } from '../models/providers'
import type { Project } from '../project'
import type { PowerSettings } from './power'
import type { Secret } from './secret'

/**
 * Every choice that the user makes, stored whole in settings.json. Optional fields have no stored default: they are
 * absent until a page writes them, and say here what absent means.
 */
export interface Settings {
  /** Format of the record. */
  version: number
  /** The configured model services with their models. */
  providers: ProviderEntry[]
  /** The model of new conversations. */
  defaultModel: ModelRef | null
  /** "system" follows the operating system. */
  theme: 'light' | 'dark' | 'system'
  /** "auto" follows the system's locale. */
  language: LanguageSetting
  voice: VoiceSettings
  capture: CaptureSettings
  accent: Accent
  /** "reduced" keeps only fades. */
  motion: 'full' | 'reduced'
  /** Colour of the user's message bubbles, such as "#efece3". Null: the theme's own. */
  bubbleColor: string | null
  fontSize: 'sm' | 'md' | 'lg'
  /** Typeface of answers. */
  replyFont: 'serif' | 'sans'
  /** How the greeting addresses the user, at most 20 characters. */
  userName: string
  /** The user's picture: a data URL of a square WebP, 256 pixels wide. */
  avatar: string | null
  /** Which key sends a message. */
  sendKey: 'enter' | 'ctrlEnter'
  /** The user's own instructions, added to every request. */
  systemPrompt: string
  /** From 0 to 2. Null: the model's default. */
  temperature: number | null
  /** Longest answer in tokens. Null: the model's default. */
  maxTokens: number | null
  /** How many recent messages a request carries when `context.mode` is "window". */
  contextCount: number
  context: ContextSettings
  agent: AgentBudget
  power: PowerSettings
  /** Ask the model for a title after the first turn. */
  autoTitle: boolean
  webSearch: WebSearchSettings
  proxy: ProxySettings
  workspace: WorkspaceSettings
  projects: Project[]
  memory: MemorySettings
  media: MediaGenSettings
  thinking: ThinkingSettings
  local: LocalModelSettings
  update: UpdateSettings
  computer: ComputerSettings
  /** The first-run guide is done. Always set once the settings are loaded. */
  onboarded?: boolean
  /** The opening animation was shown. */
  introSeen?: boolean
  /** The desk pet. Absent: shown. */
  pet?: boolean
  background?: BackgroundSettings
  agents?: AgentSettings
  mcp?: McpSettings
  skills?: SkillSettings
  kilnor?: KilnorSettings
}

export type LanguageSetting = 'auto' | 'zh' | 'en'

export type Accent = 'terracotta' | 'amber' | 'jade' | 'indigo' | 'violet' | 'graphite'

/** Names a model in the keys and values of several sections: "<provider id>|<model id>". */
export type ModelKey = `${string}|${string}`

/** Voice input. */
export interface VoiceSettings {
  /** Who recognises speech. Null: chosen among the model services; "local": the offline recogniser. */
  providerId: string | null
  /** The model that recognises speech. Empty: chosen. */
  model: string
  /** What the user speaks. */
  language: LanguageSetting
  /** The offline recogniser was offered once; it is not offered again. */
  offeredLocal?: boolean
}

/** Capture of a part of the screen. */
export interface CaptureSettings {
  /** Hide the main window meanwhile, so that it isn't in the picture. */
  hideWindow: boolean
}

/** How long conversations are kept short enough for the model. */
export interface ContextSettings {
  /** "compact" replaces older messages by a running summary, "window" leaves them out. */
  mode: 'compact' | 'window'
  /** From before there were power modes; `power` took it over. */
  compactAt: number
}

/** From before there were power modes. Still holds for requests without power limits. */
export interface AgentBudget {
  /** Tokens that one turn may use. */
  budget: number
}

/** Web search. */
export interface WebSearchSettings {
  enabled: boolean
  provider: SearchEngine
  tavilyKey: Secret
  bochaKey: Secret
  zhipuKey: Secret
  braveKey: Secret
  /** Address of the user's own SearXNG. */
  searxngUrl: string
  /** Results per search. */
  maxResults: number
  /** Models called in the Anthropic format search with the service's own tools. Absent: no. */
  anthropicServer?: boolean
}

export type SearchEngine = 'bing' | 'ddg' | 'baidu' | 'tavily' | 'bocha' | 'zhipu' | 'brave' | 'searxng'

/** How model requests and web search reach the network. */
export interface ProxySettings {
  mode: 'system' | 'direct' | 'custom'
  /** HTTP or SOCKS5 proxy of mode "custom", perhaps with a password. */
  url: Secret
}

/** What tools may do on the user's disk. Read afresh at every tool call. */
export interface WorkspaceSettings {
  /** The only folders that tools may touch, as absolute paths. */
  folders: string[]
  mode: ApprovalMode
  /** The model may run commands. */
  commands: boolean
  /** Check changed files before a task ends. */
  verify: boolean
}

/** When file and command tools ask the user: before every change, only when it is risky, or never. */
export type ApprovalMode = 'ask' | 'auto' | 'full'

/** Long-term memory. */
export interface MemorySettings {
  enabled: boolean
  /** Learn from conversations that have gone quiet. */
  auto: boolean
  /** The model that learns and tidies. Null: chosen. */
  model: ModelRef | null
  /** When the model gets the memory tools. "auto": not when it runs on this computer. */
  tools: 'auto' | 'on' | 'off'
  /** Offer the search over earlier conversations too. */
  searchChats: boolean
  /** Keep sensitive details (health, religion, politics) without being asked to. */
  sensitive: boolean
  /** Whether it was enabled before answers noted that. */
  wasOn: boolean
}

/** Pictures and videos made in a chat. */
export interface MediaGenSettings {
  video: MediaModelSetting
  image: MediaModelSetting
  /** Models on this computer may call them too. */
  local: boolean
  /** Ask for missing video settings first. */
  ask: boolean
  /** Videos go on while the conversation does. */
  background: boolean
  defaults: MediaDefaults
  /** What the composer last had for each model; only what the user changed. */
  choices?: Record<ModelKey, Partial<MediaDefaults> & { count?: number }>
}

/** The model that makes pictures or videos: chosen by the program, none, or this one. */
export type MediaModelSetting = 'auto' | 'off' | ModelKey

export interface MediaDefaults {
  /** "480p", "720p" or "1080p". */
  resolution: string
  /** Width to height. */
  ratio: string
  /** Seconds, as text. */
  duration: string
}

/** How deep models think. */
export interface ThinkingSettings {
  /** What the user picked. A model at its default has no entry. */
  efforts: Record<ModelKey, EffortLevel>
  /** When a service refused the effort fields of a model; they are left out since. */
  rejected: Record<ModelKey, number>
  /** Missing where an earlier version stored them, which asked many services in words that they refuse. */
  v?: typeof thinkingVersion
}

export const thinkingVersion = 2

/** Models that run on this computer. */
export interface LocalModelSettings {
  /** Load the model while the user is still typing. */
  preload: boolean
  /** How long Ollama keeps a model loaded. */
  keepAlive: string
  /** Context length in tokens. Absent or 0: as much as fits the hardware. */
  ctx?: number
  helper?: LocalHelper
}

/** A local model that reads web pages for an online one, which saves tokens. */
export interface LocalHelper {
  on: boolean
  providerId: string
  model: string
  /** In power mode "full" too. */
  full?: boolean
}

export interface UpdateSettings {
  /** Install updates without asking. */
  auto: boolean
}

/** The model at the user's mouse and keyboard. */
export interface ComputerSettings {
  enabled: boolean
  /** Apps allowed once and for all. */
  apps: AppGrant[]
}

/** What the model may do in one app. */
export interface AppGrant {
  key: string
  /** Display name. */
  name: string
  tier: AppTier
  /** Path of the program. */
  exe?: string
}

/** "view": see and scroll. "click": use the mouse too. "full": type too. */
export type AppTier = 'view' | 'click' | 'full'

/** What goes on while no window is in front. */
export interface BackgroundSettings {
  /** Closing the window keeps the program in the tray. Absent: yes. */
  tray?: boolean
  /** Desktop notifications. Absent: yes. */
  notify?: boolean
  /** Keep the computer awake while scheduled tasks wait. Absent: no. */
  awake?: boolean
}

/** Sub-agents and workflows. */
export interface AgentSettings {
  /** Also read agents and workflows from the `.claude` folder of the user's home. Absent: no. */
  claude?: boolean
  /** Agents may form teams. Absent: yes. */
  teams?: boolean
  /** How deep agents may start agents, 1 to 5. Absent: 3. */
  depth?: number
  /** Null or absent: the model of the conversation. */
  model?: ModelRef | null
  /** The assistant may run workflows. Absent: yes. */
  workflows?: boolean
  /** How many agents a workflow plans for. Absent: "medium". */
  workflowSize?: 'unrestricted' | 'small' | 'medium' | 'large'
  /** Agents that a workflow runs at once, 1 to 256. Absent or 0: by the number of processors. */
  workflowConcurrency?: number
  /** The word "ultracode" in a message asks for a workflow. Absent: yes. */
  ultracodeKeyword?: boolean
  /** New conversations do everything through workflows. Absent: no. */
  ultracode?: boolean
}

export interface McpSettings {
  servers: McpServerConfig[]
}

/**
 * A server that brings tools of its own. `command`, `args`, `env`, `url` and `headers` may hold ${NAME} and
 * ${NAME:-default}, filled from the environment when the server starts.
 */
export type McpServerConfig = McpProgram | McpAddress

/** A server that we start as a program and talk to over its standard input and output. */
export interface McpProgram extends McpServerBase {
  transport: 'stdio'
  command: string
  args: string[]
  env?: Record<string, Secret>
  /** Working folder. Absent or gone: the user's home. */
  cwd?: string
}

/** A server reached over HTTP. */
export interface McpAddress extends McpServerBase {
  transport: 'http'
  url: string
  headers?: Record<string, Secret>
  /** The server speaks only the old transport with a stream of events. */
  sse?: boolean
}

interface McpServerBase {
  id: string
  /** Display name; the names of its tools begin with it. */
  name: string
  /** Only enabled servers are started. */
  enabled: boolean
  /** The recommended server or the other application that the entry was taken from. */
  from?: string
  /** Tools that the user switched off, as the server names them. */
  off?: string[]
  /** Absent: the turn's own mode. */
  approval?: ApprovalMode
}

export interface SkillSettings {
  /** Ids of skills that are switched off. */
  off?: string[]
  /** Also look in the skill folders of other applications in the user's home. Absent: no. */
  others?: boolean
}

/** The local engine. */
export interface KilnorSettings {
  /** Where it is installed. Absent: the usual place. */
  root?: string
  /** Where model files come from. Absent: whatever is fastest. */
  source?: KilnorSource
  /** Minutes without use before it unloads its model. Absent: 30; 0: never. */
  idleMin?: number
  /** Run the model with its refusals removed. Absent: no. */
  uncensored?: boolean
}

export const settingsDefaults: Settings = {
  version: 1,
  providers: [],
  defaultModel: null,
  theme: 'system',
  language: 'auto',
  voice: { providerId: null, model: '', language: 'auto' },
  capture: { hideWindow: true },
  accent: 'terracotta',
  motion: 'full',
  bubbleColor: null,
  fontSize: 'md',
  replyFont: 'serif',
  userName: '',
  avatar: null,
  sendKey: 'enter',
  systemPrompt: '',
  temperature: null,
  maxTokens: null,
  contextCount: 24,
  context: { mode: 'compact', compactAt: 32_000 },
  agent: { budget: 300_000 },
  power: { mode: 'save', local: 'save', custom: { save: {}, full: {} } },
  autoTitle: true,
  webSearch: {
    enabled: false,
    provider: 'bing',
    tavilyKey: '',
    bochaKey: '',
    zhipuKey: '',
    braveKey: '',
    searxngUrl: '',
    maxResults: 6,
  },
  proxy: { mode: 'system', url: '' },
  workspace: { folders: [], mode: 'ask', commands: false, verify: true },
  projects: [],
  memory: { enabled: true, auto: true, model: null, tools: 'auto', searchChats: true, sensitive: false, wasOn: true },
  media: {
    video: 'auto',
    image: 'auto',
    local: false,
    ask: true,
    background: true,
    defaults: { resolution: '720p', ratio: '16:9', duration: '5' },
  },
  thinking: { efforts: {}, rejected: {}, v: thinkingVersion },
  local: { preload: true, keepAlive: '30m' },
  update: { auto: true },
  computer: { enabled: true, apps: [] },
}
