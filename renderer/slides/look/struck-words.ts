import type { Box, LaidSlide, SlideElement, TextElement } from '../../../shared/slides/elements'
import { pathData } from '../../../shared/slides/paths'
import { bottomOf, boxOf, grown, overlapOf, rightOf } from '../layouts/pieces/geometry'

/** How much of a line's length may lie on letters, as where an arrow ends at its label. */
const leastLength = 8

/**
 * The lines of drawings that run through these words, or right under them at a slant, and the rings that don't go round
 * them. Something may hide them there.
 */
export function linesThrough(words: Box, text: TextElement, { els }: LaidSlide): SlideElement[] {
  if (text.highlight) return []
  // A ring comes close to the corners of what it goes round.
  const inner = grown(words, -0.15 * words.h)
  return els.filter(line => {
    const { d, isBent } = strokeOf(line) ?? {}
    const touched = d && overlapOf(grown(boxOf(line), 2), words)
    if (!touched || touched.w <= 0 || touched.h <= 0) return false
    const isLevel = boxOf(line).h === 0
    const letters = isBent ? inner : words
    const foot = bottomOf(letters) + (isBent || isLevel ? 0 : 2)
    const onWords = pointsAlong(d).filter(
      ({ x, y }) => x > letters.x && x < rightOf(letters) && y > letters.y && y < foot,
    )
    return onWords.length >= leastLength
  })
}

/** What is drawn with a pen in one go. Templates have curves wherever they like them. */
function strokeOf(element: SlideElement): { d: string; isBent?: boolean } | undefined {
  if (element.t === 'line') return { d: `M ${element.x1} ${element.y1} L ${element.x2} ${element.y2}` }
  if ((element.t !== 'path' && element.t !== 'ellipse') || !element.stroke) return undefined
  const isStraight = element.t === 'path' && element.segs.length === 2
  if (isStraight) return { d: pathData(element.segs) }
  if (element.tpl || element.fill || element.grad) return undefined
  const { x, y, w, h } = element
  if (element.t === 'ellipse')
    return { d: `M ${x} ${y + h / 2} a ${w / 2} ${h / 2} 0 1 0 ${w} 0 a ${w / 2} ${h / 2} 0 1 0 ${-w} 0`, isBent: true }
  const isOneLine = element.segs.filter(([letter]) => letter === 'M').length === 1
  return isOneLine ? { d: pathData(element.segs), isBent: true } : undefined
}

/** Longer than any line across a page. */
const mostPoints = 3000

/** One for each point of the page. */
function pointsAlong(d: string): DOMPoint[] {
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  path.setAttribute('d', d)
  const length = Math.min(mostPoints, Math.ceil(path.getTotalLength()))
  return Array.from({ length }, (_, at) => path.getPointAtLength(at))
}
