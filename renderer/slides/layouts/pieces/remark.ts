import type { Align } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { isSource } from '../../../../shared/slides/sources'
import type { LayoutContext } from '../context'
import { limited } from './geometry'
import { captionBlock } from './media'
import { layers } from './shapes'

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

/** Below a table, it is no larger than its words; where its figures are from, smaller. */
export function remarkUnderTable(text: string | undefined, w: number, context: LayoutContext, largest = 16): Remark {
  const isOfSource = !!text && isSource.test(text)
  return noteUnder(text, w, context, undefined, isOfSource ? limited(0.85 * largest, 10, 14) : largest)
}
