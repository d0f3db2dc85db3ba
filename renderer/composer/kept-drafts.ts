/** What was written and not sent outlives a change of language, for which the window loads its page again. */

import { fieldsOf, jsonIn } from '../../shared/basics/values'
import type { Attachment } from '../../shared/chat/conversation'
import { returnsAtOnce } from '../state'
import { chipFromAttachment, dropDraftFiles, storedIn } from './attachments/attachments'
import { allDrafts, appended, changeDraft, wholeText } from './drafts'

const storageKey = 'tavrin.drafts'

interface KeptDraft {
  key: string
  text: string
  atts: Attachment[]
}

/** The page goes. Where it doesn't come back at once, nothing that nobody has sent may stay on the disk. */
export function leaveDrafts(): void {
  if (!returnsAtOnce()) {
    dropDraftFiles()
    return
  }
  const kept = allDrafts().map(([key, draft]) => ({ key, text: wholeText(draft), atts: storedIn(draft.chips) }))
  try {
    sessionStorage.setItem(storageKey, JSON.stringify(kept satisfies KeptDraft[]))
  } catch {
    dropDraftFiles() // more than a page may store
  }
}

export function takeKeptDrafts(): void {
  const kept = jsonIn(sessionStorage.getItem(storageKey) ?? '')
  sessionStorage.removeItem(storageKey)
  if (!Array.isArray(kept)) return
  for (const { key, text, atts } of kept.map(fieldsOf) as Partial<KeptDraft>[]) {
    if (typeof key !== 'string' || typeof text !== 'string') continue
    changeDraft(key, now => ({
      text: appended(text, wholeText(now)),
      folded: undefined,
      chips: [...(atts ?? []).map(chipFromAttachment), ...now.chips],
    }))
  }
}
