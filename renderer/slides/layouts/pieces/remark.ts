import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isSource } from '../../../../shared/slides/sources'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { captionBlock } from './media'
import { layers } from './shapes'
import { takeawayBox } from './takeaway'
import { titleSize } from './text'

export interface Remark {
  /** 0 without words. */
  h: number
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
    return { h: caption.h, at: (x, y) => layers(caption.at(x, y)) }
  }
  const heading = titleSize(title)
  const size = Math.min(heading, limited(context.frame.body?.size ?? 18, 16, 20))
  const { h } = takeawayBox(text, size, { x: 0, w }, context)
  return { h, at: (x, y) => layers(takeawayBox(text, size, { x, w }, context).at(y)) }
}
