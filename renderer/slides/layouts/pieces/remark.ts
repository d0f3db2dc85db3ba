import { colorDistance, contrast } from '../../../../shared/slides/colors'
import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isSource } from '../../../../shared/slides/sources'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { captionBlock } from './media'
import { layers } from './shapes'
import { takeawayBox } from './takeaway'
import { mailAddress, spaced, textAt, titleSize } from './text'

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
  title: SlideElement[],
  align?: Align,
): Remark {
  if (!context.frame || !text?.trim() || isSource.test(text)) {
    const caption = captionBlock(text, w, context, align)
    return { h: caption.h, gap: 12, at: (x, y) => layers(caption.at(x, y)) }
  }
  const { theme, m } = context
  // In a bare frame it would look like one more row or box without anything in it.
  const isInMiddle = theme.isOpen && align === 'c' && context.frame.title?.align === 'c'
  if (isInMiddle || theme.panel?.fills.every(fill => colorDistance(fill, theme.bg) < 8)) {
    const block = m.words(text, w, {
      ...spaced(isInMiddle ? 18 : 16, 1.4),
      bold: theme.isAllBold || (isInMiddle && !mailAddress.test(text)),
      align,
    })
    return { h: block.h, gap: 16, at: (x, y) => layers(textAt('Takeaway', block, x, y, theme.text)) }
  }
  const heading = titleSize(title)
  const size = Math.min(heading, limited(context.frame.body?.size ?? 18, 16, 20))
  const { h } = takeawayBox(text, size, { x: 0, w }, context)
  return { h, gap: 22, at: (x, y) => layers(takeawayBox(text, size, { x, w }, context).at(y)) }
}

/** Below a table, it is written as in the house's own slides. */
export function remarkUnderTable(
  text: string | undefined,
  w: number,
  context: LayoutContext,
  title: SlideElement[],
): Remark {
  const { theme, m } = context
  const { note } = theme.table ?? {}
  if (!note || !text?.trim() || isSource.test(text)) {
    const remark = remarkUnder(text, w, context, title)
    // Without lines, the table begins where its words do.
    const inset = theme.table?.hasUnderlinedHeads ? 10 : 0
    return { ...remark, at: (x, y) => remark.at(x + inset, y) }
  }
  const { size, bold, align } = note
  const color = contrast(note.color, theme.bg) >= 2.3 ? note.color : theme.text
  const block = m.words(text, w, { ...spaced(limited(size, 12, 20), 1.4), bold, align })
  return { h: block.h, gap: 14, at: (x, y) => layers(textAt('Takeaway', block, x, y, color)) }
}
