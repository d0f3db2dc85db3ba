import { ellipsize } from '../../../shared/basics/values'
import { contrast } from '../../../shared/slides/colors'
import {
  asSlide,
  type DeckSpec,
  type PlaceContent,
  type PlacedLayout,
  type SlideSpec,
} from '../../../shared/slides/deck'
import type { LaidSlide } from '../../../shared/slides/elements'
import { themeOn } from '../../../shared/slides/own-ground'
import type { FilledSlide } from '../template/own-pages/fill-page'
import type { LayoutContext } from './context'
import { layoutSlide } from './layout-slide'

/**
 * A page of the template that was filled anew, with its charts, tables and the like drawn where the old ones were, and over
 * it all what the model has drawn.
 */
export function filledSlide(
  { page, drawn, part, colors, crowded }: FilledSlide,
  deck: DeckSpec,
  slide: SlideSpec,
  context: LayoutContext,
): LaidSlide {
  const { background: bg, text } = colors
  // A company may have dark pages among its light ones.
  const isOther = !!bg && !!text && contrast(context.theme.text, bg) < 3
  const theme = isOther ? themeOn({ bg, text }, context.theme) : context.theme
  for (const words of crowded)
    context.warn(`"${ellipsize(words, 30)}" is too long for its place and comes out small — shorten it`)
  const contents = drawn.flatMap(({ box: { x, y, w, h }, content }) => {
    const there = { top: y, contentFrame: { x, w, bottom: y + h } }
    return layoutSlide(asSlide(layoutFor(content)), { ...context, theme, ...there }).els
  })
  const notes = slide.notes?.trim()
  const transition = slide.transition ?? deck.transition
  return {
    els: [...contents, ...layoutSlide(slide, { ...context, theme }).els],
    theme,
    part,
    copy: page.copy.id,
    filled: page,
    ...(notes && { notes }),
    ...(transition && transition !== 'none' && { transition }),
  }
}

/** The layout in which a slide of its own would show this content. */
function layoutFor(content: PlaceContent): PlacedLayout {
  if ('layout' in content) return content
  const { chart, table, equation, bullets, text, caption, ...figure } = content
  if (chart) return { layout: 'chart', chart, caption }
  if (table) return { layout: 'table', ...table, caption }
  if (equation) return { layout: 'equation', equation, caption }
  if (bullets ?? text) return { layout: 'bullets', bullets: bullets ?? [text ?? ''] }
  return { layout: 'figure', ...figure, bullets: [], caption }
}
