/*
 * Places a chart with its caption and, if there is one, a takeaway behind a coloured stroke. The
 * takeaway stands to the right of the chart or, in narrow room, below it. Its words are fitted
 * first, because below the chart their height is taken from the chart's.
 */
import type { Layout } from '../context'
import { fitText } from '../pieces/fit'
import { bottomOf, rightOf, topIn, withGap } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { bar, layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { heading, paragraph, textAt, titleSize } from '../pieces/text'

export const layoutChart: Layout<'chart'> = ({ title: name, chart, takeaway, caption: note }, context) => {
  const { theme } = context
  const [title, room] = underTitle(name, 22, context)
  // In narrow room, words beside the chart would break after each of them.
  const under = room.w < 520
  // Of 880, the chart gets 563 and the words 281, after a gap of 36 that also holds the stroke.
  const w = takeaway && !under ? Math.round(room.w * 0.64) : room.w
  const caption = captionBlock(note, w, context)
  const height = room.h - withGap(10, caption)
  // Below the chart, words are fitted into a quarter of the height at most, so that the chart
  // keeps the larger part.
  const place = under ? { w: room.w - 18, h: 0.25 * height } : { w: room.w - w - 36, h: height }
  const paras = takeaway ? [paragraph(takeaway, theme.accent)] : []
  const [words] = fitText(context, paras, place, { from: Math.min(22, titleSize(title)), to: 14 }, heading)
  // Without words, nothing is taken off for their gap.
  const box = { ...room, w, h: under ? height - withGap(28, words) : height }
  const els = layers(title, { t: 'chart', ...box, chart }, caption.at(box.x, bottomOf(box) + 10))
  if (!takeaway) return { els }

  const x = under ? room.x + 18 : rightOf(box) + 36
  const y = under ? bottomOf(box) + withGap(10, caption) + 28 : topIn(box, words.h)
  // A little shorter than the words at both ends, but at least 10 high.
  const stroke = bar({ x: x - 18, y: y + 4, w: 3, h: Math.max(10, words.h - 8) }, theme.accent)
  return { els: layers(els, withStep(1, context, stroke, textAt('Takeaway', words, x, y, theme.text))) }
}
