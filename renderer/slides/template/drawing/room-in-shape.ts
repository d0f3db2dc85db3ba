import { lookUp } from '../../../../shared/basics/look-up'
import type { Box } from '../../../../shared/slides/elements'
import { attribute, type Node } from '../nodes'
import type { Measures } from './outline'
import { measuresOf } from './preset-path'

type Margins = [left: number, top: number, right: number, bottom: number]

const even = (x: number, y = x): Margins => [x, y, x, y]
const corner = 1 - Math.SQRT1_2
const round = ({ w, h }: Measures) => even((corner * w) / 2, (corner * h) / 2)

/** What PowerPoint keeps free of words at each side, so that they don't run over a slanted or round edge. */
const margins: Record<string, (measures: Measures) => Margins> = {
  ellipse: round,
  flowChartConnector: round,
  roundRect: ({ w, h, cut }) => even(corner * Math.min(cut(16667), w / 2, h / 2)),
  diamond: ({ w, h }) => even(w / 4, h / 4),
  flowChartDecision: ({ w, h }) => even(w / 4, h / 4),
  triangle: ({ w, h, handle }) => [(w * handle('adj', 50000)) / 2, h / 2, (w * (1 - handle('adj', 50000))) / 2, 0],
  parallelogram({ w, h, cut }) {
    const share = (1 + (5 * cut(25000)) / w) / 12
    return even(share * w, share * h)
  },
  trapezoid({ w, h, cut }) {
    const share = (2 * cut(25000)) / w / 3
    return [share * w, share * h, share * w, 0]
  },
  homePlate: ({ cut }) => [0, 0, cut(50000) / 2, 0],
  chevron: ({ w, cut }) => (w > 2 * cut(50000) ? even(cut(50000), 0) : even(0)),
  octagon: ({ cut }) => even(cut(29289) / 2),
}

/** The part of a shape's box in which its words stand, before its insets. */
export function roomInShape<Place extends Box>(place: Place, prstGeom: Node): Place {
  const marginsOf = lookUp(margins, attribute(prstGeom, 'prst'))
  if (!marginsOf || place.w <= 0 || place.h <= 0) return place
  const [left, top, right, bottom] = marginsOf(measuresOf(prstGeom, place))
  return {
    ...place,
    x: place.x + left,
    y: place.y + top,
    w: Math.max(1, place.w - left - right),
    h: Math.max(1, place.h - top - bottom),
  }
}
