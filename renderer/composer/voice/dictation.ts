import { type RefObject, useRef } from 'react'
import { getStoreState } from '../../state'
import { draftKeyOf } from '../drafts'
import { focusText, writeText } from '../field/write-text'
import { useVoiceInput, type VoiceInput } from './voice-input'

/** To press the microphone, the user has just left the field. Who left it longer ago no longer thinks of the caret. */
const caretCountsMs = 1500

/** Voice input whose words go into the field, where its caret was. */
export function useDictation(field: RefObject<HTMLTextAreaElement | null>): VoiceInput & { onBlur(): void } {
  const leftAt = useRef(0)
  const point = useRef<{ draft: string; at: number } | null>(null)
  const voice = useVoiceInput({
    onStart() {
      const box = field.current
      const counts = box && (document.activeElement === box || Date.now() - leftAt.current < caretCountsMs)
      point.current = counts ? { draft: draftKeyOf(getStoreState()), at: box.selectionStart } : null
    },
    onEnd(spoken) {
      const box = field.current
      if (!box) return
      const { value } = box
      const at = point.current?.draft === draftKeyOf(getStoreState()) ? point.current.at : value.length
      const before = withSpoken(value.slice(0, at), spoken)
      focusText(box)
      writeText(box, before + value.slice(at))
      focusText(box, before.length)
    },
  })
  return { ...voice, onBlur: () => void (leftAt.current = Date.now()) }
}

/** Latin words need a blank between them. */
function withSpoken(before: string, spoken: string): string {
  return /[\w.,!?;:)]$/.test(before) && /^[\w"'(]/.test(spoken) ? `${before} ${spoken}` : before + spoken
}
