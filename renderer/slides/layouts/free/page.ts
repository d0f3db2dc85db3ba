import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { bottomOf } from '../pieces/geometry'
import { coverImage } from '../pieces/media'
import { layers, rect } from '../pieces/shapes'
import { slideTitle } from '../pieces/slide-title'
import { inPoints } from '../pieces/warnings'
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

/** What is wrong with the place of something, if anything is. What ends above the title is no more over it than what begins below. */
export function faultOfPlace(box: Box, { titleTop = 0, titleBottom = 0, limit, bare }: FreePage): string | undefined {
  if (box.y < titleBottom - 1 && bottomOf(box) > titleTop + 1)
    return inPoints`is over the title (it starts at y ${box.y}, the title ends at ${titleBottom}) — move it down, or leave out the slide's title and draw your own`
  if (!bare && bottomOf(box) > limit + 1)
    return inPoints`runs into the footer (down to y ${bottomOf(box)}) — keep it above ${limit}, or set footer: false`
}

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
    limit: bare ? context.page.h : context.page.h - 34,
    bare,
  }
}
