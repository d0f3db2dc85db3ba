// The signs on a line of dates: a company's own, or fine ones.
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { StopLook } from '../../../../shared/slides/house/form-looks'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { holdWords, reserve } from '../pieces/fit'
import { limited } from '../pieces/geometry'
import type { TextMeasurer } from '../pieces/measurer'
import { countedAs, numberOnPlate } from '../pieces/plates'
import { type Layer, line, type Point } from '../pieces/shapes'
import { plain, spaced, type TextBlock, textAt } from '../pieces/text'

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
  isNumbered?: boolean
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
  return { look, h, isNumbered: true, at }
}

/** Dates beside each other on a line. */
interface DateLine {
  leftOf(i: number): number
  /** The words of date `i`, as wide as they can be there. */
  wordsOf(i: number, words: TextBlock): TextBlock
  rail(y: number): SlideElement
}

/**
 * Across the whole content: time goes on. The words of the last date reach its right edge, and take no more than they need,
 * so that the line has no empty stretch after them. Behind the last of numbers, it would lead on to another. `leastW`: of their column.
 */
export function lineOfDates(
  { x, w }: Pick<Box, 'x' | 'w'>,
  count: number,
  last: (TextBlock | undefined)[],
  leastW: number,
  { look, h, isNumbered }: Sign,
  m: TextMeasurer,
): DateLine {
  const lastW = snugWidth(
    last.flatMap(block => block ?? []),
    leastW,
    m,
  )
  const leftOf = (i: number) => x + (i * (w - lastW)) / Math.max(1, count - 1)
  return {
    leftOf,
    wordsOf: (i, words) => (i === count - 1 ? m.text(words.paras, lastW, words) : words),
    rail: y => railAt([x, y], [isNumbered ? leftOf(count - 1) + h / 2 : x + w, y], look),
  }
}

/** Of the narrowest column in which they have as many lines as in theirs. */
function snugWidth(blocks: TextBlock[], least: number, m: TextMeasurer): number {
  const most = Math.max(least, ...blocks.map(({ w }) => w))
  const steps = Array.from({ length: Math.ceil((most - least) / 12) }, (_, i) => least + 12 * i)
  const holds = (w: number) =>
    blocks.every(block => {
      const tried = m.text(block.paras, reserve * w, block)
      return tried.h <= block.h && holdWords([tried], m)
    })
  return steps.find(holds) ?? most
}
