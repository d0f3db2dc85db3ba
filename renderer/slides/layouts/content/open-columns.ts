// Cards as a company has them whose slides have no boxes: columns on the page itself, in its own sizes.
import type { Card } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { holdWords, shrinkToFloor } from '../pieces/fit'
import { columnsIn, contentTop, isUpright, limited, tallest, withGap } from '../pieces/geometry'
import { type Layer, withStep } from '../pieces/shapes'
import { heading, plain, spaced, subheadColor, textAt } from '../pieces/text'

const gap = 40

/** The size in which a company writes its points. */
export const usualSize = ({ frame }: LayoutContext) => limited(frame?.body?.size ?? 20, 16, 30)

/** Between the points of columns, as a share of their size: further apart, they would look like another deck's. */
export const pointsApart = 0.6

/**
 * Of columns of words, which a hall can read: clearly larger ones than usual would look like another deck's, too, and a small
 * title would be lost over them.
 */
export function largestWords(context: LayoutContext): number {
  const { frame } = context
  if (!frame) return Infinity
  const { size: heading = 28 } = frame.title ?? {}
  const usual = usualSize(context)
  const underTitle = heading < 22 ? Math.max(16, heading - 2) : Infinity
  return Math.min(underTitle, Math.round(Math.max(18, usual, Math.min(24, 1.1 * usual))))
}

/** Of the name of a step or a part, over words in that size. */
export const nameSize = (context: LayoutContext) => 1.2 * usualSize(context)

/** Where a title has a column of its own, a few parts lie below each other: side by side they would be narrow and leave most of the page bare. */
export function isBesideTitle(cards: Card[], room: Box, { frame, page }: LayoutContext): boolean {
  const isNarrow = room.w < 0.75 * page.w && columnsIn(room, cards.length, gap).w < 220
  return !!frame && isNarrow && cards.length <= 3 && room.h > 110 * cards.length && !cards.some(({ image }) => image)
}

/** None where the words would be much smaller than on the company's own slides. */
export function openColumns(cards: Card[], tags: string[], room: Box, context: LayoutContext): Layer {
  const { m, theme } = context
  if (isUpright(room) || cards.length > 4 || isBesideTitle(cards, room, context)) return undefined
  const { w, left } = columnsIn(room, cards.length, gap)
  const usual = usualSize(context)
  const mostLines = w < 220 ? 2 : 4
  const measure = (size: number) => {
    const small = spaced(Math.max(14, size - 4), 1.4)
    const labels = tags.map(tag => m.text(plain(tag), w, { ...small, bold: true }))
    const titlesAt = (size: number) => cards.map(({ title }) => m.words(title, w, { ...heading, ...spaced(size, 1.3) }))
    const largest = size + 2
    // A single heading of two lines would tear gaps into the columns beside it.
    const [smaller, areLines] = shrinkToFloor(
      { from: largest, to: Math.min(size, largest), step: 0.5 },
      titlesAt,
      titles => titles.every(title => title.h < 1.5 * title.line),
    )
    const titles = areLines ? smaller : titlesAt(largest)
    const texts = cards.map(({ text }) => m.words(text, w, { ...spaced(size, 1.4), stress: theme.accent }))
    const labelH = withGap(6, { h: tallest(labels) })
    const titleH = tallest(titles)
    return { size, labels, titles, texts, labelH, titleH, h: labelH + titleH + withGap(10, { h: tallest(texts) }) }
  }
  // Requests nearly as large as their title would outshout it.
  const most = context.isLast ? Math.max(20, 0.62 * (context.frame?.title?.size ?? 40)) : Infinity
  const [{ labels, titles, texts, labelH, titleH, h }, fits] = shrinkToFloor(
    {
      from: Math.min(Math.max(24, usual), 1.25 * usual, most),
      to: Math.min(most, Math.max(15, 0.75 * usual)),
      step: 0.5,
    },
    measure,
    tried =>
      // Larger words that need more lines are no easier to read.
      (tried.size <= usual || tried.texts.every(text => text.h < 2.5 * text.line)) &&
      tried.h <= room.h &&
      holdWords([...tried.titles, ...tried.texts], m) &&
      tried.titles.every(title => title.h < 2.5 * title.line) &&
      tried.texts.every(text => text.h < (mostLines + 0.5) * text.line),
  )
  if (!fits) return undefined
  const y = contentTop(room, h, context)
  return titles.map((title, i) => {
    const [x, label, text] = [left(i), labels[i], texts[i]]
    return withStep(
      i + 1,
      context,
      label && textAt('Tag', label, x, y, theme.accent),
      textAt('Card Title', title, x, y + labelH, subheadColor(theme)),
      text && textAt('Card Text', text, x, y + labelH + titleH + 10, theme.text),
    )
  })
}
