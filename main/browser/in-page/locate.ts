import { addressBehind, choiceIn, factsAround, formFacts, plainFacts, staysByEnter } from './around'
import {
  actionable,
  activeElement,
  clip,
  fieldRoles,
  gridCells,
  interactiveRoles,
  leadsAway,
  pageToWrite,
  parentOf,
  pressedBoxOf,
  roleOf,
  shownText,
  standInOf,
  typeOf,
} from './elements'
import { longestName, nameOf } from './names'
import type { ElementLocation, ElementPlace, Point } from './records'
import { elementOf, numbered, refOf } from './refs'

const markId = '__tavrin_mark'
const markGap = 5
const clay = '#c4633f'

export function locate(ref: number): ElementLocation | null {
  const element = elementOf(ref)
  if (!element) return null
  const own = { ...locationOf(element), ...placeInView(element, boxOf) }
  const pressed = elementAt(element, own)
  const standIn = standInOf(element)
  if (!standIn || pressed === element) return { ...own, form: formFacts(pressed ?? element) }
  return { ...own, ...placeInView(standIn, standIn.matches('label') ? startOf : boxOf) }
}

export function linksTo(address: string): number[] {
  const wanted = new URL(address)
  const isTo = (address: string) => URL.canParse(address) && isSameStep(new URL(address), wanted)
  return numbered()
    .filter(element => isTo(addressBehind(element)))
    .map(refOf)
}

/** What stands behind a # never reaches the site, but the page that is there may act on it. */
function isSameStep(one: URL, other: URL): boolean {
  const asked = ({ href, hash }: URL) => href.slice(0, href.length - hash.length)
  const isHere = asked(one) === asked(new URL(location.href))
  return isHere ? one.href === other.href : asked(one) === asked(other)
}

/** Where to press the element, once it stands in the middle of the window. */
function placeInView(element: Element, boxIn: (element: Element) => DOMRect): ElementPlace & { covered: string } {
  const drawn = drawnPart(element)
  drawn.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
  const box = boxIn(drawn)
  const point = freePoint(element, box)
  return { ...point, w: box.width, h: box.height, covered: coverOf(element, point) }
}

/** The middle, unless something else to press lies there: a card holds its buttons, a branch of a tree its leaves. */
function freePoint(element: Element, { x, y, width, height }: DOMRect): Point {
  const [left, top] = [Math.min(width / 2, 12), Math.min(height / 2, 12)]
  const points = [
    [width / 2, height / 2],
    [width / 2, top],
    [left, height / 2],
    [left, top],
    [width - left, height / 2],
    [width / 2, height - top],
  ].map(([right = 0, down = 0]) => ({
    x: Math.max(1, Math.min(x + right, innerWidth - 2)),
    y: Math.max(1, Math.min(y + down, innerHeight - 2)),
  }))
  const [middle = { x, y }] = points
  return points.find(point => pressedAt(element, point) === element) ?? middle
}

function pressedAt(element: Element, point: Point): Element | null {
  let at = elementAt(element, point)
  while (at && at !== element && !at.matches(actionable)) at = parentOf(at)
  return at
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

/** Under its title, a column takes what is dropped there also when it is empty. */
const belowTitle = 30

export function placeToDrop(to: string): (Point & { name: string }) | null {
  const numbered = elementOf(Number(to))
  const element = numbered ?? elementSaying(to)
  if (!element) return null
  const { x: left, y: top, width, height } = boxOf(element)
  const x = left + width / 2
  const y = numbered ? top + height / 2 : top + height + belowTitle
  const name = numbered ? nameOf(numbered, roleOf(numbered)) : to
  return x > 0 && x < innerWidth && y > 0 && y < innerHeight ? { x, y, name } : null
}

function elementSaying(words: string): Element | undefined {
  const wanted = words.trim().toLowerCase()
  const says = (element: Element) => clip(element.textContent, 200).toLowerCase() === wanted
  return [...document.querySelectorAll('body *')].findLast(element => element.checkVisibility() && says(element))
}

export function focused(): ElementLocation | null {
  const element = activeElement()
  if (!(element instanceof HTMLElement) || element.matches('html, body')) return null
  const page = pageToWrite(element)
  const isBesideEditor = page && !page.contains(page.ownerDocument.activeElement) // on a button in the same frame
  return { ...locationOf(element), ...(isBesideEditor && { role: '' }) }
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
  const form = formFacts(element)
  const isField = fieldRoles.has(role)
  return {
    x: x + width / 2,
    y: y + height / 2,
    w: width,
    h: height,
    role: interactiveRoles.has(role) ? role : '',
    name: nameOf(element, role),
    tag: element.localName,
    type,
    leadsAway: leadsAway(element),
    leadsTo: addressBehind(element),
    password: type === 'password',
    readOnly: element.matches(
      ':is(a, button, input, select, textarea, [role=combobox], [role=slider]):not(:read-write)',
    ),
    isCell: element.matches(gridCells),
    form,
    byEnter: isField ? choiceIn(element) : '',
    staysByEnter: isField && staysByEnter(element, role, form),
    ...factsAround(element),
    title: clip(element.getAttribute('title'), longestName),
    plain: plainFacts(element),
    covered: '',
  }
}

/** Of a link that runs over two lines its larger part: the middle of both may be the text between them. */
function boxOf(element: Element): DOMRect {
  const parts = [...element.getClientRects()].sort((a, b) => b.width * b.height - a.width * a.height)
  return parts[0] ?? element.getBoundingClientRect()
}

const elementAt = (near: Element, { x, y }: Point) =>
  (near.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y)

function coverOf(element: Element, point: Point): string {
  const top = elementAt(element, point)
  // What a page draws over a field of its own hands the press on, too.
  const box = element.matches('input[role=combobox]') ? pressedBoxOf(element) : element
  if (!top || isInside(top, box) || isInside(element, top)) return ''
  if (top.closest('label')?.control === element) return '' // it hands the click on
  return clip(shownText(top), 60) || clip(top.ariaLabel, 60) || top.tagName
}

/** Also one that the page has hidden, in place of which it shows another. */
export function isCovered(element: Element): boolean {
  const { x, y, width, height } = boxOf(element)
  return !element.checkVisibility() || coverOf(element, { x: x + width / 2, y: y + height / 2 }) !== ''
}

function isInside(inner: Element, outer: Element): boolean {
  for (let at: Element | null = inner; at; at = parentOf(at)) if (at === outer) return true
  return false
}
