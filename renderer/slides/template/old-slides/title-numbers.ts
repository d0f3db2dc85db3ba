/*
 * Sorts the numbers of old titles by how they are written and returns the first way that never
 * falls, has three different numbers and makes up 70% of the titles; with none, undefined.
 */
import type { TitleCount } from '../../../../shared/slides/template'
import { type NumberedTitle, numbersIn } from '../../layouts/values/title-count'
import type { DesignedSlide } from './designed-slide'
import { headingOf } from './headings'

/** How the house numbers its slides, where nearly all titles of content begin with a number that counts up. */
export function titleCount(slides: DesignedSlide[]): TitleCount | undefined {
  const titles = slides.flatMap(slide => headingOf(slide)?.text ?? [])
  const numbers = titles.flatMap(numbersIn)
  const styleOf = ({ counting, before, after }: NumberedTitle) => JSON.stringify([counting, before, after.trim()])
  const ways = [...new Set(numbers.map(styleOf))].map(style => numbers.filter(one => styleOf(one) === style))
  for (const way of ways) {
    const different = new Set(way.map(({ number }) => number)).size
    // Equal neighbours are allowed, as slides of one part share a number.
    const isRising = way.every(({ number }, i) => number >= (way[i - 1]?.number ?? 1))
    const [{ counting, before, after } = {}] = way
    // 01, 01, 02, 02, 02, 03 has 3 different numbers, below 0.7 * 6 = 4.2, so it counts parts.
    if (counting && after && isRising && different >= 3 && way.length >= 0.7 * titles.length)
      return { counting, before: before ?? '', after, isByPart: different < 0.7 * way.length }
  }
  return undefined
}
