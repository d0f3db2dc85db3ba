import { type FormEvent, type RefObject, useEffect, useRef } from 'react'
import { changeDraft, draftOf } from '../drafts'

type Field = HTMLTextAreaElement

/** Cut or dragged away is only what the field shows. */
const takenElsewhere = ['deleteByCut', 'deleteByDrag']

/** Whether the whole text is about to be replaced. */
export function isAllSelected({ value, selectionStart, selectionEnd }: Field): boolean {
  return value !== '' && selectionEnd - selectionStart === value.length
}

/**
 * Takes what the user types in a field to its draft. Who deletes all of the text, or types over it, also means the part
 * that is folded away before it, and undoing brings back both.
 */
export function useTypedText(field: RefObject<Field | null>, key: string): (event: FormEvent<Field>) => void {
  const replacesAll = useRef(false)
  /** What was folded away before the texts that undoing can bring back. */
  const foldedBefore = useRef(new Map<string, string | undefined>())

  useEffect(() => {
    const { current } = field
    if (!current) return
    const listen = ({ inputType }: InputEvent) => {
      replacesAll.current = isAllSelected(current) && !takenElsewhere.includes(inputType)
      if (replacesAll.current || isUndoing(inputType)) foldedBefore.current.set(current.value, draftOf(key).folded)
    }
    current.addEventListener('beforeinput', listen)
    return () => {
      current.removeEventListener('beforeinput', listen)
      foldedBefore.current.clear()
    }
  }, [field, key])

  return ({ currentTarget: { value }, nativeEvent }) => {
    const isKnown = isUndoing((nativeEvent as InputEvent).inputType) && foldedBefore.current.has(value)
    changeDraft(key, ({ folded }) => ({
      text: value,
      folded: isKnown ? foldedBefore.current.get(value) : replacesAll.current ? undefined : folded,
    }))
    replacesAll.current = false
  }
}

/** `historyUndo` and `historyRedo`. A script's own event has no type. */
const isUndoing = (inputType?: string) => inputType?.startsWith('history') === true
