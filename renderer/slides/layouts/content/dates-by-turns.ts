import type { Step } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { holdWords, reserve, shrinkToFloor } from '../pieces/fit'
import { tallest, topIn, withGap } from '../pieces/geometry'
import { leastBeside } from '../pieces/long-lines'
import { line, withStep } from '../pieces/shapes'
import { heading, plain, spaced, subheadColor } from '../pieces/text'
import { usualSize } from './open-columns'
import type { Tried } from './step-shapes'
import { discAt, lineOfDates, overDates, roomy, stopIn } from './stops'

const gap = 28

/** Between the line and the words. */
const air = 14

/** From the line to words that stand further away. */
const [shortestStem, longestStem] = [12, 44]

/**
 * Dates on a line across a company's page, with their words over and under it by turns: so each has twice the width, and
 * the page isn't empty above and below a thin row. None where there is no room for that.
 */
export function datesByTurns(steps: Step[], room: Box, context: LayoutContext): Tried | undefined {
  const { m, theme } = context
  const count = steps.length
  if (count < 4 || !steps.every(({ text }) => text?.trim())) return undefined
  const pitch = (room.w + gap) / (count + 1)
  const w = 2 * pitch - gap
  const names = steps.flatMap(({ label }) => plain(label))
  const measure = (size: number) => {
    const labelStyle = { ...heading, ...spaced(1.1 * size, 1.3), align: 'c' as const }
    const labels = steps.map(({ label }) => m.words(label, w, labelStyle))
    const texts = steps.map(({ text }) => m.words(text, w, { ...spaced(size, 1.35), stress: theme.accent, align: 'c' }))
    const blocks = labels.map((label, i) => ({ label, text: texts[i], h: label.h + withGap(4, texts[i] ?? { h: 0 }) }))
    const sign = stopIn(theme, size)
    const side = (turn: number) => tallest(blocks.filter((_, i) => i % 2 === turn)) + air + sign.size / 2
    return {
      size,
      blocks,
      texts,
      sign,
      above: side(0),
      below: side(1),
      isWide: m.width(names, labelStyle) > reserve * w,
    }
  }
  const usual = usualSize(context)
  const { size: title = Infinity } = context.frame?.title ?? {}
  const least = leastBeside(usual)
  const passes = (tried: ReturnType<typeof measure>) =>
    tried.above + tried.below <= room.h && !tried.isWide && holdWords(tried.texts, m)
  // What stands beside each other in small blocks is a step smaller than points as wide as the page.
  const [largest, fits] = shrinkToFloor(
    { from: Math.max(least, Math.min(20, 0.9 * usual, 0.8 * title)), to: least, step: 0.5 },
    measure,
    passes,
  )
  if (!fits) return undefined
  const [sure, isFound] = shrinkToFloor(
    { from: largest.size, to: Math.max(least, 0.85 * largest.size), step: 0.5 },
    measure,
    tried => passes(tried) && tried.texts.every(text => m.text(text.paras, roomy * w, text).h <= text.h),
  )
  const { size, blocks, sign, above, below } = isFound ? sure : largest
  // In high room, the words stand further from the line, rather than leave the foot of the page bare.
  const spare = (0.9 * room.h - above - below) / 2
  const stem = spare < shortestStem ? 0 : Math.min(spare, longestStem)
  const top = topIn(room, above + below + 2 * stem, overDates)
  const axis = top + above + stem
  const words = blocks.map(({ label, text }) => [label, ...(text ? [text] : [])])
  const { middleOf, wordsAt, rail } = lineOfDates(room, words, sign, m)
  const stops = blocks.map(({ label, text, h }, i) => {
    const middle = middleOf(i)
    const isOver = i % 2 === 0
    // Those over the line begin at one height, too.
    const y = isOver ? top : axis + sign.size / 2 + air + stem
    const end = isOver ? y + h + 6 : y - 6
    return withStep(
      i + 1,
      context,
      stem > 0 && line([middle, axis], [middle, end], sign.color, 1),
      discAt([middle, axis], sign),
      wordsAt('Label', i, label, y, subheadColor(theme)),
      text && wordsAt('Text', i, text, y + label.h + 4, theme.text),
    )
  })
  return [[rail(axis), stops], axis + stem + below, size]
}
