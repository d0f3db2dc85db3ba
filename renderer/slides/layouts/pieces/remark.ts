import { contrast } from '../../../../shared/slides/colors'
import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isSource } from '../../../../shared/slides/sources'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { captionBlock } from './media'
import { layers } from './shapes'
import { closingBoxIn, takeawayBox } from './takeaway'
import { spaced, textAt } from './text'

export interface Remark {
  /** 0 without words. */
  h: number
  /** What is free above it: a box that is nearer would look like one more row of a table. */
  gap: number
  at(x: number, y: number): SlideElement[]
}

/** What a slide says below its steps. In a company's template that is no footnote, unless it names a source. */
export function remarkUnder(
  text: string | undefined,
  w: number,
  context: LayoutContext,
  align?: Align,
  largest = 18,
): Remark {
  const around = { x: context.contentFrame.x, w }
  if (text?.trim() && !isSource.test(text) && closingBoxIn(around, context)) {
    const { taken, at } = takeawayBox(text, largest, around, context)
    return { h: Math.max(1, taken - 14), gap: 14, at: (_, y) => layers(at(y)) }
  }
  return noteUnder(text, w, context, align, largest)
}

/** What holds for figures, and whom to ask about them, is no message of its own: it stands on the page itself. */
export function noteUnder(
  text: string | undefined,
  w: number,
  context: LayoutContext,
  align?: Align,
  largest = 18,
): Remark {
  const { theme, frame } = context
  if (!frame || !text?.trim() || isSource.test(text)) {
    const caption = captionBlock(text, w, context, frame && align, largest)
    return { h: caption.h, gap: 12, at: (x, y) => layers(caption.at(x, y)) }
  }
  const size = limited(frame.body?.size ?? 16, 14, largest)
  const isInMiddle = align === 'c' && frame.title?.align === 'c'
  const block = context.m.words(text, w, { ...spaced(size, 1.4), align: isInMiddle ? 'c' : undefined })
  return { h: block.h, gap: 16, at: (x, y) => layers(textAt('Takeaway', block, x, y, theme.text)) }
}

/** Below a table, it is written as in the house's own slides, and no larger than its words; where its figures are from, smaller. */
export function remarkUnderTable(
  text: string | undefined,
  w: number,
  context: LayoutContext,
  largest?: number,
): Remark {
  const { theme, m } = context
  const { note } = theme.table ?? {}
  if (text && isSource.test(text)) {
    const ofHouse = note?.size ?? 14
    return noteUnder(text, w, context, undefined, limited(Math.min(0.85 * (largest ?? 16), ofHouse), 10, 14))
  }
  if (!note || !text?.trim()) return noteUnder(text, w, context, undefined, largest)
  const { size, bold, align, gap } = note
  const color = contrast(note.color, theme.bg) >= 2.3 ? note.color : theme.text
  const block = m.words(text, w, { ...spaced(limited(size, 12, largest ?? 20), 1.4), bold, align })
  return { h: block.h, gap: limited(gap, 14, 28), at: (x, y) => layers(textAt('Takeaway', block, x, y, color)) }
}
