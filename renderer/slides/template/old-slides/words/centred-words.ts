import { footTypes } from '../../../../../shared/slides/own-layouts'
import type { DesignedSlide } from '../designed-slide'
import { headingOf } from './headings'

/** Most sentences of a few lines stand in the middle of the page, and so do the titles. */
export function isCentred(slides: DesignedSlide[]): boolean {
  const [titles, texts] = [true, false].map(isTitle =>
    slides.slice(1).flatMap(slide => {
      const heading = headingOf(slide)
      const words = slide.words.filter(word => (word === heading) === isTitle && !footTypes.includes(word.ph))
      return words.filter(({ text }) => isTitle || (text.length > 30 && text.length < 240))
    }),
  )
  const areCentred = (words: DesignedSlide['words'] = []) =>
    words.length >= 4 && words.filter(({ box }) => box.align === 'c').length >= 0.6 * words.length
  return areCentred(titles) && areCentred(texts)
}
