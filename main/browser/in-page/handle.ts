import { lookUp } from '../../../shared/basics/look-up'
import {
  activeElement,
  clip,
  codeEditors,
  fieldRoles,
  gridCells,
  holdsMiddleOf,
  pageToWrite,
  roleOf,
  wordsIn,
} from './elements'
import { isCovered } from './locate'
import type { PageAgent } from './records'
import { elementOf } from './refs'

const ends = { top: -1e9, bottom: 1e9 }

export const prepareType: PageAgent['prepareType'] = (ref, append) => {
  const named = elementOf(ref)
  const element = named?.matches(gridCells) ? fieldOf(named) : (named && fieldOver(named)) || named
  if (!(element instanceof HTMLElement)) return false
  if (element.matches(codeEditors)) {
    pressInEditor(append ? 'end' : 'all')
    return true
  }
  element.focus()
  const page = pageToWrite(element)
  page?.focus()
  const selection = writingPage().getSelection()
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select()
  else if (page || element.isContentEditable) selection?.selectAllChildren(page ?? element)
  // The click before has left the caret in the middle of what is there.
  if (append) selection?.modify('move', 'forward', 'documentboundary')
  return true
}

/** What a cell has opened to be written in, which may lie above it. Null when another one has the keyboard. */
function fieldOf(cell: Element): Element | null {
  const field = activeElement()
  return field && (cell.contains(field) || holdsMiddleOf(field, cell)) ? field : null
}

/** A click into some fields opens a layer over them, which has a field of its own to write in. */
function fieldOver(named: Element): Element | null {
  const field = activeElement()
  const isOther = field instanceof HTMLElement && !named.contains(field) && fieldRoles.has(roleOf(field))
  return isOther && field.matches(':read-write') && isCovered(named) ? field : null
}

/** The page that has the caret: the editor's own, where that stands in a frame. */
const writingPage = (): Document => {
  const active = activeElement()
  return (active && pageToWrite(active)?.ownerDocument) ?? document
}

/** Only the editor knows what is written in it. It has been clicked into, and listens to the keys that people use. */
function pressInEditor(what: 'all' | 'end'): void {
  const isMac = /mac/i.test(navigator.platform)
  const end = isMac ? { key: 'ArrowDown', keyCode: 40 } : { key: 'End', keyCode: 35 }
  const key = what === 'all' ? { key: 'a', code: 'KeyA', keyCode: 65 } : { ...end, code: end.key }
  const event = { ...key, ctrlKey: !isMac, metaKey: isMac, bubbles: true, cancelable: true, composed: true }
  activeElement()?.dispatchEvent(new KeyboardEvent('keydown', event))
}

/** What is typed into these at once they indent anew, or cut after its first line. What is pasted they take as it is. */
const pastesBetter = '.monaco-editor, [data-lexical-editor], .public-DraftEditor-content'

export const paste: PageAgent['paste'] = text => {
  const field = activeElement()
  if (!field?.closest(pastesBetter)) return false
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true })
  return !field.dispatchEvent(event) // else nobody has taken it
}

export const roomFor: PageAgent['roomFor'] = append => {
  const field = activeElement()
  const isText = field instanceof HTMLTextAreaElement || (field instanceof HTMLInputElement && field.type !== 'number')
  if (!isText || field.maxLength < 0) return null
  return field.maxLength - (append ? field.value.length : 0)
}

export const hasSelection: PageAgent['hasSelection'] = () =>
  String(writingPage().getSelection()) !== '' || activeElement()?.closest(codeEditors) != null

export const fill: PageAgent['fill'] = (ref, value) => {
  const field = elementOf(ref)
  if (!(field instanceof HTMLInputElement) || field.disabled || field.readOnly) return false
  const before = field.value
  field.focus()
  field.value = value
  if (field.value.toLowerCase() !== value.toLowerCase()) {
    field.value = before
    return false
  }
  tellOfChange(field)
  return true
}

export const optionFor: PageAgent['optionFor'] = (ref, value) => {
  const found = optionIn(elementOf(ref), value)
  return 'why' in found ? null : found.option.text
}

/** Only what a person could choose. */
function optionIn(
  list: Element | null,
  value: string,
): { list: HTMLSelectElement; option: HTMLOptionElement } | { why: string } {
  if (!(list instanceof HTMLSelectElement)) {
    return { why: 'not a select; click it and then the option that you want' }
  }
  const all = [...list.options]
  const wanted = value.trim().toLowerCase()
  const option =
    all.find(({ value, text }) => value.toLowerCase() === wanted || text.toLowerCase() === wanted) ??
    all.find(({ text }) => text.toLowerCase().includes(wanted))
  if (!option) {
    const known = all.slice(0, 30).map(({ text }) => text)
    return { why: `no such option; options: ${known.join(' | ')}` }
  }
  if (list.matches(':disabled')) return { why: 'the list is disabled' }
  return option.matches(':disabled') ? { why: 'the option is disabled' } : { list, option }
}

export const choose: PageAgent['choose'] = (ref, value) => {
  const found = optionIn(elementOf(ref), value)
  if ('why' in found) return { ok: false, why: found.why }
  const { list, option } = found
  option.selected = !(list.multiple && option.selected)
  tellOfChange(list)
  const chosen = [...list.selectedOptions].map(({ text }) => text)
  return { ok: true, text: option.text, ...(list.multiple && { chosen }) }
}

function tellOfChange(field: HTMLElement): void {
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
}

export const scroll: PageAgent['scroll'] = (direction, amount, ref) => {
  if (ref) {
    const element = elementOf(ref)
    element?.scrollIntoView({ block: 'center', behavior: 'instant' })
    return element ? 'page' : 'gone'
  }
  const top = lookUp(ends, direction) ?? innerHeight * amount * (direction === 'up' ? -1 : 1)
  // At its left, the browser may list the pages.
  if (document.contentType === 'application/pdf') return { x: innerWidth * 0.8, y: innerHeight / 2, dy: top }
  const page = document.scrollingElement ?? document.documentElement
  const stands = page.scrollHeight <= innerHeight + 4
  const box = [page, ...scrollingBoxes()].find(one => moves(one, top))
  return box ? (box === page || stands ? 'page' : 'box') : 'nothing'
}

function moves(box: Element, top: number): boolean {
  const before = box.scrollTop
  box.scrollBy({ top, behavior: 'instant' })
  return box.scrollTop !== before
}

/** Boxes on the screen that hold more than they show, the tallest first. */
export function scrollingBoxes(): Element[] {
  return [...document.querySelectorAll('body *')]
    .filter(box => box.scrollHeight > box.clientHeight + 20 && /auto|scroll/.test(getComputedStyle(box).overflowY))
    .filter(box => {
      const { top, bottom, height } = box.getBoundingClientRect()
      return height > 0 && bottom > 0 && top < innerHeight
    })
    .sort((a, b) => b.clientHeight - a.clientHeight)
}

export const find: PageAgent['find'] = text => {
  const even = (words: string) => clip(words, Number.POSITIVE_INFINITY).toLowerCase()
  const isWritten = (element: HTMLElement) => /^(textbox|searchbox)$/.test(roleOf(element)) // maybe by the model itself
  return even(wordsIn(document.body, isWritten)).includes(even(text))
}
