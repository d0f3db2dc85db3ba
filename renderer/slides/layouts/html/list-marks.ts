import { lookUp } from '../../../../shared/basics/look-up'
import type { TextPara } from '../../../../shared/slides/elements'
import { markWidth } from '../../../../shared/slides/paragraphs'
import { twoDecimals } from '../../../../shared/slides/paths'
import { parseCssColor } from '../values/css-paint'
import { fragmentsOf } from './lines'
import { borderBox, hasWords, isElement, textColorOf } from './reading'

/** The bullet or number before a block of words. */
export interface Marking {
  mark: Omit<TextPara, 'runs' | 'indent'>
  indent: number
  /** How far it stands out to the left of the block. */
  outside?: number
  /** The element that it was written as, which is then no part of the words. */
  element?: Element
}

const numbered = /decimal|alpha|roman|latin|cjk|chinese|ideographic|hebrew|armenian|georgian/
const isListItem = (element: Element) => getComputedStyle(element).display === 'list-item'

export function listMarkOf(block: Element, size: number, color: string): Marking | undefined {
  const item = listItemOf(block)
  const type = item && getComputedStyle(item).listStyleType
  if (!item || !type || type === 'none') return undefined
  const own = /^"(.*)"$/.exec(type)?.[1]?.trim()
  const sign = own ?? lookUp({ circle: '○', square: '■' }, type) ?? '•'
  const counts = own === undefined && numbered.test(type)
  // As a browser has them, numbers stand right before their words.
  const indent = counts ? (0.5 + 0.56 * String(numberOf(item)).length) * size : markWidth(sign, size)
  const markColor = textColorOf(getComputedStyle(item, '::marker')) ?? color
  const kind = counts ? { number: numberOf(item) } : { bullet: true, level: 0 as const, mark: sign }
  return { mark: { ...kind, markColor, markAt: 0 }, indent, outside: indent }
}

/** An item that holds blocks, such as a list of its own, has its mark before the first of them. */
function listItemOf(block: Element): Element | undefined {
  if (isListItem(block)) return block
  const parent = block.parentElement
  return parent && isListItem(parent) && [...parent.children].find(hasWords) === block ? parent : undefined
}

function numberOf(item: Element): number {
  const list = item.parentElement
  const start = list?.localName === 'ol' ? (list as HTMLOListElement).start : 1
  return start + [...(list?.children ?? [item])].filter(isListItem).indexOf(item)
}

/** A sign such as "■" in a span before the words becomes a real bullet. One on a ground of its own stays as it is. */
export function leadMarkOf(block: Element, left: number, color: string): Marking | undefined {
  const element = [...block.childNodes].find(node => isElement(node) || hasWords(node))
  if (!element || !isElement(element)) return undefined
  const sign = element.textContent?.trim() ?? ''
  const style = getComputedStyle(element)
  const next = element.nextSibling
  if (!/^[^\p{L}\p{N}]{1,2}$/u.test(sign) || !style.display.startsWith('inline') || !next || !hasWords(next))
    return undefined
  const { x } = borderBox(element)
  const [words] = fragmentsOf(next)
  if (!words || words.x <= x || parseCssColor(style.backgroundColor)) return undefined
  const markAt = twoDecimals(Math.max(0, x - left))
  const mark = { bullet: true, level: 0 as const, mark: sign, markColor: textColorOf(style) ?? color, markAt }
  return { mark, indent: Math.max(0, words.x - left), element }
}
