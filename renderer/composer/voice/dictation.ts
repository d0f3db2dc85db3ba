import { type RefObject, useRef } from 'react'
import { getStoreState, useStore } from '../../state'
import { changeDraft, draftKeyOf, draftOf } from '../drafts'
import { focusText, writeText } from '../field/write-text'
import { useVoiceInput, type VoiceInput } from './voice-input'

/** To press the microphone, the user has just left the field. Who left it longer ago no longer thinks of the caret. */
const caretCountsMs = 1500

export interface Dictation extends VoiceInput {
  /** False: the words that are waited for belong to a chat that the user has left. */
  isHere: boolean
  /** Whoever looks something up while speaking uses the same keys in a dialog or in another field. */
  takesKeys(): boolean
  onBlur(): void
}

/** Voice input whose words go into the field, where its caret was. */
export function useDictation(field: RefObject<HTMLTextAreaElement | null>): Dictation {
  const leftAt = useRef(0)
  const point = useRef<{ draft: string; at: number } | null>(null)
  /** The draft that was shown when all had been said. */
  const spokenFor = useRef<string | null>(null)
  const shown = useStore(draftKeyOf)
  const voice = useVoiceInput({
    onStart() {
      const box = field.current
      const counts = box && (document.activeElement === box || Date.now() - leftAt.current < caretCountsMs)
      point.current = counts ? { draft: draftKeyOf(getStoreState()), at: box.selectionStart } : null
      spokenFor.current = null
    },
    onSpoken() {
      spokenFor.current = draftKeyOf(getStoreState())
    },
    onEnd(spoken) {
      const key = spokenFor.current ?? draftKeyOf(getStoreState())
      const { text } = draftOf(key)
      const at = point.current?.draft === key ? point.current.at : text.length
      const before = withSpoken(text.slice(0, at), spoken)
      const whole = before + text.slice(at)
      const box = field.current
      if (!box || key !== draftKeyOf(getStoreState()) || typesElsewhere(box)) {
        return changeDraft(key, () => ({ text: whole }))
      }
      focusText(box)
      writeText(box, whole)
      focusText(box, before.length)
    },
  })
  const isHere = voice.state !== 'transcribing' || spokenFor.current === shown
  return {
    ...voice,
    isHere,
    takesKeys: () => isHere && !typesElsewhere(field.current),
    onBlur: () => void (leftAt.current = Date.now()),
  }
}

/** Whether the keys belong to another field, a menu or a dialog: the words must not draw them into the message. */
function typesElsewhere(field: HTMLTextAreaElement | null): boolean {
  const { activeElement } = document
  return activeElement !== field && activeElement?.closest('input, textarea, iframe, [data-layer]') != null
}

/** Kana, Han, Thai, Lao, Burmese and Khmer letters. */
const withoutBlanks = /[\u3040-\u30ff\p{Script=Han}\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/u

/** The words of most languages need a blank between them. */
function withSpoken(before: string, spoken: string): string {
  const meet = /[\p{L}\p{M}\p{N}_.,!?;:)]$/u.test(before) && /^[\p{L}\p{N}_"'(¿¡„«]/u.test(spoken)
  return meet && !withoutBlanks.test(before.slice(-1) + spoken.charAt(0)) ? `${before} ${spoken}` : before + spoken
}
