import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { bottomOf } from '../pieces/geometry'
import { coverImage } from '../pieces/media'
import { layers, rect } from '../pieces/shapes'
import { slideTitle } from '../pieces/slide-title'
import { canvasColor } from './canvas-context'

/** What a slide on which the model places things itself has before the first of them. */
export interface FreePage {
  els: SlideElement[]
  /** Where a template has the title. */
  titleTop?: number
  /** Where the title ends, if there is one. */
  titleBottom?: number
  /** Content should end above this. */
  limit: number
  bare: boolean
}

/** Content ends above the footer. */
export const footerTop = ({ page }: LayoutContext) => page.h - 34

/** What ends above the title is no more over it than what begins below. */
export const isOverTitle = (box: Box, { titleTop = 0, titleBottom = 0 }: FreePage) =>
  box.y < titleBottom - 1 && bottomOf(box) > titleTop + 1

export function freePage(
  { title: text, background, footer }: SlideOf<'canvas' | 'html'>,
  context: LayoutContext,
): FreePage {
  const title = text?.trim() ? slideTitle(text, context) : undefined
  const place = context.frame?.title
  const color = canvasColor(background, context.theme)
  const ground = color ? rect(context.page, color) : background && coverImage(background, context.page, context)
  const bare = footer === false
  return {
    els: layers(ground && { ...ground, name: 'Background' }, title?.els),
    titleTop: place?.y,
    titleBottom: title && (place ? bottomOf(place) : title.bottom),
    limit: bare ? context.page.h : footerTop(context),
    bare,
  }
}
