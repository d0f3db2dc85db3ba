import type { DeckSpec } from '../../../../shared/slides/deck'
import type { Size } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import { dateOf, footerOf } from '../../layouts/pieces/footer'
import { type FilledSlide, fillPage } from './fill-page'
import { listPages } from './list-pages'

/** The slides of a deck that are made of the template's own pages, by their place in the deck. */
export function fillPages(
  deck: DeckSpec,
  template: TemplateParts,
  sizes: ReadonlyMap<string, Size>,
): Map<number, FilledSlide> {
  const filled = new Map<number, FilledSlide>()
  if (!deck.slides.some(({ layout }) => layout === 'design')) return filled
  const pages = listPages(template)
  const feet = { footer: footerOf(deck), date: dateOf(deck) }
  for (const [i, slide] of deck.slides.entries()) {
    const page = slide.layout === 'design' && pages.find(({ name }) => name === slide.design)
    const made = page && fillPage(template, page, slide, { number: i + 1, ...feet, sizes })
    if (made) filled.set(i, made)
  }
  return filled
}
