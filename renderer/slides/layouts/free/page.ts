import type { SlideOf } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { LayoutContext } from '../context'
import { coverImage } from '../pieces/media'
import { layers, rect } from '../pieces/shapes'
import { slideTitle } from '../pieces/slide-title'
import { canvasColor } from './canvas-context'

/** What a slide on which the model places things itself has before the first of them. */
export interface FreePage {
  els: SlideElement[]
  /** Content should end above this. */
  limit: number
  bare: boolean
}

export function freePage(
  { title: text, background, footer }: SlideOf<'canvas' | 'html'>,
  context: LayoutContext,
): FreePage {
  const title = text?.trim() ? slideTitle(text, context) : undefined
  const color = canvasColor(background, context.theme)
  const ground = color ? rect(context.page, color) : background && coverImage(background, context.page, context)
  const bare = footer === false
  return {
    els: layers(ground && { ...ground, name: 'Background' }, title?.els),
    limit: bare ? context.page.h : context.page.h - 34,
    bare,
  }
}
