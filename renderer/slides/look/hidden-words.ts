import type { Box, LaidSlide, SlideElement, TextElement } from '../../../shared/slides/elements'
import { areaOf, overlapOf } from '../layouts/pieces/geometry'

/** Whether something filled is drawn over one of these lines of a text, such as a panel or a photograph. */
export function isHidden(text: TextElement, lines: Box[], { els }: LaidSlide): boolean {
  const later = els.slice(els.indexOf(text) + 1).filter(hides)
  return lines.some(line => later.some(one => areaOf(overlapOf(one, line)) > 0.5 * areaOf(line)))
}

function hides(element: SlideElement): element is Extract<SlideElement, Box> {
  if (element.t === 'image') return true
  return (element.t === 'rect' || element.t === 'ellipse') && !!element.fill && (element.alpha ?? 1) > 0.5
}
