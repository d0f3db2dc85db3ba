import { type RefObject, useEffect } from 'react'
import {
  type ComposerFill,
  composerAttachBus,
  composerFilesBus,
  composerTextBus,
  dropAttachments,
  getStoreState,
  setStoreState,
  subscribeStore,
} from '../../state'
import { appended, changeDraft, draftKeyOf, draftOf, putMessageBack } from '../drafts'
import { focusText, focusTextUnlessTyping, writeText } from '../field/write-text'
import { keepDrafts } from '../kept-drafts'
import { addFiles, attach, chipFromAttachment, storedIn } from './attachments'

type Field = RefObject<HTMLTextAreaElement | null>

/** Takes what the rest of the window has for the message box: files, pictures, texts, and messages that come back. */
export function useOutsideInput(field: Field): void {
  useEffect(() => {
    const ends = [
      composerFilesBus.on(files => {
        addFiles(files)
        focusTextUnlessTyping(field.current)
      }),
      composerAttachBus.on(given => {
        attach(given.atts, given.replace)
        addText(field, appended(draftOf(draftKeyOf(getStoreState())).text, given.text ?? ''))
      }),
      composerTextBus.on(text => addText(field, text ?? undefined)),
      followFills(field),
      keepDrafts(),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [field])
}

function addText({ current: field }: Field, text?: string): void {
  focusText(field)
  if (field && text !== undefined) writeText(field, text)
  focusText(field)
}

/** Fills go to their conversation's draft, shown or not. Some may have come before there was a message box. */
function followFills(field: Field): () => void {
  let composing = false
  const takeWaiting = () => {
    const { composerFills } = getStoreState()
    if (composing || composerFills.length === 0) return
    setStoreState(() => ({ composerFills: [] }))
    for (const fill of composerFills) takeFill(fill, field)
  }
  takeWaiting()
  const endSubscription = subscribeStore(takeWaiting)
  // A text that changes under an input method would end its word half written.
  const listening = new AbortController()
  const { signal } = listening
  window.addEventListener('compositionstart', () => (composing = true), { signal })
  window.addEventListener(
    'compositionend',
    () => {
      composing = false
      takeWaiting()
    },
    { signal },
  )
  return () => {
    endSubscription()
    listening.abort()
  }
}

function takeFill({ convId, text, atts, replace, cut }: ComposerFill, field: Field): void {
  if (replace) {
    const gone = putMessageBack(convId, text, atts.map(chipFromAttachment), cut)
    dropAttachments(storedIn(gone), convId)
  } else changeDraft(convId, draft => ({ text: appended(draft.text, text) }))
  requestAnimationFrame(() => {
    if (getStoreState().currentId === convId) focusTextUnlessTyping(field.current)
  })
}
