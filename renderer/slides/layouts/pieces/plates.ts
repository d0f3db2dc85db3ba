// The boxes, discs and slanted fields on which a template's own slides have short lines.
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { type PathSegment, pathBounds } from '../../../../shared/slides/paths'
import type { Plate } from '../../../../shared/slides/template-frames'

export function plateAt({ outline, w, h, radius, stroke, strokeW }: Plate, box: Box, fill?: string): SlideElement {
  const name = 'Plate'
  if (!outline) return { t: 'rect', name, ...box, fill, radius: radius && (radius * box.h) / h, stroke, strokeW }
  const [across, down] = [box.w / w, box.h / h]
  const segs = outline.map(([letter, ...coordinates]) => [
    letter,
    ...coordinates.map((value, i) => (i % 2 === 0 ? box.x + value * across : box.y + value * down)),
  ]) as PathSegment[]
  return { t: 'path', name, ...pathBounds(segs), segs, fill }
}

/** The colours of words on a plate were the template's choice. */
export const onPlate = 'Words on Plate'

/** What a company drew on its own picture for the words there. */
export const housePanel = 'Panel'

/** What a template's place for words is filled with: that keeps its colour, whatever the deck's own shapes have. */
export const houseField = 'Field'
