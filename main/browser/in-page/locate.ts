import { activeElement, clip, hrefOf, labelInPlaceOf, nameOf, roleOf, shownText, typeOf } from './elements'
import type { ElementLocation, ElementPlace, FormFacts } from './records'
import { elementOf } from './refs'

const markId = '__tavrin_mark'
const markGap = 5
const clay = '#c4633f'

export function locate(ref: number): ElementLocation | null {
  const element = elementOf(ref)
  if (!element) return null
  const own = { ...locationOf(element), ...placeInView(element, boxOf) }
  const label = labelInPlaceOf(element)
  return label && elementAt(element, own) !== element ? { ...own, ...placeInView(label, startOf) } : own
}

/** Where to press the element, once it stands in the middle of the window. */
function placeInView(element: Element, boxIn: (element: Element) => DOMRect): ElementPlace & { covered: string } {
  const drawn = drawnPart(element)
  drawn.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
  const { x: left, y: top, width: w, height: h } = boxIn(drawn)
  const x = Math.max(1, Math.min(left + w / 2, innerWidth - 2))
  const y = Math.max(1, Math.min(top + h / 2, innerHeight - 2))
  return { x, y, w, h, covered: coverOf(element, { x, y }) }
}

/** An element can leave it to its contents to be a box. */
function drawnPart(element: Element): Element {
  const inside = element.getClientRects().length === 0 && element.firstElementChild
  return inside ? drawnPart(inside) : element
}

/** The tick stands first in its label. In the middle there may be a link. */
function startOf(label: Element): DOMRect {
  const { x, y, width, height } = boxOf(label)
  return new DOMRect(x, y, Math.min(width, 20), Math.min(height, 20))
}

export function focused(): ElementLocation | null {
  const element = activeElement()
  return element instanceof HTMLElement && !element.matches('html, body') ? locationOf(element) : null
}

export function mark(place: ElementPlace | null): void {
  document.getElementById(markId)?.remove()
  if (!place) return
  const px = (length: number) => `${Math.round(length)}px`
  const { x, y, w, h } = place
  const ring = Object.assign(document.createElement('div'), { id: markId, popover: 'manual' })
  ring.style.cssText = `all: initial; position: fixed; z-index: 2147483647; pointer-events: none; box-sizing: border-box;
    left: ${px(x - w / 2 - markGap)}; top: ${px(y - h / 2 - markGap)};
    width: ${px(w + 2 * markGap)}; height: ${px(h + 2 * markGap)};
    border: 3px solid ${clay}; border-radius: 10px; box-shadow: 0 0 0 5px ${clay}40`
  document.documentElement.append(ring)
  ring.showPopover() // only so does it lie above the page's own dialogs
}

function locationOf(element: HTMLElement): ElementLocation {
  const { x, y, width, height } = boxOf(element)
  const role = roleOf(element)
  const type = typeOf(element)
  return {
    x: x + width / 2,
    y: y + height / 2,
    w: width,
    h: height,
    role,
    name: nameOf(element, role),
    tag: element.localName,
    type,
    href: hrefOf(element),
    password: type === 'password',
    readOnly: element.matches(':is(a, button, input, select, textarea):not(:read-write)'),
    form: formFacts(element),
    covered: '',
  }
}

/** Of a link that runs over two lines its larger part: the middle of both may be the text between them. */
function boxOf(element: Element): DOMRect {
  const parts = [...element.getClientRects()].sort((a, b) => b.width * b.height - a.width * a.height)
  return parts[0] ?? element.getBoundingClientRect()
}

const elementAt = (near: Element, { x, y }: Pick<ElementPlace, 'x' | 'y'>) =>
  (near.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y)

function coverOf(element: Element, point: Pick<ElementPlace, 'x' | 'y'>): string {
  const top = elementAt(element, point)
  if (!top || isInside(top, element) || isInside(element, top)) return ''
  if (top.closest('label')?.control === element) return '' // it hands the click on
  return clip(shownText(top), 60) || clip(top.ariaLabel, 60) || top.tagName
}

/** As the page is drawn: through the slots and the roots of components. */
function isInside(inner: Element, outer: Element): boolean {
  for (let at: Element | null | undefined = inner; at; ) {
    if (at === outer) return true
    at = at.assignedSlot ?? at.parentElement ?? (at.parentNode as ShadowRoot | null)?.host
  }
  return false
}

function formFacts(element: HTMLElement): FormFacts | null {
  const form = (element as Partial<HTMLInputElement>).form ?? element.closest('form')
  if (!form) return null
  const words = ['action', 'id', 'class', 'aria-label'].map(name => form.getAttribute(name)).join(' ')
  const button = form.querySelector<HTMLElement>('button:not([type]), [type=submit], input[type=image]')
  return {
    button: button ? nameOf(button, 'button') : '',
    search: form.matches('[role=search], :has(input[type=search])') || /search|搜索|查找|query/i.test(words),
    password: form.querySelector('input[type=password]') !== null,
    fields: form.querySelectorAll('input:not([type=hidden]), textarea, select').length,
  }
}
