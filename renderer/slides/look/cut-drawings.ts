import type { Box, LaidSlide, SlideElement, TextElement } from '../../../shared/slides/elements'
import { boxOf, grown, liesInside, touches } from '../layouts/pieces/geometry'
import { quoted } from '../layouts/pieces/warnings'
import type { CloseUp } from './close-up'
import { hides, isBlock, seenPart } from './keep-clear'
import type { Written } from './looked'
import { isSquared } from './ruled-page'

/** What lies on the page, with where to look for a drawing that goes on at its edge: so far in it, and so far around it. */
interface Thing {
  element: SlideElement
  box: Box
  inside: number[]
  outside: number[]
}

/**
 * Names a card, a table, a chart or words that lie across a line of the template's, or the edge of a panel. One that holds
 * all of them is meant for them.
 */
export async function thingOnDrawing(
  { els }: LaidSlide,
  texts: Written[],
  page: Box,
  draw: (els: SlideElement[]) => Promise<CloseUp>,
): Promise<string | undefined> {
  // On squared paper, people put things wherever they like.
  if (isSquared(els)) return undefined
  const drawings = els.filter(({ tpl, t }) => tpl && t !== 'text')
  for (const { element, box, inside, outside } of [
    ...els.flatMap(one => blockOn(page, one)),
    ...texts.flatMap(linesIn),
  ]) {
    const cut = drawings.filter(one => (isPanel(one) || isLine(one)) && reachesInto(one, box))
    const isOnPaper = els.slice(0, els.indexOf(element)).some(one => hides(one) && liesInside(box, one, 1))
    if (cut.length === 0 || isOnPaper) continue
    const [drawn, without] = [await draw(drawings), await draw(drawings.filter(one => !cut.includes(one)))]
    const least = cut.some(isPanel) ? palestPanel : undefined
    const seenAt = (distances: number[]) =>
      Math.max(...distances.map(by => drawn.changedAlong(without, grown(box, by), least)))
    const share = seenAt(inside)
    if (share > 0 && share < 0.95 && seenAt(outside) > 0) return nameOf(element, els)
  }
}

/** By how much a channel differs on one that is seen. */
const palestPanel = 10

/** Pale circles, waves and the like are a pattern of the paper, on which people write. */
const isPanel = (one: SlideElement) => one.t === 'rect' && Math.min(one.w, one.h) > 20

const isLine = (one: SlideElement) =>
  one.t === 'line' || one.t === 'rect' || (one.t === 'path' && !one.fill && one.segs.length === 2)

function blockOn(page: Box, element: SlideElement): Thing[] {
  if (!isBlock(element, page)) return []
  const box = seenPart(element)
  // Dashed lines have gaps. Between its bars, one sees what lies under the midst of a chart.
  const inside = [6, 8, 10, 12].map(by => -Math.min(by, box.w / 3, box.h / 3))
  const between = element.t === 'chart' ? [0.1, 0.2, 0.3].map(share => -share * box.h) : []
  return [{ element, box, inside: [...inside, ...between], outside: [3, 5, 7, 9, ...between] }]
}

/** Where titles stand, and words in the template's own places, has been seen to. */
function linesIn({ text, lines }: Written): Thing[] {
  const isSettled = text.inherits || text.highlight || ['Title', 'Footer', 'Date'].includes(text.name ?? '')
  return isSettled ? [] : lines.map(box => ({ element: text, box, inside: [-1], outside: [1] }))
}

function reachesInto(drawing: SlideElement, box: Box): boolean {
  const whole = grown(boxOf(drawing), 0.5)
  return touches(whole, box) && !liesInside(box, whole, 0)
}

function nameOf(thing: SlideElement, els: SlideElement[]): string {
  const isIn = (one: SlideElement): one is TextElement =>
    one.t === 'text' && !one.tpl && liesInside(one, boxOf(thing), 2)
  const words = thing.t === 'rect' ? els.find(isIn) : undefined
  return words ? `the box with ${quoted(words)}` : quoted(thing)
}
