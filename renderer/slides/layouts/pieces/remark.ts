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

/** What a slide says below its figures or steps. In a company's template that is no footnote, unless it names a source. */
export function remarkUnder(
  text: string | undefined,
  w: number,
  context: LayoutContext,
  align?: Align,
  largest = 18,
): Remark {
  const { theme, frame, contentFrame } = context
  if (!frame || !text?.trim() || isSource.test(text)) {
    const caption = captionBlock(text, w, context, frame && align, largest)
    return { h: caption.h, gap: 12, at: (x, y) => layers(caption.at(x, y)) }
  }
  const around = { x: contentFrame.x, w }
  if (closingBoxIn(around, context)) {
    const { taken, at } = takeawayBox(text, largest, around, context)
    return { h: Math.max(1, taken - 14), gap: 14, at: (_, y) => layers(at(y)) }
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
    return remarkUnder(text, w, context, undefined, limited(Math.min(0.85 * (largest ?? 16), ofHouse), 10, 14))
  }
  if (!note || !text?.trim()) return remarkUnder(text, w, context, undefined, largest)
  const { size, bold, align } = note
  const color = contrast(note.color, theme.bg) >= 2.3 ? note.color : theme.text
  const block = m.words(text, w, { ...spaced(limited(size, 12, largest ?? 20), 1.4), bold, align })
  return { h: block.h, gap: 14, at: (x, y) => layers(textAt('Takeaway', block, x, y, color)) }
}
