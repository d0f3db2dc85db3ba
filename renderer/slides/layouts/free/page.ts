import type { SlideOf } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { coverImage } from '../pieces/media'
import { layers } from '../pieces/shapes'
import { slideTitle } from '../pieces/slide-title'

/** What a slide on which the model places things itself has before the first of them. */
export interface FreePage {
  els: SlideElement[]
  /** Where the title ends, if there is one. */
  titleBottom?: number
  /** Content should end above this. */
  limit: number
  bare: boolean
}

/** Content ends above the footer. */
export const footerTop = ({ page }: LayoutContext) => page.h - 34

export function freePage(
  { title: text, background, footer }: SlideOf<'canvas' | 'html'>,
  context: LayoutContext,
): FreePage {
  const title = text?.trim() ? slideTitle(text, context) : undefined
  const picture = background && { ...coverImage(background, context.page, context), name: 'Background' }
  const bare = footer === false
  return {
    els: layers(picture, title?.els),
    titleBottom: title?.bottom,
    limit: bare ? context.page.h : footerTop(context),
    bare,
  }
}
