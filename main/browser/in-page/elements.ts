/** What an element is to a person: whether it is seen, what kind of thing it is, and what it is called. */
import { lookUp } from '../../../shared/look-up'
import { ellipsize, oneLine } from '../../../shared/values'

const tagRoles: Record<string, string> = {
  button: 'button',
  summary: 'button',
  select: 'combobox',
  textarea: 'textbox',
  img: 'img',
}

const inputRoles: Record<string, string> = {
  hidden: '',
  button: 'button',
  submit: 'button',
  reset: 'button',
  image: 'button',
  file: 'button',
  checkbox: 'checkbox',
  radio: 'radio',
  range: 'slider',
  number: 'spinbutton',
  search: 'searchbox',
}

export const fieldRoles = new Set(['textbox', 'searchbox', 'combobox', 'spinbutton'])

export const interactiveRoles = new Set([
  ...fieldRoles,
  ...'button link checkbox radio switch slider tab option treeitem menuitem menuitemcheckbox menuitemradio'.split(' '),
])

/** On one line, and no longer than `length`. */
export function clip(text: string | null | undefined, length: number): string {
  return ellipsize(oneLine(text ?? ''), length)
}

/** What a person reads there: without what is hidden, and with breaks between blocks. */
export function shownText(element: Element | null | undefined): string {
  // biome-ignore lint/performance/useDomNodeTextContent: that would also tell what is hidden
  return element instanceof HTMLElement ? element.innerText : ''
}

export function isVisible(element: HTMLElement): boolean {
  return isDrawn(element) || labelInPlaceOf(element) !== undefined
}

/** Pages hide a tick box and draw another in its label. That is what people see and press. */
export function labelInPlaceOf(element: HTMLElement): HTMLLabelElement | undefined {
  if (!element.matches('input:is([type=checkbox], [type=radio])')) return undefined
  const labels = (element as HTMLInputElement).labels ?? []
  return [...labels].find(label => label.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
}

function isDrawn(element: HTMLElement): boolean {
  const { display, visibility, opacity, position } = getComputedStyle(element)
  if (display === 'none' || visibility !== 'visible' || opacity === '0') return false
  if (element.matches('details:not([open]) > :not(summary)')) return false // by their styles they seem to be shown
  if (position === 'fixed' || element.firstElementChild || element.shadowRoot) return true
  const { width, height } = element.getBoundingClientRect()
  return width >= 1 || height >= 1
}

export const typeOf = (element: Element) => element.getAttribute('type')?.toLowerCase() ?? ''

/** Empty when it has none. */
export function roleOf(element: HTMLElement): string {
  const tag = element.localName
  const given = element.getAttribute('role')?.trim().split(/\s/)[0]
  if (given) return given
  if (tag === 'a' && element.hasAttribute('href')) return 'link'
  if (tag === 'input') return lookUp(inputRoles, typeOf(element)) ?? 'textbox'
  if (element.isContentEditable && !element.parentElement?.isContentEditable) return 'textbox'
  return /^h[1-6]$/.test(tag) ? 'heading' : (lookUp(tagRoles, tag) ?? '')
}

export function isInteractive(element: HTMLElement, role: string): boolean {
  if (interactiveRoles.has(role)) return true
  const listens = element.hasAttribute('onclick') || element.getAttribute('tabindex') === '0'
  return listens && getComputedStyle(element).cursor === 'pointer'
}

export function nameOf(element: HTMLElement, role: string): string {
  for (const text of possibleNames(element, role)) if (text?.trim()) return clip(text, 80)
  return ''
}

/** The best first. */
function* possibleNames(element: HTMLElement, role: string): Generator<string | null | undefined> {
  const attribute = (name: string) => element.getAttribute(name)
  yield* possibleLabels(element)
  if (fieldRoles.has(role)) yield* ['placeholder', 'title', 'name'].map(attribute)
  if (element.matches('input:is([type=button], [type=submit], [type=reset])')) yield attribute('value')
  if (element.matches('input[type=submit]')) yield 'Submit'
  if (element.matches('img, input[type=image]')) yield* ['alt', 'title'].map(attribute)
  if (role !== 'textbox' && role !== 'searchbox') yield* [shownText(element), element.textContent]
  yield element.querySelector('img[alt]:not([alt=""])')?.getAttribute('alt')
  yield element.querySelector('svg[aria-label]')?.getAttribute('aria-label')
  yield attribute('title')
  // The button of a component shows what the page has put into its slot.
  yield element
    .querySelector('slot')
    ?.assignedNodes({ flatten: true })
    .map(node => node.textContent)
    .join(' ')
}

function* possibleLabels(element: HTMLElement): Generator<string | null | undefined> {
  const root = element.getRootNode() as Document | ShadowRoot
  const id = element.getAttribute('id')
  yield element.getAttribute('aria-label')
  const parts = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? []
  yield parts.map(part => shownText(root.getElementById(part))).join(' ')
  if (id) yield shownText(root.querySelector(`label[for="${CSS.escape(id)}"]`))
  const around = element.parentElement?.closest('label')
  if (!around?.control || around.control === element) yield shownText(around) // else it is just a link in it
}

/** What has the keyboard, also inside a component. */
export function activeElement(): Element | null {
  let active = document.activeElement
  while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement
  return active
}

/** Its whole address; empty when it is no link. */
export const hrefOf = (element: Element) => (element instanceof HTMLAnchorElement ? element.href : '')
