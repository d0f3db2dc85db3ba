/*
 * Draws shapes as SVG path data from their width, height and adjustments, through two tables keyed
 * by shape name: one for outlines, the other for the lines within. Scrolls and ribbons reckon both
 * in one function, so that the lines meet the edge. Shapes that differ only in direction share one
 * drawing, whose points are exchanged, mirrored or turned; where that mirrors it, the sense of its
 * arcs must change as well.
 */
import type { Size } from '../../../../shared/slides/elements'
import { ellipseIn, type Measures, type Outline, pathText, polygon } from './outline'
import { bar, bracket } from './rarer-outlines'

/** A line to x, y, or an arc of radius r to there. `back`: counterclockwise. */
type Step = [x: number, y: number, r?: number, back?: 'back']

/** Through these, as they are or with across and down exchanged. */
function through([[x, y], ...steps]: [Step, ...Step[]], isUpright = false): string {
  const at = (across: number, down: number) => (isUpright ? pathText(down, across) : pathText(across, down))
  // Exchanging the axes mirrors the drawing, so arcs must turn the other way: a clockwise step
  // gets the flag 1 lying and 0 upright, and `back` the reverse. A radius of 0 gives a line.
  const drawn = steps.map(([toX, toY, r, back]) =>
    r ? pathText('A', r, r, 0, 0, !back === isUpright ? 0 : 1, at(toX, toY)) : `L ${at(toX, toY)}`,
  )
  return [`M ${at(x, y)}`, ...drawn].join(' ')
}

/** A sheet whose ends are rolled up: its edge, and the lines within. */
function scroll({ w, h, cut }: Measures, isUpright: boolean): { edge: string; creases: string } {
  // Laid out lying down either way: an upright scroll of 60 by 200 is reckoned as 200 by 60 and
  // exchanged in `through`.
  const [right, bottom] = isUpright ? [h, w] : [w, h]
  const roll = cut(12500)
  const [r, small] = [roll / 2, roll / 4]
  // Clockwise from the left end, which hangs one roll lower than the right: with a height of 100
  // and a roll of 12, the left spans 12 to 100 and the right 0 to 88.
  const edge: [Step, ...Step[]] = [
    [0, roll + r],
    [r, roll, r],
    [right - roll, roll],
    [right - roll, r],
    [right - r, 0, r],
    [right, r, r],
    [right, bottom - roll - r],
    [right - r, bottom - roll, r],
    [roll, bottom - roll],
    [roll, bottom - r],
    [r, bottom, r],
    [0, bottom - r, r],
  ]
  // Each curl is a half circle in two quarters: for a roll of 16, the left one goes from 8, 24
  // over 12, 20 to 16, 24.
  const creases: [Step, ...Step[]][] = [
    [
      [right - roll, roll],
      [right - r, roll],
      [right, r, r, 'back'],
    ],
    [
      [right - r, roll],
      [right - r, r],
      [right - r - small, r + small, small],
      [right - roll, r, small],
    ],
    [
      [r, 2 * roll],
      [r, roll + r],
      [r + small, roll + small, small],
      [roll, roll + r, small],
      [r, 2 * roll, r],
      [0, roll + r, r],
    ],
    [
      [roll, roll + r],
      [roll, bottom - roll],
    ],
  ]
  return {
    edge: `${through(edge, isUpright)} Z`,
    creases: creases.map(steps => through(steps, isUpright)).join(' '),
  }
}

/** One half of a pair, whose middle reaches out to `tip`. */
function brace(h: number, [open, tip]: [open: number, tip: number], bend: number, middle: number): string {
  const x = (open + tip) / 2
  // Two bends must fit between each end and the middle: with a height of 100, a middle of 50 and a
  // bend of 40, r is 25 and nothing straight is left.
  const r = Math.min(bend, middle / 2, (h - middle) / 2)
  const corner = (cornerX: number, cornerY: number, toX: number, toY: number) =>
    pathText('Q', cornerX, cornerY, toX, toY)
  return [
    pathText('M', open, 0),
    corner(x, 0, x, r),
    pathText('V', middle - r),
    corner(x, middle, tip, middle),
    corner(x, middle, x, middle + r),
    pathText('V', h - r),
    corner(x, h, open, h),
  ].join(' ')
}

/** The four arrows that swing over to one side, as the one that swings over the top and down at the right. */
function swung({ w, h, cut }: Measures, at: (x: number, y: number) => [number, number], isMirrored: boolean): string {
  // `at` turns offsets from the middle. Where it sends across to down, the arrow is laid out with
  // width and height exchanged.
  const [across, down] = at(1, 0)[0] ? [w, h] : [h, w]
  const [shaft, head, point] = [cut(25000, 'adj1'), cut(50000, 'adj2'), Math.min(down, cut(25000, 'adj3'))]
  // Leaves room for half the shaft and half the head: 200 across with a shaft of 20 and a head of
  // 40 gives 85, and 2 * 85 + 10 + 20 is 200.
  const rx = Math.max(1, across / 2 - (shaft + head) / 4)
  // How far the ellipse has swung out where the head begins: rx 50, down 100 and a point of 60
  // give 40. As the point is at most `down`, the root stays real.
  const reach = rx * Math.sqrt(1 - (point / down) ** 2)
  const [neck, top] = [down - point, down * (1 - Math.sqrt(Math.max(0, 1 - (shaft / 2 / rx) ** 2)))]
  const place = (x: number, y: number) => {
    const [toX, toY] = at(x - across / 2, y - down / 2)
    return pathText(toX + w / 2, toY + h / 2)
  }
  const radii = at(1, 0)[0] ? [rx, down] : [down, rx]
  // Mirroring reverses arcs, so `isMirrored` must be true just where `at` mirrors: [x, -y] and [y,
  // x] do, while [-y, x] only turns.
  const arc = (isBack: boolean, x: number, y: number) =>
    pathText('A', ...radii, 0, 0, isBack === isMirrored ? 1 : 0, place(x, y))
  const outer = rx + shaft + reach
  const middle = outer - shaft / 2
  return [
    `M ${place(0, down)}`,
    arc(false, rx, 0),
    `L ${place(rx + shaft, 0)}`,
    arc(false, outer, neck),
    `L ${place(middle + head / 2, neck)} ${place(middle, down)} ${place(middle - head / 2, neck)}`,
    `L ${place(rx + reach, neck)}`,
    arc(true, rx + shaft / 2, top),
    arc(true, shaft, down),
    'Z',
  ].join(' ')
}

/** A band with its ends behind it. `up`: these hang lower. */
function ribbon({ w, h, handle }: Measures, isUp: boolean): { edge: string; creases: string } {
  const [fold, half] = [h * handle('adj1', 16667), (w * handle('adj2', 50000)) / 2]
  const [left, right, inner] = [w / 2 - half, w / 2 + half, w / 8]
  const points = [
    ...[0, h, inner, (h + fold) / 2, 0, fold, left, fold, left, 0, right, 0, right, fold, w, fold],
    ...[w - inner, (h + fold) / 2, w, h, right - inner, h, right - inner, h - fold, left + inner, h - fold],
    ...[left + inner, h],
  ]
  // x and y alternate, so only odd places are mirrored: with h 60, a y of 10 becomes 50.
  const bent = (numbers: number[]) => numbers.map((value, i) => (i % 2 && !isUp ? h - value : value))
  const sides = [
    [left, fold, left, h - fold, left + inner, h - fold],
    [right, fold, right, h - fold, right - inner, h - fold],
  ]
  return { edge: polygon(...bent(points)), creases: sides.map(side => pathText('M', ...bent(side))).join(' ') }
}

/** A cross of two bars from corner to corner, which end before these. */
function cross({ w, h, cut }: Measures): string {
  const [half, long] = [cut(23520, 'adj1') / 2, Math.hypot(w, h)]
  const [cos, sin] = [w / long, h / long]
  const start = (0.48035 * long) / 2
  const [lowX, lowY] = [cos * start - sin * half, sin * start + cos * half]
  const [highX, highY] = [cos * start + sin * half, sin * start - cos * half]
  // The bar's edges are followed to the middle lines of the box, where they meet those of the
  // other bar. The remaining points are mirrored from these.
  const notch = ((w / 2 - highX) * sin) / cos + highY
  const side = lowX + ((h / 2 - lowY) * cos) / sin
  return polygon(
    ...[lowX, lowY, highX, highY, w / 2, notch, w - highX, highY, w - lowX, lowY, w - side, h / 2],
    ...[w - lowX, h - lowY, w - highX, h - highY, w / 2, h - notch, highX, h - highY, lowX, h - lowY, side, h / 2],
  )
}

export const signsAndScrolls: Record<string, Outline> = {
  horizontalScroll: measures => scroll(measures, false).edge,
  verticalScroll: measures => scroll(measures, true).edge,
  leftBrace: ({ w, h, handle, cut }) => brace(h, [w, 0], cut(8333, 'adj1'), h * handle('adj2', 50000)),
  rightBrace: ({ w, h, handle, cut }) => brace(h, [0, w], cut(8333, 'adj1'), h * handle('adj2', 50000)),
  bracePair({ w, h, cut }) {
    const r = cut(8333)
    return `${brace(h, [2 * r, 0], r, h / 2)} ${brace(h, [w - 2 * r, w], r, h / 2)}`
  },
  bracketPair({ w, h, cut }) {
    const r = Math.min(cut(16667), w / 2, h / 2)
    return `${bracket(h, r, r, 0)} ${bracket(h, r, w - r, w)}`
  },
  mathMultiply: cross,
  mathDivide({ w, h, handle }) {
    const [half, gap, r] = [(h * handle('adj1', 23520)) / 2, h * handle('adj2', 5880), h * handle('adj3', 11760)]
    const y = h / 2
    // With h 100, half 12, gap 6 and r 12, the dots span 8 to 32 and 68 to 92.
    const dot = (top: number) => ellipseIn(w / 2 - r, top, 2 * r, 2 * r)
    return bar(w, y, half) + dot(y - half - gap - 2 * r) + dot(y + half + gap)
  },
  noSmoking({ w, h, cut }) {
    const band = cut(18750)
    const [rx, ry] = [w / 2 - band, h / 2 - band]
    // `half` is the angle from the slash's middle to its edge: a band of 25 in a circle of 100
    // leaves a radius of 25 and gives 30 degrees, so the first gap goes from 75 to 195. The cap at
    // 1 keeps asin defined for wide bands.
    const [slant, half] = [Math.PI / 4, Math.asin(Math.min(1, band / 2 / Math.min(rx, ry)))]
    const at = (angle: number) => pathText(w / 2 + rx * Math.cos(angle), h / 2 + ry * Math.sin(angle))
    const gap = (turn: number) =>
      pathText('M', at(turn + slant + half), 'A', rx, ry, '0 0 1', at(turn + slant + Math.PI - half), 'Z')
    return [ellipseIn(0, 0, w, h), gap(0), gap(Math.PI)].join(' ')
  },
  ribbon: measures => ribbon(measures, false).edge,
  ribbon2: measures => ribbon(measures, true).edge,
  curvedDownArrow: measures => swung(measures, (x, y) => [x, y], false),
  curvedUpArrow: measures => swung(measures, (x, y) => [x, -y], true),
  curvedLeftArrow: measures => swung(measures, (x, y) => [-y, x], false),
  curvedRightArrow: measures => swung(measures, (x, y) => [y, x], true),
}

/**
 * SVG takes further pairs after an M as lines, so 0, 0, 10, 0, 10, 10 draws two.
 */
const line = (...numbers: number[]) => pathText('M', ...numbers)

/** The lines that some shapes have inside their outline, and that are never filled. */
export const creasesOf: Record<string, (measures: Measures) => string> = {
  horizontalScroll: measures => scroll(measures, false).creases,
  verticalScroll: measures => scroll(measures, true).creases,
  ribbon: measures => ribbon(measures, false).creases,
  ribbon2: measures => ribbon(measures, true).creases,
  can: measures => lid(measures, measures.cut(25000)),
  flowChartMagneticDisk: measures => lid(measures, measures.cut(33333)),
  cube({ w, h, cut }) {
    const r = cut(25000)
    return `${line(0, r, w - r, r, w - r, h)} ${line(w - r, r, w, 0)}`
  },
  foldedCorner({ w, h, cut }) {
    const r = cut(16667)
    return line(w - r, h, w - 0.8 * r, h - 0.8 * r, w, h - r)
  },
  flowChartPredefinedProcess: ({ w, h }) => `${line(w / 8, 0, w / 8, h)} ${line((7 * w) / 8, 0, (7 * w) / 8, h)}`,
  flowChartInternalStorage: ({ w, h }) => `${line(w / 8, 0, w / 8, h)} ${line(0, h / 8, w, h / 8)}`,
  flowChartSummingJunction: ({ w, h }) => {
    // The lines end on the ellipse, not in the corners of its box: for 100 by 100, at 14.64 and
    // 85.36.
    const [x, y] = [(w / 2) * Math.SQRT1_2, (h / 2) * Math.SQRT1_2]
    return `${line(w / 2 - x, h / 2 - y, w / 2 + x, h / 2 + y)} ${line(w / 2 + x, h / 2 - y, w / 2 - x, h / 2 + y)}`
  },
  flowChartOr: ({ w, h }) => `${line(w / 2, 0, w / 2, h)} ${line(0, h / 2, w, h / 2)}`,
  smileyFace({ w, h }) {
    const eye = (x: number) => ellipseIn(x * w - w / 19, 0.35 * h - h / 19, w / 9.5, h / 9.5)
    return [eye(0.34), eye(0.66), pathText('M', 0.23 * w, 0.72 * h, 'Q', w / 2, 0.9 * h, 0.77 * w, 0.72 * h)].join(' ')
  },
}

function lid({ w, h }: Size, height: number): string {
  // The lid is at most as high as the shape. Its front is half an ellipse: a height of 30 starts
  // at 15, dips to 30 and ends at 15.
  const r = Math.min(height, h) / 2
  return pathText('M', 0, r, 'A', w / 2, r, '0 0 0', w, r)
}
