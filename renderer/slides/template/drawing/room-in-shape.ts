/*
 * Finds the part of a shape's box that is left for its words. `roomInShape` looks up a function by
 * the shape's name, has it work out four margins from the same `Measures` that the outlines are
 * drawn with, and takes these off the box. The usual handle values must agree with those of the
 * outlines, or words would stand off from the edge that is drawn.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import type { Box } from '../../../../shared/slides/elements'
import { attribute, type Node } from '../nodes'
import type { Measures } from './outline'
import { measuresOf } from './preset-path'

/**
 * Lengths in the unit of the box, not shares of it.
 */
type Margins = [left: number, top: number, right: number, bottom: number]

const even = (x: number, y = x): Margins => [x, y, x, y]
/**
 * How far inside its corner a round edge passes at 45 degrees, for a radius of 1: about 0.293.
 */
const corner = 1 - Math.SQRT1_2
const ribbon = ({ w, h, handle }: Measures, [top, bottom]: [top: number, bottom: number]): Margins => {
  // `adj2` is the share of the width that the middle part takes, and the rest is split between
  // both sides. `top` and `bottom` are 1 or 0 and choose where the fold takes room.
  const [side, fold] = [(w * (1 - handle('adj2', 50000))) / 2, h * handle('adj1', 16667)]
  return [side, top * fold, side, bottom * fold]
}
const cloud = ({ w, h }: Measures): Margins => [0.138 * w, 0.151 * h, 0.209 * w, 0.197 * h]
/** Of an arrow, they stand on its shaft and go into its head as far as that is as high. */
const arrow = ({ w, h, handle, cut }: Measures): [above: number, beforeTip: number] => {
  const above = (h * (1 - handle('adj1', 50000))) / 2
  // The head is as high as the shaft at the shaft's share of its length from the tip. For 200 by
  // 100, `above` is 25 and the head 50 long, so words stop 25 before the tip.
  return [above, Math.min(w, cut(50000, 'adj2')) * (1 - (2 * above) / h)]
}
const round = ({ w, h }: Measures) => even((corner * w) / 2, (corner * h) / 2)

/** As in a disc between the corners that go inwards. */
const star =
  (inner: number) =>
  ({ w, h, handle }: Measures): Margins => {
    // Half of what the square within the inner circle leaves over. For 37500 that is (1 - 0.75 *
    // 0.7071) / 2, about 0.235 of each side.
    const share = (1 - 2 * handle('adj', inner) * Math.SQRT1_2) / 2
    return even(share * w, share * h)
  }

/** What PowerPoint keeps free of words at each side, so that they don't run over a slanted or round edge. */
const margins: Record<string, (measures: Measures) => Margins> = {
  ellipse: round,
  flowChartConnector: round,
  roundRect: ({ w, h, cut }) => even(corner * Math.min(cut(16667), w / 2, h / 2)),
  diamond: ({ w, h }) => even(w / 4, h / 4),
  flowChartDecision: ({ w, h }) => even(w / 4, h / 4),
  // The box below half the height, between the middles of the two slanted edges, wherever the
  // handle puts the top.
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
  // When the two points together take the whole width, nothing would be left between them, so the
  // words get the full box.
  chevron: ({ w, cut }) => (w > 2 * cut(50000) ? even(cut(50000), 0) : even(0)),
  rtTriangle: ({ w, h }) => [w / 12, (7 * h) / 12, (5 * w) / 12, h / 12],
  cloud,
  cloudCallout: cloud,
  wedgeEllipseCallout: round,
  wedgeRoundRectCallout: ({ cut }) => even(corner * cut(16667, 'adj3')),
  horizontalScroll: ({ cut }) => [cut(12500), cut(12500), cut(12500) / 2, cut(12500)],
  verticalScroll: ({ cut }) => [cut(12500), cut(12500), cut(12500), cut(12500) / 2],
  ribbon: measures => ribbon(measures, [1, 0]),
  ribbon2: measures => ribbon(measures, [0, 1]),
  rightArrow(measures) {
    const [above, beforeTip] = arrow(measures)
    return [0, above, beforeTip, above]
  },
  leftArrow(measures) {
    const [above, beforeTip] = arrow(measures)
    return [beforeTip, above, 0, above]
  },
  // The sides have to suit the rounder of the two pairs of corners.
  round2SameRect({ cut }) {
    const [top, bottom] = [corner * cut(16667, 'adj1'), corner * cut(0, 'adj2')]
    return [Math.max(top, bottom), top, Math.max(top, bottom), bottom]
  },
  plaque: ({ cut }) => even(Math.SQRT1_2 * cut(16667)),
  can: ({ cut }) => [0, cut(25000), 0, cut(25000) / 2],
  cube: ({ cut }) => [0, cut(25000), cut(25000), 0],
  foldedCorner: ({ cut }) => [0, 0, 0, cut(16667)],
  star8: star(37500),
  star10: star(42533),
  star12: star(37500),
  star16: star(37500),
  star24: star(37500),
  star32: star(37500),
  octagon: ({ cut }) => even(cut(29289) / 2),
}

/** The part of a shape's box in which its words stand, before its insets. */
export function roomInShape<Place extends Box>(place: Place, prstGeom: Node): Place {
  // Looked up by the name as written and not by `presetName`, so a shape with a second name needs
  // an entry for each, as `flowChartConnector` has beside `ellipse`.
  const marginsOf = lookUp(margins, attribute(prstGeom, 'prst'))
  // Some margins divide by the width or height, so a box without either is returned as it came,
  // and so is a shape without an entry.
  if (!marginsOf || place.w <= 0 || place.h <= 0) return place
  // Margins may add up to more than the box. The room then keeps a size of 1, but still moves by
  // the full left and top margin.
  const [left, top, right, bottom] = marginsOf(measuresOf(prstGeom, place))
  return {
    ...place,
    x: place.x + left,
    y: place.y + top,
    w: Math.max(1, place.w - left - right),
    h: Math.max(1, place.h - top - bottom),
  }
}
