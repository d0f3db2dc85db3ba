import type {
  ApprovalDecision,
  ApprovalExtra,
  ApprovalRequest,
  ToolDeclaration,
  ToolMeta,
  ToolResult,
} from '../../shared/tools/tool'
import type { Turn } from './turn'

/**
 * One row of the tool table: tools that a turn offers together. Every area keeps its rows in a file of its own; the
 * program hands them to the chat engine in the order in which the model reads them.
 */
export interface ToolFamily {
  /** Whether a call of this name is for this family, offered or not. */
  owns(tool: string): boolean
  /**
   * What the family brings to a turn, or null. Asked when a turn with a chat model starts, and again when a loaded skill
   * needs the family or the service refused what was offered.
   */
  offer(turn: Turn): ToolOffer | null | Promise<ToolOffer | null>
  /** Answers a call in a turn that doesn't offer the family. Absent: a plain "not available". */
  refuse?(tool: string): ToolResult
  /** What skills call it by when they need it, such as "slides". A skill loaded in a turn brings the family in. */
  neededFor?: readonly string[]
  /** Words by which the user asks for its work. */
  wish?: RegExp
  /** The tool server that a tool comes from, as the user named it. */
  serverOf?(tool: string): string | undefined
}

export interface ToolOffer {
  /** May be empty: some families only have something to say. */
  tools: ToolDeclaration[]
  run(call: ToolRun): Promise<ToolResult>
  /** What the model has to know to use the tools, by topic. Left out when it turns out that it can't call any. */
  guidance?: Partial<Record<GuidanceTopic, string>>
  /** How a file looks that the user sent. */
  look?: SentLook
  /** What it has to know in any case, such as what is remembered of the user. */
  background?(withTools: boolean): string | Promise<string>
  /** Tools whose calls run at the same time when they follow each other in one step. */
  together?: readonly string[]
  /** The same call again is no mistake: it acts on something that changes by itself, like a screen. */
  repeatable?: boolean
  /** Its calls name media of the conversation, and may name those of the open folders by their paths. */
  namesMedia?: true
  /**
   * Copies a picture, video or sound of the open folders into the conversation. Answers its address, or null. `before`: the
   * one that it was given last, which it keeps while it is unchanged.
   */
  lendMedia?(path: string, signal: AbortSignal, before?: string): Promise<string | null>
  /** For calls that build on each other: once one has failed, this answers the family's later calls of that step. */
  afterFailure?(call: ToolRun): ToolResult
  /** Told to the model when the family joins a running turn. */
  arrival?: string
  /**
   * Asked when the model wants to end, at most twice a turn. Feedback is given to the model, which then works on.
   * `message` is aborted as soon as the user says something. False: that broke it off, and it is asked again afterwards.
   */
  review?(message: AbortSignal): Promise<string | null | false>
}

export interface SentLook {
  /** The file's name. */
  file: string
  /** What the picture shows. */
  text: string
  jpeg: Uint8Array
}

/** The topics of the system message, in their order there. */
export const guidanceTopics = [
  'web',
  'mcp',
  'skills',
  'media',
  'slides',
  'pdfs',
  'agents',
  'team',
  'workflows',
  'savedWorkflow',
  'computer',
  'timers',
  'loop',
] as const

export type GuidanceTopic = (typeof guidanceTopics)[number]

/** A call at work, with all that its tool may tell and ask the user meanwhile. */
export interface ToolRun extends ToolCard {
  name: string
  args: Record<string, unknown>
  /** The arguments as the model wrote them. */
  text: string
  /** The service's own tool set that the call belongs to. */
  toolset?: string
  /** Counts the turn's rounds: calls of the same round have the same. */
  step: number
}

/** The card of a call in the answer. */
export interface ToolCard {
  /** The call's id. */
  id: string
  /** True when the user allows it, or has allowed this scope for the conversation. */
  approve(request: ApprovalRequest): Promise<boolean>
  /** For tools that keep their own record of what is allowed: always asks, and answers what the user chose. */
  choose(request: ApprovalRequest): Promise<{ decision: ApprovalDecision; extra: ApprovalExtra }>
  /** New card data while the call runs. */
  show(meta: ToolMeta): void
  /** New card data at any time, also after the call has ended. */
  update(meta: ToolMeta): void
  /** More live output. */
  output(text: string): void
}
