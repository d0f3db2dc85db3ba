/** What an element belongs to: the question that it answers, and the form that it sends. */
import { anyOf } from '../../../shared/basics/any-of'
import { costOf, price } from '../../../shared/tools/risky-questions'
import { asRead, declines, inOtherLanguages } from '../../../shared/tools/risky-words'
import {
  actionable,
  clip,
  codeEditors,
  dialogs,
  fieldRoles,
  gridCells,
  hrefOf,
  interactiveRoles,
  isInteractive,
  leadsAway,
  pageToWrite,
  parentOf,
  roleOf,
  shownText,
  tickRoles,
  typeOf,
  wordsIn,
} from './elements'
import { nameOf, wordsOn } from './names'
import type { ElementLocation, FormFacts, PressFacts } from './records'

/** A longer text is no question, but a page, or the terms in a dialog that asks one. */
const longestQuestion = 1500
const longestDialog = 30_000
const searching =
  /(?<!re|j)(?:search|query)|filter|^q$|搜索|查找|查询|筛选|検索|검색|\bsuch(e|en|st)\b|recherche|busca|cerca|поиск/i
const toWriteIn = 'input:not([type=hidden], [type=submit], [type=button], [type=image], [type=checkbox], [type=radio])'

/**
 * The dialog that a press on the element answers, or a box of the page that may ask as well. A notice about cookies asks
 * nothing, though it speaks of all that they are for.
 */
export function factsAround(element: HTMLElement): Pick<ElementLocation, 'dialog' | 'inNotice'> {
  const { box, words, controls } = boxAround(element)
  const isTyped = controls.some(one => fieldRoles.has(roleOf(one)))
  // Whoever accepts a shop's terms and its cookie policy, both of them links, agrees to more.
  const links = [...(box?.querySelectorAll('a') ?? [])]
  const isAboutCookies = isNotice(links.reduce((rest, link) => rest.replace(shownText(link), ''), words))
  const inNotice = isAboutCookies && box !== document.body && !isTyped
  if (!box || isWord(element)) return { dialog: null, inNotice }
  const buttons = controls.filter(one => !tickRoles.has(roleOf(one))).map(one => asRead(nameOf(one, roleOf(one))))
  if (!isDialog(box) && !buttons.some(name => declines.test(name))) return { dialog: null, inNotice }
  const asked = words.replace(/.*cookie.*/gi, line => (isNotice(line) ? '' : line))
  return { dialog: { words: asked, buttons, onlyAsks: isDialog(box) && !isAboutCookies && !isTyped }, inNotice }
}

/** Not all pages say what is one, but it stays in the middle of the window. One that holds all words is the page. */
const isDialog = (element: Element) =>
  element.matches(`${dialogs}, [role=tooltip]`) ||
  (getComputedStyle(element).position === 'fixed' &&
    coversMiddle(element) &&
    shownText(element).trim() !== shownText(document.body).trim())

function coversMiddle(element: Element): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return left < innerWidth / 2 && innerWidth / 2 < right && top < innerHeight / 2 && innerHeight / 2 < bottom
}

/** Those that are sold have a price, and whether they should be deleted is a question. */
const isNotice = (words: string) => /cookie/i.test(words) && !price.test(words) && !questionsIn(words).some(costOf)
const questionsIn = (words: string) => words.split(/(?<=[.!?。！？\n])/).filter(sentence => /[?？]/.test(sentence))

/** The dialog, or else the nearest box that says something. */
function boxAround(element: Element) {
  let nearest: ReturnType<typeof contentsOf> & { box: Element | null } = { box: null, words: '', controls: [] }
  for (let box = element.matches(dialogs) ? element : parentOf(element); box; box = parentOf(box)) {
    const counts = isDialog(box)
    if (nearest.box && !counts) continue
    const longest = box.matches(dialogs) ? longestDialog : longestQuestion
    const { words, controls } = contentsOf(box, longest)
    if (words && words.length < longest) nearest = { box, words, controls }
    if (counts && nearest.box === box) break
  }
  return nearest
}

/** What is written on controls is none of its words. */
function contentsOf(box: Element, longest: number) {
  const controls: HTMLElement[] = []
  const isOwn = (element: HTMLElement) => isControl(element) && !isWord(element)
  const words = wordsIn(box, element => isOwn(element) && controls.push(element) > 0, longest)
  const lines = `${box.ariaLabel ?? ''}\n${words}`.replace(/[^\S\n]+/g, ' ').replace(/\s*\n\s*/g, '\n')
  return { words: lines.trim(), controls }
}

/** A box that hears of every press in it is none. */
function isControl(element: HTMLElement): boolean {
  const role = roleOf(element)
  return interactiveRoles.has(role) || (isInteractive(element, role) && !element.querySelector(actionable))
}

/** A link in the middle of a sentence. */
const isWord = ({ localName, previousSibling: before }: Element) =>
  localName === 'a' && before instanceof Text && /[\p{L}\p{N},]\s*$/u.test(before.data)

/** The choice that is marked in a field's list. */
export function choiceIn(field: Element): string {
  const root = field.getRootNode() as Document | ShadowRoot
  const choice = root.getElementById(field.getAttribute('aria-activedescendant') ?? '')
  return choice ? nameOf(choice, roleOf(choice)) : ''
}

export function staysByEnter(field: HTMLElement, role: string, form: FormFacts | null): boolean {
  const searches = form ? form.search || form.gets : says(field, ...fieldNames)
  const picks = role === 'combobox' && (field.ariaExpanded === 'true' || !field.matches(':read-write'))
  return searches || picks || isInCell(field) || beginsLine(field)
}

/** Some grids lay one field over whichever cell is written in. */
function isInCell(field: Element): boolean {
  const { x, y, width, height } = field.getBoundingClientRect()
  const beneath = (field.getRootNode() as Document | ShadowRoot).elementsFromPoint(x + width / 2, y + height / 2)
  return beneath.some(one => one.matches(gridCells))
}

/** Free height in which a letter goes on. The box of a chat, where Enter sends, is about as small as its text. */
const roomForLetter = 150

function beginsLine(field: HTMLElement): boolean {
  if (field.closest(codeEditors)) return true
  if (field instanceof HTMLInputElement) return false
  const text = field instanceof HTMLTextAreaElement ? field.value : shownText(pageToWrite(field) ?? field)
  const { width, height } = field.getBoundingClientRect()
  const size = Number.parseFloat(getComputedStyle(field).fontSize)
  const lines = text.split('\n').length + (text.length * size) / width
  return height - lines * size * 1.5 > roomForLetter
}

/** Some forms that say that they only ask for a page send a message all the same. */
const sends = anyOf(/^send( now| message| \(|$)|^发送$/, `^(?!.* )(${inOtherLanguages.send.source})`)

const formNames = ['action', 'id', 'class', 'aria-label']
const fieldNames = [...formNames, 'name', 'placeholder', 'type']
const says = (element: Element, ...names: string[]) =>
  names.some(name => searching.test(element.getAttribute(name) ?? ''))

/** Also around the component that the element is a part of. */
function formOf(element: Element): HTMLFormElement | null {
  const own = (element as Partial<HTMLButtonElement>).form
  if (own) return own
  for (let at: Element | null = element; at; at = parentOf(at)) if (at instanceof HTMLFormElement) return at
  return null
}

const submitting = /^(submit|image)$/

/** What a control is for its form. Of a button in a component, only that knows. */
function typeIn(control: Element): string {
  const { form, type = typeOf(control) } = control as Partial<HTMLButtonElement>
  const component = form ? undefined : ((control.getRootNode() as ShadowRoot).host as Partial<HTMLButtonElement>)
  return component?.type ?? type
}

/** Of what is pressed there, which may be a label, or what lies in a button. */
export function formFacts(pressed: Element): FormFacts | null {
  const control = pressed.closest('label')?.control ?? pressed.closest<HTMLButtonElement>('button, input') ?? pressed
  const form = formOf(control)
  if (!form) return null
  const submits = submitting.test(typeIn(control))
  // Some of its buttons stand outside of it.
  const buttons = (form.getRootNode() as Document).querySelectorAll<HTMLElement>('button, input, [type=submit]')
  const button = [...buttons].find(one => submitting.test(typeIn(one)) && formOf(one) === form)
  const name = button ? nameOf(button, 'button') : ''
  const method = (submits ? control : button)?.getAttribute('formmethod') ?? form.getAttribute('method') ?? ''
  const posts = /^post$/i.test(method)
  const [field, ...more] = form.querySelectorAll(`${toWriteIn}, textarea`)
  const isOneLine = field && more.length === 0 && !field.matches('textarea')
  const searches = isSearch(form) || searching.test(name) || (isOneLine && says(field, ...fieldNames))
  const counts = countsOf(form)
  return {
    submits,
    posts,
    gets: /^get$/i.test(method) && !counts.password && !sends.test(asRead(name)),
    button: name,
    search: Boolean(searches && (isOneLine || !posts)),
    ...counts,
  }
}

/** That of a link, or the one that a form writes what it holds into. Empty where a press does something else. */
export function addressBehind(pressed: HTMLElement): string {
  if (leadsAway(pressed)) return hrefOf(pressed)
  const { form, type } = pressed as Partial<HTMLButtonElement>
  if (!form || !submitting.test(type ?? '')) return ''
  const given = (name: string) => pressed.getAttribute(`form${name}`) ?? form.getAttribute(name) ?? ''
  const action = given('action')
  if (/^(post|dialog)$/i.test(given('method')) || !URL.canParse(action, document.baseURI)) return ''
  const address = new URL(action, document.baseURI)
  const fields = [...new FormData(form, pressed)].map(([name, value]) => [name, String(value)])
  address.search = String(new URLSearchParams(fields))
  return address.href
}

const isSearch = (form: Element) => form.matches('[role=search], :has(input[type=search])') || says(form, ...formNames)

const countsOf = (form: Element) => ({
  password: form.querySelector('input[type=password]') !== null,
  fields: form.querySelectorAll('input:not([type=hidden]), textarea, select').length,
})

/** All that counts for those who want no questions: what a real dialog asks, and a form that is plainly sent. */
export function plainFacts(element: HTMLElement): PressFacts {
  const dialog = element.closest<HTMLElement>(dialogs)
  const isQuestion = dialog && !dialog.querySelector('input:not([type=hidden]), textarea, select')
  const form = (element as Partial<HTMLInputElement>).form ?? element.closest('form')
  const button = form?.querySelector<HTMLElement>('button:not([type]), [type=submit], input[type=image]')
  const type = typeOf(element) || (element.matches('button') ? 'submit' : '')
  return {
    dialog: isQuestion ? { words: clip(wordsOn(dialog), 300), buttons: [], onlyAsks: true } : null,
    form: form && {
      submits: submitting.test(type),
      posts: false,
      gets: false,
      button: button ? nameOf(button, 'button') : '',
      search: isSearch(form),
      ...countsOf(form),
    },
    byEnter: '',
  }
}
