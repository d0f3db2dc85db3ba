import { ellipsize, messageOf } from '../../shared/basics/values'
import type { DeckRecord, PdfEntry } from '../../shared/chat/chat'
import type { MediaIndex } from '../../shared/media/media-item'
import { translate } from '../../shared/texts/translate'
import type { ToolMeta, ToolResult } from '../../shared/tools/tool'
import { Refusal } from '../../shared/tools/tool-failure'
import type { ToolRun } from '../chat'
import { log } from '../shell'
import type { SentFile } from './sent-files'
import type { Slides } from './setup'

/** What the tools of this area have of a turn. */
export interface SlidesContext extends Slides {
  index: MediaIndex
  /** A deck that is made is added, so that the turn's next call can change it. */
  decks: DeckRecord[]
  templates: readonly SentFile[]
  pdfs: readonly PdfEntry[]
  signal: AbortSignal
  /** Answers the words of a document. */
  readDocument(path: string): Promise<string>
  /** What the model has been told of decks that the user has changed, by their ids: their words, and the round of the call. */
  readDecks: Map<string, { words: string; step: number | undefined }>
  /** How much the model is shown of what it made. Null: it can't see. */
  look: 'full' | 'compact' | null
}

export type SlidesCall = Pick<ToolRun, 'name' | 'args' | 'show' | 'step'>

interface Guard {
  /** What the card of a failure holds besides its reason. */
  meta: ToolMeta
  signal: AbortSignal
  /** Begins the line in the log. */
  name: string
  /** The user's words for a failure that comes in English, where there are any. */
  explain?(message: string): string | undefined
}

/** Makes an answer of whatever goes wrong in a tool's work. */
export async function guarded(
  { meta, signal, name, explain }: Guard,
  work: () => Promise<ToolResult>,
): Promise<ToolResult> {
  const failure = (card: string, text: string) => ({ ok: false, text, meta: { ...meta, error: shortMessage(card) } })
  try {
    return await work()
  } catch (error) {
    if (signal.aborted) return failure(translate('已停止'), 'Stopped by the user.')
    if (error instanceof Refusal) return failure(error.card, `Error: ${error.message}`)
    const message = messageOf(error)
    log(`${name} failed:`, message)
    return failure(explain?.(message) ?? message, `Error: ${message}`)
  }
}

export function shortMessage(text: string): string {
  return ellipsize(text, 160)
}

/** A title as a part of a file's name, which ends with a whole word if it has several. May be empty. */
export function safeNamePart(text: string, length = 40): string {
  const letters = [...text.replace(/[\\/:*?"<>|\x00-\x1f\s]+/g, ' ').trim()]
  if (letters.length <= length) return letters.join('')
  const end = letters.lastIndexOf(' ', length)
  const cut = letters.slice(0, end > length / 2 ? end : length).join('')
  return cut.replace(/[\s,;–—-]+$/, '')
}

export function deckFileName(title: string, extension: string): string {
  return `${safeNamePart(title, 60) || translate('演示文稿')}.${extension}`
}
