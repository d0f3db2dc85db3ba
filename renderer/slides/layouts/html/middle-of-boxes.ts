// A page's boxes often have a height of their own, with their words at the top and the rest empty.
import type { Box } from '../../../../shared/slides/elements'
import { bottomOf, spanOf } from '../pieces/geometry'
import { lengthIn, parseCssColor } from '../values/css-paint'
import { fragmentsOf } from './lines'
import { borderBox, hasWords, isSvg, isText, meeting } from './reading'

interface Thing {
  node: Node
  boxes: Box[]
}

/** From this share of the page on, a box is a column: one reads it from its top. */
const column = 0.3

interface FilledBox {
  element: HTMLElement
  box: Box
  spare: number
  hasHeading: boolean
}

/** What a box holds stands in its middle. That of boxes side by side stays level, and headings in equal cards begin as high. */
export function centreInBoxes(body: HTMLElement): void {
  const things = thingsIn(body)
  const highest = column * borderBox(body).h
  const filled: FilledBox[] = [...body.querySelectorAll<HTMLElement>('*')]
    .filter(element => !isSvg(element) && hasWords(element) && isClosed(element))
    .map(element => {
      const isHeaded = !hasPlacedWords(element) && hasHeading(things.filter(({ node }) => element.contains(node)))
      // Who keeps a heading so far from the top of its card has it there on purpose.
      const isSet = isHeaded && lengthIn(getComputedStyle(element).paddingTop) > 0
      const spare = isSet ? 0 : spareBelow(element, things)
      return { element, box: borderBox(element), spare, hasHeading: isHeaded }
    })
    .filter(({ box }) => box.h < highest)
  for (const one of filled) {
    const { element, box } = one
    const shift = Math.min(...levelWith(one, filled).map(({ spare }) => spare)) / 2
    const { paddingTop } = getComputedStyle(element)
    if (shift >= 2) element.style.paddingTop = `${lengthIn(paddingTop) + shift}px`
    // It was only as high as what it holds.
    if (borderBox(element).h > box.h + 0.5) element.style.paddingTop = paddingTop
  }
}

/** Also those that others of them are level with. */
function levelWith(one: FilledBox, all: FilledBox[]): FilledBox[] {
  const level = new Set([one])
  // It goes on through those that are added.
  for (const { box, hasHeading } of level)
    for (const other of all) {
      const isEqual = Math.abs(other.box.w - box.w) < 2 && Math.abs(other.box.h - box.h) < 2
      const isCard = isEqual && hasHeading && other.hasHeading
      if (isCard || Math.abs(other.box.y - box.y) < 3) level.add(other)
    }
  return [...level]
}

/** Other words begin right below its first ones. */
function hasHeading(held: Thing[]): boolean {
  const [first, ...others] = held.flatMap(({ node, boxes: [start] }) => (isText(node) && start ? start : []))
  return !!first && others.some(({ x, y }) => Math.abs(x - first.x) < 2 && y > first.y + first.h / 2)
}

/** All words and pictures. */
function thingsIn(body: HTMLElement): Thing[] {
  return [body, ...body.querySelectorAll('*')].flatMap((element): Thing[] => {
    if (element.matches('img, video, svg')) return [{ node: element, boxes: [borderBox(element)] }]
    const words = [...element.childNodes].filter(node => isText(node) && hasWords(node))
    return words.map(node => ({ node, boxes: fragmentsOf(node) }))
  })
}

/** How much more room a box has below what it holds than above. None where its parts have places of their own. */
function spareBelow(box: HTMLElement, things: Thing[]): number {
  const { y, h, ...across } = borderBox(box)
  const parts = [...box.querySelectorAll('*')].filter(part => !isSvg(part))
  const closed = parts.filter(isClosed).map(borderBox)
  const held = spanOf([...things.filter(({ node }) => box.contains(node)).flatMap(({ boxes }) => boxes), ...closed])
  // A coloured head stays at the edge of its box.
  if (!held || hasPlacedWords(box) || closed.some(part => part.y < y + 3)) return 0
  const below = y + h - bottomOf(held)
  // Letters may reach a little over the edge of a box.
  const free = { ...across, y: bottomOf(held), h: below - 3 }
  const others = things.filter(({ node }) => isText(node) && !box.contains(node))
  const isTaken = others.some(({ boxes }) => boxes.some(one => meeting(one, free)))
  return isTaken ? 0 : below - (held.y - y)
}

const hasPlacedWords = (box: HTMLElement) =>
  [...box.querySelectorAll('*')].some(part => hasWords(part) && getComputedStyle(part).position === 'absolute')

function isClosed(element: Element): boolean {
  const { backgroundColor, borderTopWidth, borderBottomWidth } = getComputedStyle(element)
  return !!parseCssColor(backgroundColor) || (borderTopWidth !== '0px' && borderBottomWidth !== '0px')
}
