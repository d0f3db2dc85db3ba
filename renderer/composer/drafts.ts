import { useSyncExternalStore } from 'react'
import { foldStart } from '../content/texts/FoldedStart'
import { getStoreState, type RendererState, setStoreState } from '../state'
import type { PendingAttachment } from './attachments/attachments'

/** What was written and not sent. */
export interface ComposerDraft {
  text: string
  /** Comes before `text` in the message, and is too long to stand in the field. */
  folded?: string
  chips: PendingAttachment[]
}

/**
 * By conversation. The message box only shows the draft of the open one, so that a file which is still being read, or a
 * text that comes back, finds its place wherever the user has gone meanwhile. They last as long as the page.
 */
const composerDrafts = new Map<string, ComposerDraft>()
const newChatKey = 'new'
const emptyDraft: ComposerDraft = { text: '', chips: [] }
const listeners = new Set<() => void>()

/** Which draft is shown. All new chats share one: they have no id before their first message. */
export function draftKeyOf({ currentId }: Pick<RendererState, 'currentId'>): string {
  return currentId ?? newChatKey
}

export function draftOf(key: string): ComposerDraft {
  return composerDrafts.get(key) ?? emptyDraft
}

export function allDrafts(): [key: string, ComposerDraft][] {
  return [...composerDrafts]
}

export function changeDraft(key: string, change: (draft: ComposerDraft) => Partial<ComposerDraft>): void {
  const draft = { ...draftOf(key), ...change(draftOf(key)) }
  const { folded, text } = foldStart(draft.text)
  if (folded) Object.assign(draft, { folded: (draft.folded ?? '') + folded, text })
  if (draft.text || draft.folded || draft.chips.length) composerDrafts.set(key, draft)
  else composerDrafts.delete(key)
  const draftWritten = composerDrafts.has(newChatKey)
  if (draftWritten !== getStoreState().draftWritten) setStoreState(() => ({ draftWritten }))
  for (const listener of listeners) listener()
}

/** All that is written in a draft. */
export function wholeText({ folded = '', text }: ComposerDraft): string {
  return folded + text
}

/** Takes everything out, for sending. */
export function takeDraft(key: string): ComposerDraft {
  const draft = draftOf(key)
  changeDraft(key, () => ({ ...emptyDraft, folded: undefined }))
  return { text: wholeText(draft), chips: draft.chips.filter(chip => !chip.leaving) }
}

/** For what could not be sent: it stands before whatever was written since. */
export function putDraftBack(key: string, { text, chips }: ComposerDraft): void {
  changeDraft(key, now => ({
    text: appended(text, wholeText(now)),
    folded: undefined,
    chips: [...chips, ...now.chips],
  }))
}

/** One text after the other, on a line of its own. */
export function appended(text: string, more: string): string {
  if (!more.trim()) return text
  return text.trim() ? `${text.trimEnd()}\n${more}` : more
}

export function useDraft(key: string): ComposerDraft {
  return useSyncExternalStore(onDraftChange, () => draftOf(key))
}

export function onDraftChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
