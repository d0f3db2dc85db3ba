/*
 * Holds what the layouts of free elements share: their context, the box around content of a known
 * height, and the colours of boxes and words. Colours are first resolved against the theme, and
 * one that can't be resolved counts as not given, so that callers fall back on their own. The
 * colour of words depends in turn on the paint of the box behind them.
 */
import { isHexColor, luminance } from '../../../../shared/slides/colors'
import {
  type BoxStyle,
  colorRoles,
  type ElementOf,
  type ElementPlace,
  type ElementType,
  type WordsStyle,
} from '../../../../shared/slides/deck'
import type { Box, RectElement } from '../../../../shared/slides/elements'
import { colorsByName, type DeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { boxOf } from '../pieces/geometry'
import { white } from '../pieces/ink'
import type { Layer } from '../pieces/shapes'
import { inPoints } from '../pieces/warnings'

export type ElementLayout<Type extends ElementType> = (element: ElementOf<Type>, context: CanvasContext) => Layer

export interface CanvasContext extends LayoutContext {
  /** How warnings begin: "element 3 (text)". */
  subject: string
  /** Content should end above this. */
  limit: number
}

/** The box of words: the one they were given, or one as tall as they are. */
export function boxFor(place: ElementPlace, h: number, { page, subject, warn }: CanvasContext): Box {
  // A fixed box is returned as it is, however tall the content.
  if (place.fixed) return boxOf(place)
  const box = { ...boxOf(place), h }
  if (box.y + h <= page.h) return box
  warn(
    inPoints`${subject} runs off the bottom of the page (to y ${box.y + h}) — give it more room higher up, or less in it`,
  )
  // Moved up as far as needed: on a page 540 high, a box of 100 at y 500 goes to y 440. One taller
  // than the page starts at 0 and still runs off.
  return { ...box, y: Math.max(0, page.h - h) }
}

/**
 * The name of a role is looked up before a hex value is tried; anything else gives undefined.
 */
export function canvasColor(value: string | undefined, theme: DeckTheme): string | undefined {
  const role = colorRoles.find(name => name === value)
  return role ? colorsByName(theme)[role] : isHexColor(value) ? value.toUpperCase() : undefined
}

export type BoxPaint = Pick<RectElement, 'fill' | 'stroke' | 'strokeW' | 'dash' | 'radius'>

/** None for a box without fill and border. */
export function canvasBoxStyle(style: BoxStyle, theme: DeckTheme): BoxPaint | undefined {
  const fill = canvasColor(style.fill, theme)
  const stroke = canvasColor(style.border, theme)
  // A box whose colours can't be resolved ends here too, and its radius is lost with them.
  if (!fill && !stroke) return undefined
  const outline = stroke && { stroke, strokeW: Math.max(style.borderWidth ?? 1.5, 0.25), dash: style.dash }
  return { fill, ...outline, radius: style.radius }
}

/** Of the words in a box. */
export const wordsColor = (style: WordsStyle, theme: DeckTheme) =>
  canvasColor(style.color, theme) ?? (isDark(canvasBoxStyle(style, theme)) ? white : theme.text)

/**
 * A box with only a border isn't dark, as it has no fill to judge by.
 */
export function isDark(paint: BoxPaint | undefined): boolean {
  return !!paint?.fill && luminance(paint.fill) < 0.35
}
