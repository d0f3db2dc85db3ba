/** What an element belongs to: the question that it answers, and the form that it sends. */
import { anyOf } from '../../../shared/basics/any-of'
import { asks } from '../../../shared/tools/risky-questions'
import { asRead, cancels, inOtherLanguages, refuses } from '../../../shared/tools/risky-words'
import { dialogs, fieldRoles, isInteractive, isVisible, parentOf, roleOf, typeOf } from './elements'
import { nameOf } from './names'
import { controlsIn, piecesIn } from './pieces'
import type { FormFacts } from './records'

/** A longer text is no question, but a page. */
const longestQuestion = 1500
const searching = /search|搜索|查找|query/i
const toWriteIn = 'input:not([type=hidden], [type=submit], [type=button], [type=image], [type=checkbox], [type=radio])'

/**
 * What the dialog or the box around it asks. A notice about cookies asks nothing, though it speaks of all that they are
 * for.
 */
export function questionAround(element: Element): string {
  const { box, words } = boxAround(element)
  if (!box) return ''
  const controls = controlsIn(piecesIn(box as HTMLElement))
  const names = controls.map(({ element, role }) => asRead(nameOf(element, role)))
  const canRefuse = names.some(name => refuses.test(name) || cancels.test(name))
  const holdsFields = controls.some(({ role }) => fieldRoles.has(role))
  if (isDialog(box) && canRefuse && !holdsFields && !isNotice(words)) return words
  const asked = words.split('\n').filter(paragraph => asks.test(paragraph) && !isNotice(paragraph))
  return isDialog(box) || canRefuse ? asked.join('\n') : ''
}

/** Not all pages say what is one, but it stays in the middle of the window. */
const isDialog = (element: Element) =>
  element.matches(dialogs) || (getComputedStyle(element).position === 'fixed' && coversMiddle(element))

function coversMiddle(element: Element): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return left < innerWidth / 2 && innerWidth / 2 < right && top < innerHeight / 2 && innerHeight / 2 < bottom
}

const isNotice = (words: string) => /cookie/i.test(words)

/** The dialog, or else the nearest box that says something. */
function boxAround(element: Element): { box: Element | null; words: string } {
  let nearest: { box: Element | null; words: string } = { box: null, words: '' }
  for (let box = element.matches(dialogs) ? element : parentOf(element); box; box = parentOf(box)) {
    const counts = isDialog(box)
    if (nearest.box && !counts) continue
    const words = `${box.ariaLabel ?? ''}\n${wordsIn(box)}`.trim()
    if (words && words.length < longestQuestion) nearest = { box, words }
    if (counts && nearest.box === box) break
  }
  return nearest
}

/** What is to be read there, also in components, with breaks between blocks. What can be pressed doesn't count. */
function wordsIn(box: Element): string {
  let words = ''
  const read = (node: Node) => {
    if (words.length > longestQuestion) return
    if (node instanceof Text) words += node.data
    if (!(node instanceof HTMLElement)) return
    const isSlot = node instanceof HTMLSlotElement
    if (!isSlot && (!isVisible(node) || (node !== box && isInteractive(node, roleOf(node))))) return
    const isBlock = !getComputedStyle(node).display.startsWith('inline')
    if (isBlock) words += '\n'
    const slotted = isSlot ? node.assignedNodes() : []
    for (const child of slotted.length > 0 ? slotted : (node.shadowRoot ?? node).childNodes) read(child)
    if (isBlock) words += '\n'
  }
  read(box)
  return words
    .replace(/[^\S\n]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim()
}

/** A taller box holds a whole letter, in which Enter begins a new line. */
const tallestChatBox = 200
/** "Send money" in the head of a page has nothing to do with the search beside it. */
const sends = anyOf(/^send( now| message| \(|$)|^发送$/, `^(?!.* )(${inOtherLanguages.send.source})`)

/** The button that sends what is written in a field without a form, as in a chat: there, Enter does the same. */
export function senderBeside(field: Element): string {
  const isLow = (box: Element) => box !== document.body && box.getBoundingClientRect().height < tallestChatBox
  for (let box = parentOf(field); box && isLow(box); box = parentOf(box)) {
    const names = controlsIn(piecesIn(box as HTMLElement)).map(({ element, role }) => asRead(nameOf(element, role)))
    const sender = names.find(name => sends.test(name))
    if (sender) return sender
  }
  return ''
}

/** Of what is pressed there, which may be a label, or what lies in a button. */
export function formFacts(pressed: Element): FormFacts | null {
  const control = pressed.closest('label')?.control ?? pressed.closest<HTMLButtonElement>('button, input') ?? pressed
  const form = (control as Partial<HTMLButtonElement>).form ?? control.closest('form')
  if (!form) return null
  // The type of a component is only what its page writes.
  const type = control.matches('button, input') ? (control as HTMLButtonElement).type : typeOf(control)
  const submits = type === 'submit' || type === 'image'
  const button = form.querySelector<HTMLElement>('button:not([type]), [type=submit], input[type=image]')
  const method = (submits ? control : button)?.getAttribute('formmethod') ?? form.getAttribute('method')
  const posts = /^post$/i.test(method ?? '') && !isNotice(boxAround(form).words)
  const [field, ...more] = form.querySelectorAll(`${toWriteIn}, textarea`)
  const isOneLine = field && more.length === 0 && !field.matches('textarea')
  const says = (element: Element) =>
    ['action', 'id', 'class', 'aria-label', 'name', 'placeholder'].some(name =>
      searching.test(element.getAttribute(name) ?? ''),
    )
  const searches = form.matches('[role=search], :has(input[type=search])') || says(form) || (isOneLine && says(field))
  return {
    submits,
    posts,
    button: button ? nameOf(button, 'button') : '',
    search: Boolean(searches && (isOneLine || !posts)),
    password: form.querySelector('input[type=password]') !== null,
    fields: form.querySelectorAll('input:not([type=hidden]), textarea, select').length,
  }
}
