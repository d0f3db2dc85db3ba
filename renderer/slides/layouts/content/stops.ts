// The signs on a line of dates.
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { holdWords, reserve } from '../pieces/fit'
import { limited } from '../pieces/geometry'
import type { TextMeasurer } from '../pieces/measurer'
import { type Layer, line, type Point } from '../pieces/shapes'
import { type TextBlock, textAt } from '../pieces/text'

/** Of what a page has free besides a line of dates: it is a drawing, and hangs from no title. */
export const overDates = 0.4

/** A disc that goes with the letters of the dates. */
export interface Stop {
  size: number
  color: string
}

export const stopIn = ({ accent }: DeckTheme, letters: number): Stop => ({
  size: limited(0.6 * letters, 12, 20),
  color: accent,
})

export function discAt([x, y]: Point, { size, color }: Stop): SlideElement {
  return { t: 'ellipse', x: x - size / 2, y: y - size / 2, w: size, h: size, fill: color }
}

export const railAt = (from: Point, to: Point, { size, color }: Stop): SlideElement => line(from, to, color, size / 8)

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
  sign: Stop,
  m: TextMeasurer,
): DateLine {
  const last = words.length - 1
  const [firstW, lastW] = [snugWidth(words[0] ?? [], sign.size, m), snugWidth(words[last] ?? [], sign.size, m)]
  const middleOf = (i: number) => x + firstW / 2 + (i * (w - (firstW + lastW) / 2)) / Math.max(1, last)
  return {
    middleOf,
    wordsAt(name, i, block, y, color) {
      const outer = i === 0 ? firstW : i === last ? lastW : block.w
      const w = Math.min(block.w, (reserve / roomy) * outer)
      return textAt(name, m.text(block.paras, w, block), middleOf(i) - w / 2, y, color)
    },
    rail: y => railAt([middleOf(0), y], [middleOf(last), y], sign),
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
