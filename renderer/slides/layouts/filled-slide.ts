import { asSlide, type PlaceContent, type PlacedLayout, type SlideSpec } from '../../../shared/slides/deck'
import type { LaidSlide } from '../../../shared/slides/elements'
import type { FilledSlide } from '../own-pages/fill-page'
import type { LayoutContext } from './context'
import { layoutSlide } from './layout-slide'

/** A page of the template that was filled anew, with its charts, tables and the like drawn where the old ones were. */
export function filledSlide(
  { page, drawn, part }: FilledSlide,
  { notes = '' }: SlideSpec,
  context: LayoutContext,
): LaidSlide {
  const els = drawn.flatMap(({ box: { x, y, w, h }, content }) => {
    const there = { top: y, contentFrame: { x, w, bottom: y + h } }
    return layoutSlide(asSlide(layoutFor(content)), { ...context, ...there }).els
  })
  return {
    els,
    theme: context.theme,
    part,
    copy: page.copy.id,
    filled: page,
    ...(notes.trim() && { notes: notes.trim() }),
  }
}

/** As a slide of its own would show it. */
function layoutFor(content: PlaceContent): PlacedLayout {
  if ('layout' in content) return content
  const { chart, table, equation, bullets, text, caption, ...figure } = content
  if (chart) return { layout: 'chart', chart, caption }
  if (table) return { layout: 'table', ...table, caption }
  if (equation) return { layout: 'equation', equation, caption }
  if (bullets ?? text) return { layout: 'bullets', bullets: bullets ?? [text ?? ''] }
  return { layout: 'figure', ...figure, bullets: [], caption }
}
