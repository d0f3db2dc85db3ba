import { lookUp } from '../../../shared/look-up'
import { shownText } from './elements'
import type { PageAgent } from './records'
import { elementOf } from './refs'

const ends = { top: -1e9, bottom: 1e9 }

export const prepareType: PageAgent['prepareType'] = (ref, append) => {
  const element = elementOf(ref)
  if (!element) return false
  element.focus()
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) element.select()
  else if (element.isContentEditable) getSelection()?.selectAllChildren(element)
  // The click before has left the caret in the middle of what is there.
  if (append) getSelection()?.modify('move', 'forward', 'documentboundary')
  return true
}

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

export const choose: PageAgent['choose'] = (ref, value) => {
  const list = elementOf(ref)
  if (!(list instanceof HTMLSelectElement)) return { ok: false, why: 'not a select' }
  const wanted = value.trim().toLowerCase()
  const options = [...list.options]
  const option =
    options.find(({ value, text }) => value.toLowerCase() === wanted || text.toLowerCase() === wanted) ??
    options.find(({ text }) => text.toLowerCase().includes(wanted))
  if (!option) {
    const known = options.slice(0, 30).map(({ text }) => text)
    return { ok: false, why: `no such option; options: ${known.join(' | ')}` }
  }
  list.selectedIndex = option.index
  tellOfChange(list)
  return { ok: true, text: option.text }
}

function tellOfChange(field: HTMLElement): void {
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
}

export const scroll: PageAgent['scroll'] = (direction, amount, ref) => {
  if (ref) {
    const element = elementOf(ref)
    element?.scrollIntoView({ block: 'center', behavior: 'instant' })
    return element !== null
  }
  const top = lookUp(ends, direction) ?? innerHeight * amount * (direction === 'up' ? -1 : 1)
  scrollingBox()?.scrollBy({ top, behavior: 'instant' })
  return true
}

/** The page itself, or, where it stands still, its tallest box that scrolls. */
function scrollingBox(): Element | undefined {
  const page = document.scrollingElement ?? document.documentElement
  if (page.scrollHeight > innerHeight + 4) return page
  return [...document.querySelectorAll('*')]
    .filter(box => box.scrollHeight > box.clientHeight + 20 && /auto|scroll/.test(getComputedStyle(box).overflowY))
    .sort((a, b) => b.clientHeight - a.clientHeight)[0]
}

export const find: PageAgent['find'] = text =>
  text !== '' && shownText(document.body).toLowerCase().includes(text.toLowerCase())
