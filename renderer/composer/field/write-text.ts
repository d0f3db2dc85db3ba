import { giveKeyboard } from '../../kit/layers/layers'

/** What may change in one undoable step: editing commands take a millisecond for every line. */
const longestAdded = 1000
const longestRemoved = 10_000

/**
 * Puts a text into the field as if it had been typed: Ctrl+Z brings back what stood there, unless it was long. The caret
 * stays with the words that it was at.
 */
export function writeText(field: HTMLTextAreaElement, text: string): void {
  const { value: old, selectionEnd } = field
  if (old === text) return
  const shorter = Math.min(old.length, text.length)
  let start = 0
  while (start < shorter && old[start] === text[start]) start++
  let same = 0
  while (same < shorter - start && old.at(-1 - same) === text.at(-1 - same)) same++
  const added = text.slice(start, text.length - same)
  const removed = old.length - same - start
  const behind = old.length - selectionEnd
  const caret = behind <= same ? text.length - behind : Math.min(selectionEnd, start + added.length)

  if (document.activeElement === field && added.length <= longestAdded && removed <= longestRemoved) {
    field.setSelectionRange(start, start + removed)
    document.execCommand(added ? 'insertText' : 'delete', false, added)
  }
  if (field.value === text && field.selectionEnd === caret) return
  if (field.value !== text) field.value = text // also when the command halved a character
  field.setSelectionRange(caret, caret)
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/** Goes on writing in the field, by default at the end. */
export function focusText(field: HTMLTextAreaElement | null, caret = field?.value.length ?? 0): void {
  if (!field) return
  giveKeyboard(field)
  field.setSelectionRange(caret, caret)
}

/** For what comes by itself: whoever types in another field of the window goes on there. */
export function focusTextUnlessTyping(field: HTMLTextAreaElement | null): void {
  const { activeElement } = document
  const elsewhere = activeElement !== field && activeElement?.matches('input, textarea, iframe, [contenteditable]')
  if (!elsewhere || activeElement?.closest('[data-layer]')) focusText(field)
}
