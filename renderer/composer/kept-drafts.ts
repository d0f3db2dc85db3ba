/** What was written and not sent outlives its page: after a reload, a crash or a change of language the next one has it. */

import { fieldsOf, jsonIn } from '../../shared/basics/values'
import type { Attachment } from '../../shared/chat/conversation'
import { Postponed } from '../../shared/pacing/postponed'
import { getStoreState, returnsAtOnce, setStoreState, subscribeStore } from '../state'
import { chipFromAttachment, dropDraftFiles, storedIn } from './attachments/attachments'
import {
  allDrafts,
  appended,
  type ComposerDraft,
  changeDraft,
  conversationOf,
  onDraftChange,
  wholeText,
} from './drafts'

/** Ends with the window, as drafts do. */
const storageKey = 'tavrin.drafts'

interface KeptDraft extends Pick<ComposerDraft, 'back'> {
  key: string
  text: string
  atts: Attachment[]
  /** It was written for an incognito chat that has not begun. */
  incognito?: boolean
}

/** Takes what the page before has left, and keeps all that is written from now on. Answers how to end it. */
export function keepDrafts(): () => void {
  takeKeptDrafts()
  saveDrafts()
  const saving = new Postponed(saveDrafts, 300)
  const leave = () => {
    if (!returnsAtOnce()) dropDraftFiles() // the window may be closing, and what nobody has sent must not stay on the disk
    saving.now()
  }
  const endListening = onDraftChange(() => saving.soon())
  let incognito = getStoreState().draftNoMemory
  const endWatching = subscribeStore(() => {
    const { draftNoMemory } = getStoreState()
    if (draftNoMemory !== incognito) saving.soon()
    incognito = draftNoMemory
  })
  window.addEventListener('pagehide', leave)
  return () => {
    window.removeEventListener('pagehide', leave)
    endListening()
    endWatching()
    saving.cancel()
    sessionStorage.removeItem(storageKey) // this page still has them
  }
}

function saveDrafts(): void {
  const kept = allDrafts().map(([key, draft]) => ({
    key,
    text: wholeText(draft),
    atts: storedIn(draft.chips),
    back: draft.back,
    incognito: conversationOf(key) === null && getStoreState().draftNoMemory,
  }))
  try {
    sessionStorage.setItem(storageKey, JSON.stringify(kept satisfies KeptDraft[]))
  } catch {
    // More than a page may store. An earlier state is better than none.
  }
}

function takeKeptDrafts(): void {
  const kept = jsonIn(sessionStorage.getItem(storageKey) ?? '')
  if (!Array.isArray(kept)) return
  for (const { key, text, atts, back, incognito } of kept.map(fieldsOf) as Partial<KeptDraft>[]) {
    if (typeof key !== 'string' || typeof text !== 'string') continue
    changeDraft(key, now => ({
      text: appended(text, wholeText(now)),
      folded: undefined,
      chips: [...(atts ?? []).map(chipFromAttachment), ...now.chips],
      back,
    }))
    if (incognito) setStoreState(() => ({ draftNoMemory: true }))
  }
}
