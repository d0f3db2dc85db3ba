import type { LaidSlide } from '../../../shared/slides/elements'

/** What a slide's words lose at most so that all look alike: with less, all would be small for a full slide's sake. */
const leastShare = 0.85

/** What a slide's points and its columns of words are called. */
export const namesOfWords = ['Content', 'Column', 'Points']

/** The size of a slide's points, or of its columns of words. 0 where it has none, or has them as large as its template's own place. */
export function wordsIn({ els }: LaidSlide): number {
  const sizes = els.flatMap(one =>
    one.t === 'text' && !one.tpl && (one.inherits?.scale ?? 2) > 1 && namesOfWords.includes(one.name ?? '')
      ? one.size
      : [],
  )
  return Math.max(0, ...sizes)
}

/** The size that the words of all slides can have. A slide that is much fuller than the others doesn't count. */
export function usualWords(slides: LaidSlide[]): number | undefined {
  const sizes = slides.map(wordsIn).filter(size => size > 0)
  const largest = Math.max(...sizes)
  const alike = sizes.filter(size => size >= leastShare * largest)
  return alike.length > 1 ? Math.min(...alike) : undefined
}
