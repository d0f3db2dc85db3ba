import { contrast } from '../../../../shared/slides/colors'
import type { ChartSpec } from '../../../../shared/slides/deck'
import type { Box, Size, TextPara } from '../../../../shared/slides/elements'
import { stressBeside } from '../../charts/chart-colors'
import type { LayoutContext } from '../context'
import { fitText, holdWords, type Sizes, shrinkToFloor } from '../pieces/fit'
import { limited } from '../pieces/geometry'
import { besideStroke, type Layer, strokeBefore } from '../pieces/shapes'
import { paragraph, spaced, type TextBlock, type TextStyle, textAt } from '../pieces/text'

/** On the page itself, behind a stroke and in the middle of its column. */
export function remarkBeside(takeaway: string, chart: ChartSpec, column: Box, context: LayoutContext): Layer {
  const { theme, frame } = context
  const room = { ...column, x: column.x + besideStroke, w: column.w - besideStroke }
  // Beside several series, a colour would say that a figure is of one of them.
  const isColored = chart.series.length === 1 && contrast(theme.accent, theme.bg) >= 3
  const said = takeaway.replace(stressedFigure, words => words.replace(/ /g, '\u00a0'))
  const paras = [paragraph(said, isColored ? stressBeside(chart, theme) : undefined)]
  // The only words beside a chart are seen from afar.
  const { size = 18 } = frame?.body ?? {}
  const block = inFewLines(context, paras, room, {
    from: limited(1.25 * size, 18, 28),
    usual: limited(size, 14, 24),
    to: 12,
  })
  const y = room.y + Math.max(0, room.h - block.h) / 2
  return [strokeBefore({ x: column.x, y, h: block.h }, theme.accent), textAt('Takeaway', block, room.x, y, theme.text)]
}

/** "**16 points**" and "**3 to 7**" are read at one glance, and not over the end of a line. */
const stressedFigure = /\*\*\p{Nd}[^*]{0,17}\*\*/gu

/** Beside a chart there is little room: a few smaller lines are better than many of one or two words. */
export function inFewLines(
  context: LayoutContext,
  paras: TextPara[],
  room: Size,
  sizes: Sizes & { usual?: number },
  style?: Partial<TextStyle>,
): TextBlock {
  const measure = (size: number) => context.m.text(paras, room.w, { ...style, ...spaced(size, 1.36) })
  const isFine = (block: TextBlock, most: number) =>
    block.h <= room.h && block.h < (most + 0.5) * block.line && holdWords([block], context.m)
  const least = Math.max(sizes.to, 0.75 * sizes.from)
  const [block, areFew] = shrinkToFloor({ from: sizes.from, to: least, step: 0.5 }, measure, tried => isFine(tried, 5))
  if (areFew) {
    // For a word too many, all lines of a column would get short and ragged. Nobody sees that they are so little smaller.
    const lines = Math.round(block.h / block.line)
    const nearly = { from: block.size, to: Math.max(least, 0.94 * block.size), step: 0.5 }
    const [closer, isCloser] = shrinkToFloor(nearly, measure, tried => isFine(tried, lines - 1))
    return lines > 3 && isCloser ? closer : block
  }
  const { usual = sizes.from } = sizes
  const [full] = fitText(context, paras, room, { ...sizes, from: usual }, style)
  // Many large lines would outshout the chart.
  return full.h < 7.5 * full.line
    ? full
    : fitText(context, paras, room, { ...sizes, from: Math.min(usual, 16) }, style)[0]
}
