import { type KeyboardEvent, useRef } from 'react'
import { getStoreState, isLoopActive, openRewind, stopLoop } from '../../state'
import { type ComposerDraft, wholeText } from '../drafts'
import { isRunning } from '../send'

/** Two presses within this time count as one wish. */
const twiceMs = 600
const never = Number.NEGATIVE_INFINITY

/** Escape in an empty box: ends the conversation's loop, or pressed twice goes back to an earlier message. */
export function useEmptyEscape(draft: ComposerDraft) {
  const lastEscape = useRef(never)
  return (event: KeyboardEvent): boolean => {
    const before = lastEscape.current
    lastEscape.current = never // whoever sends a message between two presses didn't press it twice
    const state = getStoreState()
    const { currentId } = state
    if (event.key !== 'Escape' || event.repeat || wholeText(draft).trim() || currentId === null) return false
    if (isLoopActive(state, currentId)) {
      event.preventDefault()
      void stopLoop(currentId)
      return true
    }
    if (draft.chips.length > 0 || isRunning(state)) return false
    if (event.timeStamp - before >= twiceMs) {
      lastEscape.current = event.timeStamp
      return true
    }
    event.preventDefault()
    event.stopPropagation()
    openRewind()
    return true
  }
}
