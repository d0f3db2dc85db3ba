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

/** Of what a page has free besides a line of dates: it is a drawing, and hangs from no title. */
export const overDates = 0.4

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
  h: number
  look: StopLook
  /** That of date `i`, with its middle at this point. */
  at(x: number, y: number, i: number): Layer
}

/** With a number on it, where the company has plates for them. */
export function signIn({ m, theme }: LayoutContext, letters: number): Sign {
  const look = stopIn(theme, letters)
  const { plate } = theme
  if (!plate) return { look, h: look.size, at: (x, y) => discAt([x, y], look, theme) }
  const h = 40
  const w = (h * plate.w) / plate.h
  const numberAt = (i: number) => m.text(plain(countedAs(i, plate)), 2 * h, { ...spaced(20, 1.3), bold: true })
  const at = (x: number, y: number, i: number) =>
    numberOnPlate(textAt('Number', { ...numberAt(i), h }, x - w / 2, y - h / 2, theme.text), i, plate)
  return { look, h, at }
}

/** The share of its width that a line may fill: in a wider typeface, words over the line would run onto it with one more. */
export const roomy = 0.87

/** Dates beside each other on a line. */
interface DateLine {
  middleOf(i: number): number
  /** The words of date `i`, over or under the middle of its sign. */
  wordsAt(name: string, i: number, block: TextBlock, y: number, color: string): Layer
  rail(y: number): SlideElement
}

/**
 * From the first date to the last: a longer line would lead on to another one. All are equally far from each other, and the
 * words of the outer ones, which take no more than they need, reach both edges of the content. `words`: all that each has.
 */
export function lineOfDates(
  { x, w }: Pick<Box, 'x' | 'w'>,
  words: TextBlock[][],
  { look, h }: Sign,
  m: TextMeasurer,
): DateLine {
  const last = words.length - 1
  const [firstW, lastW] = [snugWidth(words[0] ?? [], h, m), snugWidth(words[last] ?? [], h, m)]
  const middleOf = (i: number) => x + firstW / 2 + (i * (w - (firstW + lastW) / 2)) / Math.max(1, last)
  return {
    middleOf,
    wordsAt(name, i, block, y, color) {
      const outer = i === 0 ? firstW : i === last ? lastW : block.w
      const w = Math.min(block.w, (reserve / roomy) * outer)
      return textAt(name, m.text(block.paras, w, block), middleOf(i) - w / 2, y, color)
    },
    rail: y => railAt([middleOf(0), y], [middleOf(last), y], look),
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
