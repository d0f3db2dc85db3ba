import type { MediaItem } from '../media/media-item'
import type { ThinkingFields } from '../models/effort'
import type { ProviderMessage } from '../models/provider-messages'
import type { PowerLimits } from '../settings/power'
import type { ApprovalMode } from '../settings/settings'
import type { GenInputs, GenParams } from './generation'
import type { ReplyTarget } from './reply-target'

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
  /** What the user has laid down for all work in the conversation's project. Its messages say so already. */
  project?: string
  memory: boolean
  /** Nor do its agents use the memory folders of their kinds. */
  incognito?: true
  /** Present when a tool server is switched on; `loaded` names the server tools used lately. */
  mcp?: { loaded: string[] }
  skills?: boolean
  /** The conversation's pictures, videos, sounds, subtitles and templates. */
  media?: MediaItem[]
  decks?: DeckRecord[]
  /** The ids of media and decks in all versions of the conversation, also in those that aren't shown. */
  numbered?: string[]
  files?: MadeFile[]
  pdfs?: PdfEntry[]
  /** All files the user sent. */
  sent?: SentFile[]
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
  /** The widest approval mode for it; if the user has chosen it, in place of that of the settings. */
  wsMode?: ApprovalMode
  wsModeChosen?: boolean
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
}

/** A slide deck made in the conversation. */
export interface DeckRecord {
  /** "d" and a number. */
  id: string
  /** Address of its description. */
  spec: string
  /** Address of the PowerPoint file. */
  src?: string
  /** Its length when it was made: the user may have changed it since, in another program. */
  bytes?: number
  title: string
  /** How many there are. */
  slides: number
  theme?: string
  /** The deck of which it is a new version. */
  from?: string | undefined
  /** An address for each slide. */
  previews?: string[]
}

/** A letter, table or other file that `make_file` made for the user. Only older chats have some. */
export interface MadeFile {
  /** "w" and a number. */
  id: string
  name: string
  /** Its address. */
  src: string
}

export interface SentFile {
  /** The file's. */
  name: string
  /** Its address. */
  src: string
  /** The message has only the beginning of its text. */
  cut?: true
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

/** The picture that the user has marked. */
export interface PictureEdit {
  /** Its address. */
  image: string
  /** The copy that shows the marks, for models that take no masks. */
  marked: string
  mask?: string
  prompt: string
}

export interface DirectGeneration extends Required<GenInputs> {
  prompt: string
  params: GenParams
  /** 1 to 4. */
  count: number
}
