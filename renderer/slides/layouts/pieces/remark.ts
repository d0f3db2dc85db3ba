import { contrast } from '../../../../shared/slides/colors'
import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isSource } from '../../../../shared/slides/sources'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { captionBlock } from './media'
import { layers } from './shapes'
import { spaced, textAt } from './text'

export interface Remark {
  /** 0 without words. */
  h: number
  /** What is free above it: a box that is nearer would look like one more row of a table. */
  gap: number
  at(x: number, y: number): SlideElement[]
}

/** What a slide says below its steps or figures: small words, which its own ones outshine. */
export function noteUnder(
  text: string | undefined,
  w: number,
  context: LayoutContext,
  align?: Align,
  largest?: number,
): Remark {
  const isInMiddle = align === 'c' && context.frame?.title?.align === 'c'
  const caption = captionBlock(text, w, context, isInMiddle ? 'c' : undefined, largest)
  return { h: caption.h, gap: 14, at: (x, y) => layers(caption.at(x, y)) }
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
  const { size, italic, align, gap } = note
  const color = contrast(note.color, theme.bg) >= 2.3 ? note.color : theme.text
  const block = m.words(text, w, { ...spaced(limited(size, 12, largest ?? 20), 1.4), italic, align })
  return { h: block.h, gap: limited(gap, 14, 28), at: (x, y) => layers(textAt('Takeaway', block, x, y, color)) }
}
