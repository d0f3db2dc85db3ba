/**
 * What the cards of tool calls show. It is stored with the conversation and read back: to tell the model what it did,
 * and to know the media it made. Cards of file, command and web tools stand in `workspace.ts`, those of agents in
 * `agents.ts`, those of generations in `generation.ts`.
 */
import type { MadeFile } from '../chat/chat'
import type { AppTier } from '../settings/settings'
import type { PlanStep } from './tool'

export interface PlanMeta {
  kind: 'plan'
  steps: PlanStep[]
  explanation?: string
  error?: string
}

/** Card data of `search_chats`. */
export interface ChatSearchMeta {
  kind: 'chats'
  query?: string
  hits: ChatSearchHit[]
  opened?: { id: string; title: string }
  error?: string
}

export interface ChatSearchHit {
  id: string
  title: string
  /** When the conversation was last written in. */
  at: number
  snippet: string
  /** Names of the last files there. */
  files: string[]
}

/** Card data of `memory_view` and `memory_edit`. */
export interface MemoryToolMeta {
  kind: 'memory'
  /** "list", "view", or the kind of change. */
  op: string
  path?: string
  /** How many a list has. */
  files?: number
  /** Lines. */
  added?: string[]
  removed?: string[]
  /** By which the change can be undone. */
  changeId?: string
  /** Set by the page once the user took the change back. */
  undone?: boolean
  error?: string
}

/** Card data of a tool that a server of the user brings. */
export interface McpToolMeta {
  kind: 'mcp'
  serverId: string
  server: string
  tool: string
  title?: string
  /** The latest line while it runs. */
  progress?: string
  /** Shortened. */
  text?: string
  /** Addresses. */
  images?: string[]
  /** The tool itself reported a failure. */
  isError?: boolean
  error?: string
}

/** Card data of `load_tools`, which makes tools of the user's servers ready to be called. */
export interface LoadToolsMeta {
  kind: 'tools'
  loaded?: { server: string; tool: string; title?: string }[]
  /** Asked for, but not there. */
  missing?: string[]
  error?: string
}

export interface BrowserToolMeta {
  kind: 'browser'
  action: string
  url?: string
  title?: string
  /** Address of the picture taken afterwards. */
  shot?: string
  /** Name of the element that was used. */
  target?: string
  role?: string
  text?: string
  /** The user was asked what it does there, and allowed it. */
  allowed?: true
  /** The call waits for the user to hand the tab back. */
  held?: boolean
  ask?: string
  error?: string
}

export interface ComputerMeta {
  kind: 'computer'
  action: string
  app?: string
  /** Name of the control that was used. */
  target?: string
  text?: string
  shot?: string
  /** Where on that picture, as fractions. */
  mark?: { x: number; y: number }
  /** The user has the computer. */
  paused?: boolean
  /** Granted. */
  apps?: { name: string; tier: AppTier }[]
  error?: string
}

/** Card data of `edit_video`, `make_subtitles` and `render_animation`. */
export interface VideoToolMeta {
  kind: 'video'
  op: 'edit' | 'subs' | 'animate'
  progress?: StudioProgress
  /** By which the model calls the result. */
  id?: string
  /** Address of what is played; of subtitles, their file. */
  src?: string
  srt?: string
  /** To save or open, where it isn't what is played. */
  file?: string
  /** Address of the source, and the id it has. */
  before?: string
  of?: string
  duration?: number
  w?: number
  h?: number
  bytes?: number
  format?: string
  name?: string
  note?: string
  cues?: SubtitleCue[]
  transparent?: boolean
  /** Set by the page. */
  undone?: boolean
  error?: string
}

export interface StudioProgress {
  /** In words. */
  stage: string
  done: number
  total: number
}

export interface SubtitleCue {
  /** Seconds. */
  start: number
  end: number
  text: string
}

/** Card data of `make_slides`. */
export interface SlidesToolMeta {
  kind: 'slides'
  title?: string
  /** How many. */
  slides?: number
  theme?: string
  /** The deck that was changed. */
  from?: string
  progress?: StudioProgress
  id?: string
  src?: string
  name?: string
  /** An address for each slide, empty where there is no picture. */
  previews?: string[]
  /** Width to height of its slides. Default 16:9. */
  ratio?: number
  /** Address of the deck's description. */
  spec?: string
  warnings?: string[]
  bytes?: number
  /** Numbers of the slides that are new or look otherwise than before. */
  changed?: number[]
  /** Slides with faults. A kept one stayed as it was before. */
  left?: { n: number; at: number; kept?: boolean; why: string }[]
  error?: string
}

/** Card data of `make_file`, which older chats have. The model may also only have read one. */
export interface FileToolMeta extends Partial<MadeFile> {
  kind: 'file'
  bytes?: number
  /** Of a PDF. */
  pages?: number
  /** Of a text document. */
  words?: number
  error?: string
}

/** Card data of `draw_figure`. */
export interface DrawToolMeta {
  kind: 'draw'
  lang?: 'svg' | 'mermaid' | 'html'
  id?: string
  src?: string
  name?: string
  w?: number
  h?: number
  /** Transparent background. */
  clear?: boolean
  /** What it was drawn with, where the call only named changes. */
  args?: Record<string, unknown>
  error?: string
}

/** Card data of `pdf_figures` and `pdf_page`. */
export type PdfToolMeta =
  | { kind: 'pdf'; op: 'figures'; file?: string; pages?: number; figures?: PdfFigureCard[]; error?: string }
  | {
      kind: 'pdf'
      op: 'page'
      file?: string
      pages?: number
      page?: number
      src?: string
      w?: number
      h?: number
      error?: string
    }
  | ({ kind: 'pdf'; op: 'cut'; file?: string; pages?: number; page?: number; error?: string } & Partial<PdfPicture>)

interface PdfPicture {
  id: string
  src: string
  name: string
  w: number
  h: number
  /** Width on the page in points. */
  pt?: number
}

export interface PdfFigureCard extends PdfPicture {
  page: number
  label: string
  /** Left, top, right and bottom, as fractions of the page. */
  box: [number, number, number, number]
  caption?: string
  table?: boolean
}

export interface SkillToolMeta {
  kind: 'skill'
  op: 'use' | 'read' | 'save'
  name: string
  path?: string
  /** New, not changed. */
  created?: boolean
  error?: string
}
