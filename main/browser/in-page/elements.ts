/** What an element is to a person: whether it is seen, what kind of thing it is, and whether it is there to be pressed. */
import { lookUp } from '../../../shared/basics/look-up'
import { ellipsize, oneLine } from '../../../shared/basics/values'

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

export const tickRoles = new Set(['checkbox', 'radio', 'switch'])

export const interactiveRoles = new Set([
  ...fieldRoles,
  ...tickRoles,
  ...'button link slider tab option treeitem menuitem menuitemcheckbox menuitemradio'.split(' '),
])

const writable = '[contenteditable]:not([contenteditable=false])'

/** Whatever has a number in every page. */
export const actionable = [
  'a[href], button, summary, input:not([type=hidden]), select, textarea, [onclick], [tabindex="0"]',
  writable,
  ...[...interactiveRoles].map(role => `[role=${role}]`),
].join()

export const textBlocks =
  'p, li, td, th, dd, dt, blockquote, figcaption, pre, caption, label, span, em, strong, b, i, small, code, time, h1, h2, h3, h4, h5, h6'
export const frames = 'iframe, frame'
export const dialogs = 'dialog[open], [role$=dialog]:not([aria-hidden=true]), [aria-modal=true]'
/** They draw what is written themselves, and keep the field that has the keyboard out of sight. */
export const codeEditors = '.CodeMirror, .ace_editor, .monaco-editor'
/** Cells that have the keyboard one by one. Many open for writing on a double click, and show no field before. */
export const gridCells =
  '[role=gridcell][tabindex]:not([aria-readonly=true], [aria-disabled=true]), td[data-x][data-y]:not(.readonly)'
export const ticks = 'input:is([type=checkbox], [type=radio])'

/** On one line, and no longer than `length`. The signs of icon fonts are no text, nor is what has no width. */
export function clip(text: string | null | undefined, length: number): string {
  return ellipsize(oneLine((text ?? '').replace(/[\p{Co}\u200b]/gu, ' ')), length)
}

/** What a person reads there: without what is hidden, and with breaks between blocks. */
export function shownText(element: Element | null | undefined): string {
  // What stands in a frame is no `HTMLElement` of this window.
  // biome-ignore lint/performance/useDomNodeTextContent: that would also tell what is hidden
  return element && 'innerText' in element ? String(element.innerText) : ''
}

/**
 * As it is seen, also in components, with breaks between blocks, and without the elements that are left out. It may end
 * once it is longer than `longest`.
 */
export function wordsIn(box: Element, leavesOut: (element: HTMLElement) => boolean, longest = Infinity): string {
  let words = ''
  const read = (node: Node) => {
    if (words.length > longest) return
    if (node instanceof Text) words += node.data
    if (node instanceof SVGSVGElement)
      words += [...node.querySelectorAll('text')].map(text => `\n${text.textContent}`).join('')
    if (!(node instanceof HTMLElement)) return
    if (node instanceof HTMLBRElement) words += '\n'
    const hasBox = !node.matches('slot, option, optgroup')
    if ((hasBox && !isVisible(node)) || (node !== box && leavesOut(node))) return
    const isBlock = !getComputedStyle(node).display.startsWith('inline')
    if (isBlock) words += '\n'
    const slotted = node instanceof HTMLSlotElement ? node.assignedNodes() : []
    for (const child of slotted.length > 0 ? slotted : (node.shadowRoot ?? node).childNodes) read(child)
    if (isBlock) words += '\n'
  }
  read(box)
  return words
}

/**
 * What can be written on in a frame: mail services and forums keep their editors in one. Null in those of other sites,
 * and where a press on the middle of the frame would do something else.
 */
export function pageToWrite(frame: Element): HTMLElement | null {
  const page = frame instanceof HTMLIFrameElement ? frame.contentDocument : null
  if (!page?.body) return null
  if (page.designMode === 'on' || page.body.isContentEditable) return page.body
  const middle = page.elementFromPoint(frame.clientWidth / 2, frame.clientHeight / 2)
  const box = middle?.closest<HTMLElement>(writable)
  if (box) return box
  const [only, ...others] = page.querySelectorAll<HTMLElement>(actionable)
  return only?.matches(writable) && others.every(one => only.contains(one)) ? only : null
}

export function isVisible(element: HTMLElement): boolean {
  return isDrawn(element) || standInOf(element) !== undefined
}

/**
 * Pages hide a field and draw another: a tick box in its label, the field of a list in the box around it. That is what
 * people see and press.
 */
export function standInOf(field: HTMLElement): HTMLElement | undefined {
  if (!field.matches('input, select, textarea')) return undefined
  const label = field.matches(ticks) && [...((field as HTMLInputElement).labels ?? [])].find(isSeen)
  if (label) return label
  const next = field.nextElementSibling
  if (next instanceof HTMLElement && isDrawnTick(next)) return next
  if (isSeen(field) || !field.checkVisibility({ visibilityProperty: true })) return undefined
  let around = field.parentElement
  while (around && !isSeen(around)) around = around.parentElement
  // A field that is tiny or out of the way is there for programs, to give them away.
  const { width, height } = field.getBoundingClientRect()
  if (!around || Math.min(width, height) < leastField || !holdsMiddleOf(around, field)) return undefined
  return around.getBoundingClientRect().height < 4 * height ? around : undefined
}

/** Some pages take a tick box out of what is drawn, and put a picture of it behind. */
export function isDrawnTick(element: HTMLElement): boolean {
  const field = element.previousElementSibling
  const isGone = field?.matches(ticks) && !field.checkVisibility()
  return Boolean(isGone) && !element.matches(`label, ${actionable}`) && isSeen(element) && isPressed(element)
}

const leastField = 8

const isSeen = (element: HTMLElement) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true })

/** Whoever presses the element, which is done in its middle, then presses the box. */
export function holdsMiddleOf(box: Element, element: Element): boolean {
  const { left, top, right, bottom } = box.getBoundingClientRect()
  const { x, y, width, height } = element.getBoundingClientRect()
  const [middle, centre] = [x + width / 2, y + height / 2]
  return left <= middle && middle <= right && top <= centre && centre <= bottom
}

export function isDrawn(element: HTMLElement): boolean {
  const { display, visibility, opacity, position, overflowY } = getComputedStyle(element)
  if (visibility !== 'visible' || opacity === '0') return false
  if (display !== 'contents' && !element.checkVisibility()) return false // also what is closed, or in no slot
  const { width, height } = element.getBoundingClientRect()
  // Pages that draw a field of their own leave the other one as a single dot.
  if (element.matches('input, select, textarea')) return width > 1 && height > 1
  const holdsMore = element.firstElementChild !== null || element.shadowRoot !== null
  if (position === 'fixed' || holdsMore) return overflowY === 'visible' || (width >= 1 && height >= 1)
  return width >= 1 || height >= 1
}

export const typeOf = (element: Element) => element.getAttribute('type')?.toLowerCase() ?? ''

/** What people have written in a field. */
export function writtenIn(field: HTMLElement): string {
  if ('value' in field) return String(field.value ?? '')
  return field.isContentEditable ? (field.textContent ?? '') : ''
}

/** Empty when it has none. */
export function roleOf(element: HTMLElement): string {
  const tag = element.localName
  if (element.matches(codeEditors) || pageToWrite(element)) return 'textbox'
  const given = element.getAttribute('role')?.trim().split(/\s/)[0]
  if (given) return given === 'combobox' && holdsField(element) ? '' : given
  if (tag === 'a' && element.hasAttribute('href')) return 'link'
  if (tag === 'input') return lookUp(inputRoles, typeOf(element)) ?? 'textbox'
  if (element.isContentEditable && !element.parentElement?.isContentEditable) return 'textbox'
  return /^h[1-6]$/.test(tag) ? 'heading' : (lookUp(tagRoles, tag) ?? '')
}

/** Some pages say of the box around a field that it is the field. */
const holdsField = (box: Element) => [...box.querySelectorAll<HTMLElement>('input, select')].some(isVisible)

/** What people would press or write in: by its role, or because the mouse shows a hand where it begins. */
export function isInteractive(element: HTMLElement, role: string): boolean {
  if (interactiveRoles.has(role)) return true
  // A link that leads nowhere is there to be pressed, and so is the head of a column that can be sorted.
  if (element.matches('a:not([href], [name], [id]), [draggable=true], [aria-sort], th[tabindex="0"]')) return true
  if (!isPressed(element)) return false
  if (element.matches('[onclick], [tabindex="0"]')) return true
  const field = element.closest('label')?.control
  if (field && isVisible(field)) return false // it hands the press on
  return !isPressed(parentOf(element))
}

export const isPressed = (element: Element | null) =>
  element !== null && /^(pointer|grab|move)$/.test(getComputedStyle(element).cursor)

/** As the page is drawn: through the slots and the roots of components. */
export function parentOf(element: Element): Element | null {
  return element.assignedSlot ?? element.parentElement ?? (element.parentNode as ShadowRoot | null)?.host ?? null
}

/** The whole box that is pressed for an element. */
export function pressedBoxOf(element: Element): Element {
  const parent = parentOf(element)
  return isPressed(parent) && parent ? pressedBoxOf(parent) : element
}

/** What has the keyboard, also inside a component. */
export function activeElement(): Element | null {
  let active = document.activeElement
  while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement
  return active
}

/** Its whole address; empty when it is no link. */
export const hrefOf = (element: Element) => (element instanceof HTMLAnchorElement ? element.href : '')

/** A link that only goes somewhere. With an empty address, or a script in its place, it is there to be pressed. */
export const leadsAway = (element: Element) =>
  hrefOf(element) !== '' && !/^\s*(javascript:|#?!?\s*$)/i.test(element.getAttribute('href') ?? '')
