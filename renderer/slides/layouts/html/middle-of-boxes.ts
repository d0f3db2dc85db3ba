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

/** What a box holds stands in its middle. That of boxes side by side stays level. */
export function centreInBoxes(body: HTMLElement): void {
  const things = thingsIn(body)
  const highest = column * borderBox(body).h
  const filled = [...body.querySelectorAll<HTMLElement>('*')]
    .filter(element => !isSvg(element) && hasWords(element) && isClosed(element))
    .map(element => ({ element, box: borderBox(element), spare: spareBelow(element, things) }))
    .filter(({ box }) => box.h < highest)
  for (const { element, box } of filled) {
    const beside = filled.filter(other => Math.abs(other.box.y - box.y) < 3)
    const shift = Math.min(...beside.map(({ spare }) => spare)) / 2
    const { paddingTop } = getComputedStyle(element)
    if (shift >= 2) element.style.paddingTop = `${lengthIn(paddingTop) + shift}px`
    // It was only as high as what it holds.
    if (borderBox(element).h > box.h + 0.5) element.style.paddingTop = paddingTop
  }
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
  const isPlaced = parts.some(part => hasWords(part) && getComputedStyle(part).position === 'absolute')
  // A coloured head stays at the edge of its box.
  if (!held || isPlaced || closed.some(part => part.y < y + 3)) return 0
  const below = y + h - bottomOf(held)
  // Letters may reach a little over the edge of a box.
  const free = { ...across, y: bottomOf(held), h: below - 3 }
  const others = things.filter(({ node }) => isText(node) && !box.contains(node))
  const isTaken = others.some(({ boxes }) => boxes.some(one => meeting(one, free)))
  return isTaken ? 0 : below - (held.y - y)
}

function isClosed(element: Element): boolean {
  const { backgroundColor, borderTopWidth, borderBottomWidth } = getComputedStyle(element)
  return !!parseCssColor(backgroundColor) || (borderTopWidth !== '0px' && borderBottomWidth !== '0px')
}
