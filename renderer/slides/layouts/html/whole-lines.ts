// A page's letters may be narrower or wider where the slides are shown: words that just fill their box would run out of it.
import type { Box } from '../../../../shared/slides/elements'
import { rightOf, spanOf } from '../pieces/geometry'
import { parseCssColor } from '../values/css-paint'
import { fragmentsOf } from './lines'
import { borderBox, contentBox, fontSizeOf, hasWords, isSvg, isText } from './reading'

/** Smaller words would no longer be what the page's writer had in mind. */
const leastShare = 0.8

/**
 * Figures stay on one line with what they count, and so do labels that nearly fit on one as all others of their kind
 * do. What may not break and runs out of its box gets smaller, with all words like it.
 */
export function keepLinesWhole(body: HTMLElement): void {
  const texts = [...body.querySelectorAll<HTMLElement>('*')].filter(
    element =>
      !isSvg(element) &&
      getComputedStyle(element).display !== 'inline' &&
      [...element.childNodes].some(node => isText(node) && hasWords(node)),
  )
  const kinds = texts.map(kindOf)
  for (const kind of new Set(kinds)) {
    const alike = texts.filter((_, i) => kinds[i] === kind)
    const broken = alike.filter(isBroken)
    const areLabels = broken.every(isBarelyBroken)
    const whole = areLabels ? broken : broken.filter(text => figureAndUnit.test(text.textContent.trim()))
    for (const text of whole) text.style.whiteSpace = 'nowrap'
    const share = Math.min(1, ...alike.map(text => shareThatFits(text, whole.includes(text))))
    if (share < leastShare) for (const text of whole) text.style.whiteSpace = ''
    else if (share < 1) {
      const sizes = alike.map(text => share * fontSizeOf(getComputedStyle(text)))
      for (const [i, text] of alike.entries()) text.style.fontSize = `${sizes[i]}px`
    }
  }
}

/** Words in boxes of one kind, by what these are called. */
function kindOf(text: HTMLElement): string {
  const named = text.closest('[class]')
  return [text.localName, named?.className, getComputedStyle(text).fontSize].join()
}

const figureAndUnit = /^[^\p{L}\s]*\d[\d.,:\s]*[^\s\d]+$/u

function isBroken(text: HTMLElement): boolean {
  const [first, ...others] = fragmentsOf(text)
  return others.some(({ y }) => y > (first?.y ?? y) + 2)
}

/** A label whose last word just doesn't fit on its line would be broken in one program and not in another. */
function isBarelyBroken(text: HTMLElement): boolean {
  const style = getComputedStyle(text)
  const room = contentBox(borderBox(text), style).w
  if (text.textContent.trim().length > 30 || text.querySelector('br') || style.whiteSpace !== 'normal') return false
  text.style.whiteSpace = 'nowrap'
  const line = spanOf(fragmentsOf(text))
  text.style.whiteSpace = ''
  return !!line && line.w < 1.06 * room
}

/** How large words may be to end where the box does that is drawn around them, less its padding. */
function shareThatFits(text: HTMLElement, isWhole: boolean): number {
  const words = spanOf(fragmentsOf(text))
  const own = isWhole ? contentBox(borderBox(text), getComputedStyle(text)) : undefined
  const room = roomAround(text) ?? own
  if (!words || !room) return 1
  const [before, after] = [room.x - words.x, rightOf(words) - rightOf(room)]
  const over = Math.max(0, before) + Math.max(0, after)
  return over > 1 ? (words.w - over) / words.w : 1
}

function roomAround(text: HTMLElement): Box | undefined {
  for (let around: Element | null = text; around && around.localName !== 'body'; around = around.parentElement) {
    const style = getComputedStyle(around)
    const isDrawn = !!parseCssColor(style.backgroundColor) || style.borderRightWidth !== '0px'
    if (isDrawn) return contentBox(borderBox(around), style)
    // What its writer has placed beside a shape may belong there.
    if (style.position === 'absolute') return undefined
  }
  return undefined
}
