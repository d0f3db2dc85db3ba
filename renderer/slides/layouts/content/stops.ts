// The signs on a line of dates: a company's own, or fine ones.
import type { SlideElement } from '../../../../shared/slides/elements'
import type { StopLook } from '../../../../shared/slides/house/form-looks'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { limited } from '../pieces/geometry'
import { countedAs, numberOnPlate } from '../pieces/plates'
import { type Layer, line, type Point } from '../pieces/shapes'
import { plain, spaced, textAt } from '../pieces/text'

/** Where a company has no signs of its own: fine ones, that go with the letters of the dates. */
export function stopIn({ stops, accent }: DeckTheme, letters: number): StopLook {
  const size = limited(0.6 * letters, 12, 20)
  return stops ?? { size, fill: accent, rail: { color: accent, w: size / 8 } }
}

export function discAt([x, y]: Point, { size, fill, stroke, strokeW }: StopLook, { bg }: DeckTheme): SlideElement {
  const box = { x: x - size / 2, y: y - size / 2, w: size, h: size }
  return { t: 'ellipse', ...box, fill: fill ?? bg, stroke, strokeW }
}

export const railAt = (from: Point, to: Point, { rail }: StopLook): SlideElement => ({
  ...line(from, to, rail.color, rail.w),
  dash: rail.dash,
})

interface Sign {
  look: StopLook
  h: number
  /** That of date `i`, which begins at `x` and has its middle at `y`. */
  at(x: number, y: number, i: number): Layer
}

/** With a number on it, where the company has plates for them. */
export function signIn({ m, theme }: LayoutContext, letters: number): Sign {
  const look = stopIn(theme, letters)
  const { plate } = theme
  if (!plate) return { look, h: look.size, at: (x, y) => discAt([x + look.size / 2, y], look, theme) }
  const h = 40
  const numberAt = (i: number) => m.text(plain(countedAs(i, plate)), 2 * h, { ...spaced(20, 1.3), bold: true })
  const at = (x: number, y: number, i: number) =>
    numberOnPlate(textAt('Number', { ...numberAt(i), h }, x, y - h / 2, theme.text), i, plate)
  return { look, h, at }
}
