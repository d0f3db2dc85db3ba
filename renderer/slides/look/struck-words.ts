import type { Box, LaidSlide, SlideElement, TextElement } from '../../../shared/slides/elements'
import { bottomOf, rightOf } from '../layouts/pieces/geometry'

type Point = [x: number, y: number]

/** How much of a line's length may lie on letters, as where an arrow ends at its label. */
const leastLength = 8

/** The lines of drawings that run through these words, or right under them at a slant. Something may hide them there. */
export function linesThrough(words: Box, text: TextElement, { els }: LaidSlide): SlideElement[] {
  if (text.highlight) return []
  return els.filter(line => {
    const [from, to] = endsOf(line)
    if (!from || !to) return false
    const isLevel = from[1] === to[1]
    const foot = bottomOf(words) + (isLevel ? 0 : 2)
    const onWords = pointsBetween(from, to).filter(
      ([x, y]) => x > words.x && x < rightOf(words) && y > words.y && y < foot,
    )
    return onWords.length >= leastLength
  })
}

function endsOf(element: SlideElement): Point[] {
  if (element.t === 'line') {
    return [
      [element.x1, element.y1],
      [element.x2, element.y2],
    ]
  }
  if (element.t !== 'path' || !element.stroke || element.segs.length !== 2) return []
  return element.segs.map(([, ...numbers]): Point => [numbers.at(-2) ?? 0, numbers.at(-1) ?? 0])
}

/** Longer than any page is across. */
const mostPoints = 3000

/** One for each point of the page. */
function pointsBetween([x1, y1]: Point, [x2, y2]: Point): Point[] {
  const count = Math.min(mostPoints, Math.ceil(Math.hypot(x2 - x1, y2 - y1)))
  return Array.from({ length: count }, (_, i) => [x1 + ((x2 - x1) * i) / count, y1 + ((y2 - y1) * i) / count])
}
