import type { PageSource } from '../../../desktop'
import type { ApprovalMode } from '../../../shared/settings/settings'
import type { BrowserToolMeta } from '../../../shared/tools/tool-cards'
import type { ToolCard } from '../../chat'
import type { AttachmentStore } from '../../shell'
import type { BrowserTab } from '../tabs/tab'
import type { BrowserTabs } from '../tabs/tabs'
import type { Told } from './submit-rules'

export interface BrowserToolContext {
  tabs: BrowserTabs
  convId: string
  attachments: AttachmentStore
  signal: AbortSignal
  card: Pick<ToolCard, 'approve' | 'show'>
  /** Fails when the user doesn't want the model to read what these answered. */
  assertOpen(...sources: PageSource[]): Promise<void>
  /** How much the user wants to be asked. */
  mode: ApprovalMode
  /** The model can see pictures. */
  vision: boolean
  /** The model gets more of a page. */
  full: boolean
  /** How the model gets to see a page that is a file. */
  forFiles: string
  /** The first call of its turn, which brings the browser into view. */
  first: boolean
  seen: SeenPage
}

/** Pages by `BrowserTab.document`. */
export interface SeenPage {
  /** What the model had before its eyes when it wrote the call. Only there do its numbers mean anything. */
  before: symbol | undefined
  /** What it is shown last. */
  last: symbol | undefined
}

/** What an action adds to its card. */
export type CardFacts = Omit<BrowserToolMeta, 'kind' | 'action'>

/** An action at work. */
export interface BrowserCall extends BrowserToolContext {
  tab: BrowserTab
  args: Record<string, unknown>
  /** What the step does, as the model says. Undefined where it doesn't, or where the user isn't asked about that. */
  told: Told | undefined
  /** Tells the card at once; the result keeps it. */
  show(facts: CardFacts): void
}

/**
 * An action answers with the line that stands above the page in its new state. Null: the user has begun to write, and
 * nothing was done yet.
 */
export type Action = (call: BrowserCall) => Promise<string | null>

/** Why an action was not done: `message` for the model, `summary` for the card. */
export class ActionFailure extends Error {
  constructor(
    message: string,
    readonly summary: string,
    /** The user said no. */
    readonly denied = false,
  ) {
    super(message)
  }
}
