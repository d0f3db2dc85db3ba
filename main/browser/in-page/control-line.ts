/*
 * Turns one element of a page into a single line of text that tells its role, name, value, states,
 * target and place. The parts come from small helpers, which read the live element and give an
 * empty string or list when there is nothing to tell; controlLine drops those and joins the rest
 * with spaces. Nothing is kept between calls, and the page is not changed.
 */
import { ellipsize } from '../../../shared/basics/values'
import {
  activeElement,
  clip,
  codeEditors,
  fieldRoles,
  hrefOf,
  interactiveRoles,
  pageToWrite,
  pressedBoxOf,
  shownText,
  tickRoles,
  typeOf,
  writtenIn,
} from './elements'
import { nameOf } from './names'
import { isSecret } from './secrets'

const plainTypes = ['', 'text', 'button', 'checkbox', 'radio', 'search']
const listedOptions = 12
const longestCode = 4000

/** Something to act on, as in `checkbox "Agree" (unchecked, required)`. */
export function controlLine(element: HTMLElement, role: string): string {
  const states = stateWords(element, role)
  const name = nameOf(element, role)
  const hint = clip(element.getAttribute('placeholder'), 80)
  return [
    interactiveRoles.has(role) ? role : isDraggable(element) ? 'draggable' : 'clickable',
    JSON.stringify(name),
    hint && hint !== name && `placeholder=${JSON.stringify(hint)}`,
    kindText(element),
    valueText(element, role),
    states.length > 0 && `(${states.join(', ')})`,
    role === 'link' && linkText(element),
    placeText(element),
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * Pages that drag by script may set no attribute, so the cursor counts as well.
 */
const isDraggable = (element: Element) =>
  element.matches('[draggable=true]') || /^(grab|move)$/.test(getComputedStyle(element).cursor)

function kindText(element: HTMLElement): string {
  const type = element.localName === 'input' ? typeOf(element) : ''
  if (type === 'submit') return '(submits a form)'
  // An input of type email gives type=email, while a checkbox gives nothing, as its role already
  // tells.
  return plainTypes.includes(type) ? '' : `type=${type}`
}

function valueText(element: HTMLElement, role: string): string {
  const quoted = (text: string | null | undefined, length: number) => `value=${JSON.stringify(clip(text, length))}`
  if (element instanceof HTMLSelectElement) {
    const options = [...element.options]
    const listed = options.slice(0, listedOptions).map(option => clip(option.text, 30))
    // Of 15 options, 12 are listed and then this sign that there are more.
    if (options.length > listedOptions) listed.push('…')
    const chosen = [...element.selectedOptions].map(option => clip(option.text, 40)).join(' | ')
    return `${quoted(chosen, 400)} options: ${listed.join(' | ')}`
  }
  if (element instanceof HTMLInputElement && element.files) {
    return quoted([...element.files].map(({ name }) => name).join(' | '), 400) // whether there are any, nothing else tells
  }
  const value = 'value' in element ? String(element.value ?? '') : undefined
  // A slider is not among the field roles, so it must be answered before the next line returns.
  if (role === 'slider') return quoted(value || element.ariaValueNow, 120)
  if (!fieldRoles.has(role)) return ''
  // Has to come before the lines below, which quote the text. An empty secret field goes on, so
  // that it can be seen to be empty.
  if (isSecret(element) && writtenIn(element)) return 'value=(hidden)'
  if (element.matches(`${codeEditors}, .cm-content`))
    return `value=${JSON.stringify(ellipsize(codeIn(element), longestCode))}`
  // Lists and editors of a page's own show what they hold, lists often beside the field in which one writes.
  const around = role === 'combobox' ? shownText(pressedBoxOf(element)) : ''
  // The first text that isn't empty wins. Text around a combobox is passed over, not cut, from 120
  // characters on. An empty field still gives value="", which the filter in controlLine keeps.
  return quoted(value || (around.length < 120 && around) || shownText(pageToWrite(element) ?? element), 120)
}

/** Without the numbers of its lines, and with their breaks: a program is read as it stands. */
function codeIn(editor: HTMLElement): string {
  const lines = [...editor.querySelectorAll('.CodeMirror-line, .cm-line, .ace_line, .view-line')]
  return lines
    .map(line =>
      shownText(line)
        .replace(/[\u200b\n]/g, '')
        .replaceAll('\u00a0', ' '),
    )
    .join('\n')
}

function stateWords(element: HTMLElement, role: string): string[] {
  // Native controls answer by their property, those built from other elements by their aria
  // attribute.
  const is = (state: string) => Reflect.get(element, state) === true || element.getAttribute(`aria-${state}`) === 'true'
  const ticks = tickRoles.has(role)
  // The keys are the very words printed, in this order.
  const states = {
    checked: ticks && is('checked'),
    unchecked: ticks && !is('checked'),
    disabled: is('disabled') || element.matches(':disabled'), // or the group that it stands in
    expanded: is('expanded'),
    selected: is('selected') || element.ariaCurrent === 'page',
    focused: element === activeElement(),
    required: Reflect.get(element, 'required') === true,
    'several can be chosen': element instanceof HTMLSelectElement && element.multiple,
  }
  return Object.entries(states).flatMap(([word, applies]) => (applies ? word : []))
}

function linkText(element: HTMLElement): string {
  // Looks at the attribute as written: the resolved address of #top is a whole one and wouldn't
  // begin with #.
  const leads = hrefOf(element) && !/^(javascript:|#)/i.test(element.getAttribute('href') ?? '')
  return leads ? `→ ${clip(hrefOf(element), 90)}` : ''
}

function placeText(element: HTMLElement): string {
  const { top, bottom } = element.getBoundingClientRect()
  // An element that is partly in the window gets no word.
  return bottom < 0 ? '(above)' : top > innerHeight ? '(below)' : ''
}
