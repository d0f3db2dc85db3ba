/*
 * Turns the computed styles of elements into the numbers and six-digit colours that the records
 * hold. Each colour is painted on a canvas of one pixel over the ground it lies on, so a
 * half-transparent one comes out opaque. A ground must therefore be known before the colours on
 * it, and callers hand it down from the outer element to the inner one.
 */
import type { Border, Borders, Sides, TextLook } from './records'

export const sides = ['top', 'right', 'bottom', 'left'] as const
export const noSides: Sides = { top: 0, right: 0, bottom: 0, left: 0 }

const canvas = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
const paint = canvas.getContext('2d', { willReadFrequently: true })

/** Any colour of a style sheet, lying on another one. */
export function colorOn(ground: string, color: string): string {
  if (!paint) return ground
  // The ground covers what the last call has left. A canvas ignores a colour it can't parse, and
  // then the ground itself is the answer.
  for (const fill of [`#${ground}`, color]) {
    paint.fillStyle = fill
    paint.fillRect(0, 0, 1, 1)
  }
  const channels = [...paint.getImageData(0, 0, 1, 1).data].slice(0, 3)
  return channels.map(value => value.toString(16).padStart(2, '0')).join('')
}

/** What an element lies on, itself included. A gradient counts as its first colour. */
export function groundOf(element: Element, ground: string): string {
  const { backgroundColor, backgroundImage } = getComputedStyle(element)
  const [first] = /gradient/.test(backgroundImage)
    ? (/(?:rgb|color|okl|hsl)\w*\([^()]*\)/.exec(backgroundImage) ?? [])
    : []
  // The gradient lies over the plain colour; without one, 'transparent' changes nothing.
  return colorOn(colorOn(ground, backgroundColor), first ?? 'transparent')
}

/**
 * Words such as "normal" and "auto" give 0, which stands for "no length of its own" in line
 * heights and letter spacing.
 */
export const px = (length: string) => Number.parseFloat(length) || 0

export function bordersOf(element: Element, ground: string): Borders {
  const style = getComputedStyle(element)
  const borders: Borders = {}
  for (const side of sides) {
    const border: Border = {
      width: px(style.getPropertyValue(`border-${side}-width`)),
      style: style.getPropertyValue(`border-${side}-style`),
      color: colorOn(ground, style.getPropertyValue(`border-${side}-color`)),
    }
    // A border in the colour of its ground can't be seen, so its side stays absent.
    if (border.width > 0 && !/none|hidden/.test(border.style) && border.color !== ground) borders[side] = border
  }
  return borders
}

export function paddingOf(element: Element): Sides {
  const { paddingTop, paddingRight, paddingBottom, paddingLeft } = getComputedStyle(element)
  return { top: px(paddingTop), right: px(paddingRight), bottom: px(paddingBottom), left: px(paddingLeft) }
}

/** `block` holds the line. Lines under and through text are not inherited, but drawn all the same. */
export function textLookOf(element: Element, block: Element, ground: string): TextLook {
  const style = getComputedStyle(element)
  const language = element.closest<HTMLElement>('[lang]')?.lang
  let [lines, shade, size] = ['', ground, px(style.fontSize)]
  let raised: TextLook['raised']
  // Climbs from the element to `block`, which has to be the element or hold it. The lines of
  // `block` still count, but its background doesn't: that is already in `ground`.
  for (let at = element; ; at = at.parentElement ?? block) {
    const { textDecorationLine, verticalAlign } = getComputedStyle(at)
    lines += textDecorationLine
    if (at === block) break
    // The innermost background that differs from the ground wins.
    if (shade === ground) shade = groundOf(at, ground)
    if (/^(?:super|sub)$/.test(verticalAlign)) {
      raised = verticalAlign === 'super' ? 'superscript' : 'subscript'
      size = px(getComputedStyle(at.parentElement ?? block).fontSize) // word processors make it small themselves
    }
  }
  return {
    fonts: style.fontFamily,
    size,
    color: colorOn(shade, style.color),
    bold: Number(style.fontWeight) >= 600,
    italic: style.fontStyle !== 'normal',
    underline: lines.includes('underline'),
    strike: lines.includes('line-through'),
    capitals: style.textTransform === 'uppercase',
    spacing: px(style.letterSpacing),
    shade: shade === ground ? undefined : shade,
    raised,
    language: language === document.documentElement.lang ? undefined : language,
  }
}
