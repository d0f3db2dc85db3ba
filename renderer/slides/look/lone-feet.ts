import type { DeckSpec } from '../../../shared/slides/deck'
import type { LaidSlide, SlideElement } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'

/**
 * The title of a talk that nobody asked for at the foot: where hardly a page of the template has room for it, the one that
 * has would be the odd one out.
 */
export function dropLoneFeet(slides: LaidSlide[], { footer, title }: Pick<DeckSpec, 'footer' | 'title'>): void {
  const [, ...inner] = slides
  // On some finished slides, that is one of the places for words.
  const says = (one: SlideElement) =>
    one.t === 'text' && one.paras.some(({ runs }) => runsText(runs).includes(title.trim()))
  const shown = inner.filter(({ els }) => els.some(says))
  if (footer !== undefined || shown.length > inner.length / 4) return
  for (const slide of shown.filter(({ theme }) => theme))
    slide.els = slide.els.filter(one => one.tpl || one.name !== 'Footer' || !says(one))
}
