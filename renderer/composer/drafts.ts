import { useSyncExternalStore } from 'react'
import { filesSentWith } from '../../shared/chat/stored-files'
import { foldStart } from '../content/texts/FoldedStart'
import { getStoreState, type RendererState, setStoreState } from '../state'
import type { PendingAttachment } from './attachments/attachments'
import { renumberMentions } from './typed/mentions'

/** What was written and not sent. */
export interface ComposerDraft {
  text: string
  /** Comes before `text` in the message, and is too long to stand in the field. */
  folded?: string
  chips: PendingAttachment[]
  /**
   * The message that came back last, to be changed: the text begins with it, and these are the ids of its chips. `cut`: the
   * chat has it no longer.
   */
  back?: { text: string; chips: string[]; cut?: boolean }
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

/** Null for the one that all new chats share. */
export function conversationOf(key: string): string | null {
  return key === newChatKey ? null : key
}

export function draftOf(key: string): ComposerDraft {
  return composerDrafts.get(key) ?? emptyDraft
}

export function allDrafts(): [key: string, ComposerDraft][] {
  return [...composerDrafts]
}

export function changeDraft(key: string, change: (draft: ComposerDraft) => Partial<ComposerDraft>): void {
  const before = draftOf(key)
  const draft = { ...before, ...change(before) }
  const { folded, text } = foldStart(draft.text)
  if (folded) Object.assign(draft, { folded: (draft.folded ?? '') + folded, text })
  if (draft.text || draft.folded || draft.chips.length) composerDrafts.set(key, draft)
  else composerDrafts.delete(key)
  const draftWritten = composerDrafts.has(newChatKey)
  if (draftWritten !== getStoreState().draftWritten) setStoreState(() => ({ draftWritten }))
  if (draft.chips !== before.chips) setStoreState(() => ({ draftFiles: filesInDrafts() }))
  for (const listener of listeners) listener()
}

function filesInDrafts(): string[] {
  const chips = [...composerDrafts.values()].flatMap(draft => draft.chips)
  return filesSentWith({ attachments: chips.flatMap(chip => (chip.status === 'ready' ? chip.att : [])) })
}

/** All that is written in a draft. */
export function wholeText({ folded = '', text }: ComposerDraft): string {
  return folded + text
}

/** Takes everything out, for sending. */
export function takeDraft(key: string): ComposerDraft {
  const draft = draftOf(key)
  changeDraft(key, () => ({ ...emptyDraft, folded: undefined, back: undefined }))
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

/**
 * Puts a message before what is written, in place of the one that came back before it. One that the user has changed is
 * theirs, and stays. So does one that the chat has no longer, unless the user goes back further (`cut`), or undoes that.
 * Answers the chips that are gone.
 */
export function putMessageBack(
  key: string,
  text: string,
  chips: PendingAttachment[],
  cut = false,
): PendingAttachment[] {
  const draft = draftOf(key)
  const written = wholeText(draft)
  const { back: former } = draft
  const back = former && (cut || !former.cut) ? former : { text: '', chips: [] }
  const isSame = !back.text || written.trimEnd() === back.text || written.startsWith(`${back.text}\n`)
  const others = draft.chips.filter(({ id }) => !chips.some(chip => chip.id === id)) // the same message may come again
  const gone = isSame ? others.filter(({ id }) => back.chips.includes(id)) : []
  const now = [...chips, ...others.filter(chip => !gone.includes(chip))]
  const own = renumberMentions(isSame ? written.slice(back.text.length).replace(/^\n/, '') : written, draft.chips, now)
  changeDraft(key, () => ({
    text: appended(text, own),
    folded: undefined,
    chips: now,
    back: { text: text.trimEnd(), chips: chips.map(({ id }) => id), cut },
  }))
  return gone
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
