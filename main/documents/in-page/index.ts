/** Runs in a page that a model wrote, to make a document of it. */

import { blocksIn, turned } from './blocks'
import { linkContents } from './contents'
import { edgesOf, pageRules, turnedPages } from './edges'
import { takeFixed } from './fixed'
import { groundOf, px, sides } from './look'
import { lists } from './paragraph'
import { type Frame, frameOf } from './pieces'
import type { Sides, WrittenPage } from './records'
import { isInline, isShown, pictures, targets } from './text'

/** As word processors begin a page, and what the browser leaves free on paper by itself. */
const [usualMargin, leastMargin] = [96, 38]

/** Sees to it that the page names its margins. Before it is read, it has to be drawn as wide as they leave room. */
export function paperMargins(): Sides {
  linkContents()
  openCells()
  document.documentElement.style.scrollbarWidth = 'none' // paper has no such strip beside long texts
  const { style } = document.body
  if (getComputedStyle(document.body).margin === '8px') style.margin = '0' // nobody has asked for it
  const rules = pageRules()
  const { left, top } = innermost().frame
  const isBare = left < 20 && top < 40
  const measure = document.body.appendChild(document.createElement('div'))
  measure.style.position = 'absolute'
  const margins = Object.fromEntries(
    sides.map(side => {
      const asked = rules.map(({ style }) => style.getPropertyValue(`margin-${side}`)).findLast(Boolean)
      measure.style.width = asked ?? ''
      return [side, asked ? measure.getBoundingClientRect().width : isBare ? usualMargin : leastMargin]
    }),
  )
  measure.remove()
  const named = Object.entries(margins).map(([side, width]) => `margin-${side}: ${width}px`)
  named.push(`font-family: ${getComputedStyle(document.body).fontFamily}`) // also for headers and footers
  document.head.prepend(Object.assign(document.createElement('style'), { textContent: `@page { ${named.join(';')} }` }))
  return margins as unknown as Sides
}

/** An empty cell gets a line to write on, unless it only draws a strip. */
function openCells(): void {
  const empty = [...document.querySelectorAll<HTMLElement>('td, th')].filter(cell => {
    if (cell.childElementCount > 0 || cell.textContent.trim()) return false
    const { borderLeftWidth, fontSize } = getComputedStyle(cell)
    return px(borderLeftWidth) > 0 || cell.offsetHeight > px(fontSize)
  })
  for (const cell of empty) cell.append(document.createElement('br'))
}

/** `size` is that of the paper. */
export function writtenPage(size: WrittenPage['size'], margins: Sides): WrittenPage {
  const white = 'ffffff'
  const names = turnedPages(size)
  for (const element of names.size > 0 ? document.body.querySelectorAll<HTMLElement>('*') : []) {
    if (!names.has(getComputedStyle(element).getPropertyValue('page'))) continue
    const width = size.height - margins.left - margins.right
    Object.assign(element.style, { width: `${width}px`, maxWidth: 'none', boxSizing: 'border-box' })
    turned.set(element, width)
  }
  const shade = groundOf(document.body, groundOf(document.documentElement, white))
  const fixed = takeFixed(innermost(shade).frame)
  const { root, frame, bottom } = innermost(shade)
  const inner = {
    top: margins.top + frame.top,
    right: margins.right + innerWidth - frame.right,
    bottom: margins.bottom + bottom,
    left: margins.left + frame.left,
  }
  return {
    size,
    margins: inner,
    shade: shade === white ? undefined : shade,
    language: document.documentElement.lang,
    top: frame.top,
    blocks: blocksIn(root, frame),
    lists,
    pictures,
    targets: [...targets.keys()],
    edges: edgesOf(margins, frame.right - frame.left, fixed),
  }
}

/** The element that holds all the others, without colours of its own: what it leaves free is a part of the margins. */
function innermost(ground = 'ffffff'): { root: Element; frame: Frame; bottom: number } {
  let root: Element = document.body
  let frame = frameOf(root, ground)
  let bottom = px(getComputedStyle(root).marginBottom) + px(getComputedStyle(root).paddingBottom)
  let top = freeAbove(root)
  for (;;) {
    const [only, ...others] = [...root.childNodes].filter(
      node => isShown(node) && !(node instanceof Text && !node.data.trim()),
    )
    if (
      !(only instanceof Element) ||
      others.length > 0 ||
      isInline(only) ||
      !only.matches('div, main, article, section')
    )
      break
    const { display, borderTopWidth, borderLeftWidth, paddingBottom } = getComputedStyle(only)
    if (display !== 'block' || px(borderTopWidth) + px(borderLeftWidth) > 0 || groundOf(only, ground) !== ground) break
    root = only
    frame = frameOf(root, ground)
    bottom += px(paddingBottom)
    top += freeAbove(only)
  }
  return { root, frame: { ...frame, top: Math.min(frame.top, top), ground }, bottom }
}

/** What an element itself leaves free. The margin of its first one may lie around both. */
function freeAbove(element: Element): number {
  const { marginTop, borderTopWidth, paddingTop } = getComputedStyle(element)
  return px(marginTop) + px(borderTopWidth) + px(paddingTop)
}
