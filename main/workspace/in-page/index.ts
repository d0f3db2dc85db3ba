/** Runs in a page that a model wrote, to make a document of it. */
import { blocksIn, type Frame, frameOf, lists } from './flow'
import { groundOf, px, sides } from './look'
import type { Sides, WrittenPage } from './records'
import { isInline, isShown, pictures } from './text'

/** As word processors begin a page, and what the browser leaves free on paper by itself. */
const [usualMargin, leastMargin] = [96, 38]

/** The margins that the page asks for. Before it is read, it has to be drawn as wide as the paper leaves room. */
export function paperMargins(): Sides {
  const { style } = document.body
  if (getComputedStyle(document.body).margin === '8px') style.margin = '0' // nobody has asked for it
  const rules = [...document.styleSheets].flatMap(rulesOf).filter(rule => rule instanceof CSSPageRule)
  const { left, top } = innermost().frame
  const isBare = left < 20 && top < 40
  const measure = document.body.appendChild(document.createElement('div'))
  measure.style.position = 'absolute'
  const margins = Object.fromEntries(
    sides.map(side => {
      const asked = rules.map(rule => (rule as CSSPageRule).style.getPropertyValue(`margin-${side}`)).findLast(Boolean)
      measure.style.width = asked ?? ''
      return [side, asked ? measure.getBoundingClientRect().width : isBare ? usualMargin : leastMargin]
    }),
  )
  measure.remove()
  return margins as unknown as Sides
}

/** None of a style sheet in a file of its own: the browser shows its rules to no page without an origin. */
function rulesOf(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules]
  } catch {
    return []
  }
}

/** `size` is that of the paper. */
export function writtenPage(size: WrittenPage['size'], margins: Sides): WrittenPage {
  const white = 'ffffff'
  const shade = groundOf(document.body, groundOf(document.documentElement, white))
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
    blocks: blocksIn(root, frame),
    lists,
    pictures,
  }
}

/** The element that holds all the others, without colours of its own: what it leaves free is a part of the margins. */
function innermost(ground = 'ffffff'): { root: Element; frame: Frame; bottom: number } {
  let root: Element = document.body
  let frame = frameOf(root, ground)
  let bottom = px(getComputedStyle(root).marginBottom) + px(getComputedStyle(root).paddingBottom)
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
  }
  return { root, frame: { ...frame, ground }, bottom }
}
