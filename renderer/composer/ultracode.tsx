import { type KeyboardEvent, useState } from 'react'
import { isPictureModel, isVideoModelEntry } from '../../shared/models/model-kinds'
import type { ModelChoice } from '../../shared/models/providers'
import { hasWorkflows, useStore } from '../state'

/** The word that gives a task to a workflow. */
export const ultracodeWord = /\b(ultracode)\b/i

/** Whether the word in the text counts, and the keys by which the user says that it was only a word. */
export function useUltracode(text: string, choice: ModelChoice | undefined) {
  const listens = useStore(state => hasWorkflows(state) && state.settings?.agents?.ultracodeKeyword !== false)
  const makesMedia = choice && (isVideoModelEntry(choice.model) || isPictureModel(choice.model.id))
  const named = listens && !makesMedia && ultracodeWord.test(text)
  const [dismissed, setDismissed] = useState(false)
  if (dismissed && !named) setDismissed(false)
  const on = named && !dismissed

  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>): boolean => {
    if (!on || !(isDismissKey(event) || isBackspaceBehindWord(event))) return false
    event.preventDefault()
    setDismissed(true)
    return true
  }
  return { on, onKeyDown }
}

/** Alt+W. On a Mac Alt makes another character of it. */
function isDismissKey({ altKey, ctrlKey, metaKey, code, key }: KeyboardEvent): boolean {
  return altKey && !ctrlKey && !metaKey && (code === 'KeyW' || key.toLowerCase() === 'w')
}

function isBackspaceBehindWord({ key, currentTarget }: KeyboardEvent<HTMLTextAreaElement>): boolean {
  const { selectionStart, selectionEnd, value } = currentTarget
  const before = value.slice(0, selectionStart)
  return key === 'Backspace' && selectionStart === selectionEnd && /\bultracode$/i.test(before)
}
