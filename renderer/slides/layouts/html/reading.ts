import { ellipsize, oneLine } from '../../../../shared/basics/values'
import type { Corners } from '../../../../shared/slides/corners'
import type { Box, Size } from '../../../../shared/slides/elements'
import type { FontTriple } from '../../../../shared/slides/fonts'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { boxOfRect, overlapOf } from '../pieces/geometry'
import { resolveCssFont } from '../values/css-font'
import { lengthIn, parseCssColor, parseLinearGradient } from '../values/css-paint'

/** What the reading of one page keeps. */
export interface Reading {
  theme: DeckTheme
  page: Box
  /** The background pictures that could be loaded, by address. */
  backgrounds: Map<string, Size>
  fonts: Map<string, FontTriple>
  warnings: Set<string>
}

/** What an element has from those around it. */
export interface Inherited {
  opacity: number
  /** Only this much of the page can show the element. */
  clip: Clip
}

export interface Clip extends Box, Corners {}

export type Style = CSSStyleDeclaration

/** Attributes that we set in the page. */
export const marks = {
  pseudo: 'data-tavrin-pseudo',
  noPseudo: 'data-tavrin-nopseudo',
  formula: 'data-tavrin-tex',
  inline: 'data-tavrin-inline',
  loose: 'data-tavrin-loose',
  drawn: 'data-tavrin-drawn',
}

// The page has classes of its own, so `instanceof` knows none of its nodes.
export const isElement = (node: Node): node is HTMLElement => node.nodeType === Node.ELEMENT_NODE
export const isText = (node: Node): node is Text => node.nodeType === Node.TEXT_NODE
export const isSvg = (element: Element): element is SVGElement => element.namespaceURI === 'http://www.w3.org/2000/svg'
export const hasWords = (node: Node) => (isText(node) || isElement(node)) && !!node.textContent?.trim()

export function isInlineLevel(node: Node): boolean {
  return !isElement(node) || /^(none|contents|ruby|inline)/.test(getComputedStyle(node).display)
}

const borderWidth = (style: Style, side: Side) => lengthIn(style.getPropertyValue(`border-${side}-width`))

export function borderBox(element: Element): Box {
  const box = boxOfRect(element.getBoundingClientRect())
  const style = getComputedStyle(element)
  // Collapsed borders lie half in one cell and half in the next.
  const shared = style.display === 'table-cell' && style.borderCollapse === 'collapse'
  return shared ? inset(box, side => -borderWidth(style, side) / 2) : box
}

export const paddingBox = (box: Box, style: Style) => inset(box, side => borderWidth(style, side))
export const contentBox = (box: Box, style: Style) =>
  inset(paddingBox(box, style), side => lengthIn(style.getPropertyValue(`padding-${side}`)))

export const sides = ['top', 'right', 'bottom', 'left'] as const
export type Side = (typeof sides)[number]

function inset({ x, y, w, h }: Box, widthOf: (side: Side) => number): Box {
  const [top = 0, right = 0, bottom = 0, left = 0] = sides.map(widthOf)
  return { x: x + left, y: y + top, w: Math.max(0, w - left - right), h: Math.max(0, h - top - bottom) }
}

/** What two boxes share. Null when they do no more than touch. */
export function meeting(a: Box, b: Box): Box | null {
  const shared = overlapOf(a, b)
  return shared.w > 0.25 && shared.h > 0.25 ? shared : null
}

/** What a box cuts off whole is not in the deck. */
export function tellHidden({ textContent }: Element, { warnings }: Reading): void {
  const words = ellipsize(oneLine(textContent ?? ''), 24)
  if (words) warnings.add(`words are hidden by the box around them: "${words}" — give it more room, or leave them out`)
}

/** These properties, to be written into an element that looks the same. `names`: with blanks between them. */
export const lookOf = (style: Style, names: string) =>
  Object.fromEntries(names.split(/\s+/).map(name => [name, style.getPropertyValue(name)]))

export const fontSizeOf = (style: Style) => lengthIn(style.fontSize) || 16
export const isBold = (style: Style) => Number(style.fontWeight) >= 600
export const faceOf = (style: Style, { theme, fonts }: Reading) => resolveCssFont(style.fontFamily, theme.body, fonts)

/** The element's background fills its letters and not its box. */
export const paintsLetters = (style: Style) => style.backgroundClip === 'text'

export function textColorOf(style: Style): string | undefined {
  const painted = paintsLetters(style) && parseLinearGradient(style.backgroundImage)
  return painted ? painted.stops[0]?.color : parseCssColor(style.color)?.hex
}
