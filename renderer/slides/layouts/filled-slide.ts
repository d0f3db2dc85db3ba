import { ellipsize } from '../../../shared/basics/values'
import { asSlide, type PlaceContent, type PlacedLayout, type SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide } from '../../../shared/slides/elements'
import type { FilledSlide } from '../template/own-pages/fill-pages'
import type { LayoutContext } from './context'
import { layoutSlide } from './layout-slide'
import { bottomOf } from './pieces/geometry'
import { texFaults } from './pieces/tex-faults'
import { keptOnOneLine, typeset } from './pieces/typeset'

/**
 * A page of the template that was filled anew, with its charts, tables and the like drawn where the old ones were, and over
 * it all what the model has drawn.
 */
export function filledSlide(
  { page, drawn, part, crowded }: FilledSlide,
  slide: SlideSpec,
  context: LayoutContext,
): LaidSlide {
  for (const words of crowded)
    context.warn(`"${ellipsize(words, 30)}" is too long for its place and comes out small — shorten it`)
  const ends = page.words.flatMap(({ lines }) => lines.map(({ box }) => bottomOf(box) + 12))
  const contents = drawn.flatMap(({ box: { x, y, w, h }, content }) => {
    // Words right over it would touch it.
    const top = Math.max(y, ...ends.filter(end => end < y + 24))
    return layoutSlide(asSlide(layoutFor(content)), { ...context, top, contentFrame: { x, w, bottom: y + h } }).els
  })
  const over = layoutSlide(slide, context).els
  const words = page.words.map(({ text }) => text)
  for (const text of texFaults([...contents, ...over], words)) context.warn(text)
  const els = [...typeset(contents.map(keptOnOneLine), context), ...over]
  return { els, part, copy: page.copy.id, filled: page }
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
