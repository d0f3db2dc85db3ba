/** What an element is called by people who see it. */
import { actionable, clip, fieldRoles, interactiveRoles, isVisible, shownText, standInOf, tickRoles } from './elements'

export const longestName = 80

export function nameOf(element: HTMLElement, role: string): string {
  for (const text of possibleNames(element, role)) if (clip(text, longestName)) return clip(text, longestName)
  return ''
}

/** The best first. */
function* possibleNames(element: HTMLElement, role: string): Generator<string | null | undefined> {
  const attribute = (name: string) => element.getAttribute(name)
  for (const label of possibleLabels(element)) yield label && (fieldRoles.has(role) ? label : withWords(label, element))
  if (fieldRoles.has(role)) yield* ['placeholder', 'title', 'name'].map(attribute)
  if (element.matches('input:is([type=button], [type=submit], [type=reset])')) yield attribute('value')
  if (element.matches('input[type=submit]')) yield 'Submit'
  if (element.matches('img, input[type=image]')) yield* ['alt', 'title'].map(attribute)
  const holdsText = element.matches('select') || role === 'textbox' || role === 'searchbox'
  if (!holdsText) yield* [wordsOn(element), shownText(element), element.textContent]
  yield element.querySelector('img[alt]:not([alt=""])')?.getAttribute('alt')
  yield element.querySelector('[aria-label]:is(svg, [role=img])')?.getAttribute('aria-label')
  yield attribute('title')
  yield slottedText(element)
  if (tickRoles.has(role)) yield shownText(standInOf(element))
  if (interactiveRoles.has(role) && role !== 'button' && role !== 'link') return
  // Words that only the page's style writes, and in the end what its makers call it.
  for (const part of ['::before', '::after']) {
    const { content, fontFamily } = getComputedStyle(element, part)
    if (!/icon|awesome|glyph|symbol/i.test(fontFamily)) yield /^"(.*)"$/.exec(content)?.[1]
  }
  const icon = element.querySelector('i[class], svg[class]')
  const named = icon ?? (element.hasAttribute('class') ? element : element.querySelector('[class]'))
  yield clip(named?.getAttribute('class')?.trim().replace(/^|\s+/g, '.'), 40)
}

/** The button of a component shows what the page has put into its slots. */
function slottedText(element: Element): string {
  const nodes = [...element.querySelectorAll('slot')].flatMap(slot => slot.assignedNodes({ flatten: true }))
  return nodes.map(node => node.textContent).join(' ')
}

/** "Choose a month: May". A button's label may leave out what the button shows. */
function withWords(label: string, element: HTMLElement): string {
  const words = clip(wordsOn(element), 30)
  return !/[\p{L}\p{N}]/u.test(words) || label.toLowerCase().includes(words.toLowerCase())
    ? label
    : `${label}: ${words}`
}

/** Its own words, without those of other things to press in it: a branch of a tree is not named after its leaves. */
export function wordsOn(element: HTMLElement): string {
  return element.querySelector(actionable) ? [...wordsBeside(element)].join(' ') : shownText(element)
}

function* wordsBeside(element: HTMLElement): Generator<string> {
  for (const node of element.childNodes) {
    if (node instanceof Text) yield node.data
    else if (node instanceof HTMLElement && !node.matches(actionable) && isVisible(node)) yield* wordsBeside(node)
  }
}

function* possibleLabels(element: HTMLElement): Generator<string | null | undefined> {
  const root = element.getRootNode() as Document | ShadowRoot
  const id = element.getAttribute('id')
  yield element.getAttribute('aria-label')
  const parts = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? []
  yield parts.map(part => shownText(root.getElementById(part))).join(' ')
  if (id) yield shownText(root.querySelector(`label[for="${CSS.escape(id)}"]`))
  const around = element.parentElement?.closest('label')
  if (!around || (around.control && around.control !== element)) return // it is just a link in it
  yield* [wordsOn(around), slottedText(around)]
}
