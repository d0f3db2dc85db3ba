import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import type { Size } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import { type FilledSlide, fillPage } from './fill-page'
import { listPages } from './list-pages'

/** The slides of a deck that are made of the template's own pages, by their place in the deck. */
export function fillPages(
  { slides, title, footer = title }: DeckSpec,
  template: TemplateParts,
  sizes: ReadonlyMap<string, Size>,
): Map<number, FilledSlide> {
  const filled = new Map<number, FilledSlide>()
  if (!slides.some(({ layout }) => layout === 'design')) return filled
  const pages = listPages(template)
  const date = dateOf(slides)
  for (const [i, slide] of slides.entries()) {
    const page = slide.layout === 'design' && pages.find(({ name }) => name === slide.design)
    const made = page && fillPage(template, page, slide, { number: i + 1, footer, date, sizes })
    if (made) filled.set(i, made)
  }
  return filled
}

const dateOf = (slides: SlideSpec[]) => slides.map(slide => ('date' in slide && slide.date) || '').find(Boolean) ?? ''
