/*
 * Turns a shape's size and handles into SVG path text for stars, gears, clouds, maths signs, arcs,
 * frames and plain arrows. `star` and `gear` are called once, while the table is built, and return
 * the function that draws; the other entries read their handles when they are called. Constants
 * that the table holds directly, such as `cloud` and `wave`, must therefore stand above it. Round
 * shapes go through `alongEllipse`, as an angle seen from the middle isn't the one that cosine and
 * sine need on an ellipse that isn't a circle. Angles grow clockwise, since y goes down.
 */
import type { Size } from '../../../../shared/slides/elements'
import { tipOf } from './callouts'
import { alongEllipse, drawnIn, ellipse, ellipseIn, type Measures, type Outline, pathText, polygon } from './outline'

/** Corners on two ellipses in turn, the first at the top. `stretch` makes those of an uneven number touch the box. */
function star(corners: number, inner: number, stretch: [x: number, y: number] = [1, 1]): Outline {
  return ({ w, h, handle }) => {
    // The handle is a share of the whole width, so it is doubled to be a share of the radius:
    // 12500 puts the inner corners of `star4` at 0.25 of the way out.
    const depth = 2 * handle('adj', inner)
    // The middle is at `ry` and not at `h / 2`, which keeps the first corner at y = 0 whatever the
    // stretch. For `star5`, `ry` is 0.5528 * h and its lowest corners are at 1.809 * `ry`, which
    // is `h` again.
    const [rx, ry] = [(w / 2) * stretch[0], (h / 2) * stretch[1]]
    const points = Array.from({ length: 2 * corners }, (_, i) => {
      const [angle, r] = [(i * Math.PI) / corners, i % 2 ? depth : 1]
      return [w / 2 + r * rx * Math.sin(angle), ry - r * ry * Math.cos(angle)]
    })
    return polygon(...points.flat())
  }
}

/** Its first tooth is at the top. `tall` and `slant`: how far one stands out, and by how much it is narrower there. */
function gear(teeth: number, tall: number, slant: number): Outline {
  return ({ w, h, cut }) => {
    const [out, narrower] = [cut(tall, 'adj1'), cut(slant, 'adj2')]
    // The ellipse between the teeth is smaller by the height of a tooth, to leave room for the
    // teeth inside the box.
    const [rx, ry] = [w / 2 - out, h / 2 - out]
    // Half the angle that the foot of a tooth takes. For `gear6` in a square of 100, `out` is 15,
    // `narrower` 3.526 and the radius 35, which gives about 0.259 radians, or 15 degrees.
    const half = Math.atan2((out + narrower) / 2, Math.min(rx, ry))
    const at = (seen: number) => {
      const angle = alongEllipse(rx, ry, seen)
      return [w / 2 + rx * Math.cos(angle), h / 2 + ry * Math.sin(angle)] as const
    }
    const drawn = Array.from({ length: teeth }, (_, i) => {
      // Taking off a quarter turn puts the first tooth at the top.
      const middle = (2 * Math.PI * i) / teeth - Math.PI / 2
      const [[x, y], [endX, endY]] = [at(middle - half), at(middle + half)]
      const length = Math.hypot(endX - x, endY - y)
      const [across, down] = [(endX - x) / length, (endY - y) / length]
      // The foot's direction, turned a quarter anticlockwise, points away from the middle. At the
      // top the foot goes right, (1, 0), so the tooth goes up, (0, -1).
      const [inX, inY, outX, outY] = [narrower * across, narrower * down, out * down, -out * across]
      const tip = [x + inX + outX, y + inY + outY, 'L', endX - inX + outX, endY - inY + outY]
      // Only the first tooth starts with a move. Each later one starts with an arc along the
      // ellipse, from where the tooth before it ended.
      return pathText(i === 0 ? 'M' : `A ${rx} ${ry} 0 0 1`, x, y, 'L', ...tip, 'L', endX, endY)
    })
    // The last arc leads back to the start of the first tooth, so its angle must match the `middle
    // - half` of that one.
    return pathText(...drawn, `A ${rx} ${ry} 0 0 1`, ...at(-Math.PI / 2 - half), 'Z')
  }
}

/** Along an ellipse in the middle of the shape, clockwise. Angles are those of SVG, in radians. */
function arcAlong({ w, h }: Size, from: number, to: number, inset = 0): { start: string; arc: string; back: string } {
  // `inset` gives a smaller ellipse with the same middle, which is how `blockArc` gets its inner
  // edge.
  const [rx, ry] = [w / 2 - inset, h / 2 - inset]
  const at = (seen: number) => {
    const angle = alongEllipse(rx, ry, seen)
    return pathText(w / 2 + rx * Math.cos(angle), h / 2 + ry * Math.sin(angle))
  }
  // SVG needs to be told whether an arc is over half a turn. A full turn is added first because
  // `to` may be the smaller: from 270 to 0 degrees comes to 90, a short arc.
  const isLong = (to - from + 2 * Math.PI) % (2 * Math.PI) > Math.PI ? 1 : 0
  return {
    start: pathText('M', at(from)),
    arc: pathText('A', rx, ry, 0, isLong, 1, at(to)),
    back: pathText('L', at(to), 'A', rx, ry, 0, isLong, 0, at(from)),
  }
}

/** Two handles as angles, which the file has in 60000ths of a degree. */
function anglesOf({ handle }: Measures, from: number, to: number): [from: number, to: number] {
  // `handle` has divided by 100000, which is undone here. 10800000 is half a turn, so 16200000
  // becomes 1.5 * π, straight up.
  const angle = (name: string, usual: number) => (handle(name, usual) * 100_000 * Math.PI) / 10_800_000
  return [angle('adj1', from), angle('adj2', to)]
}

/** From its open side to its back, and to the open side again. */
export function bracket(h: number, radius: number, open: number, back: number): string {
  // Above half the height the two bends would run over each other.
  const r = Math.min(radius, h / 2)
  return pathText('M', open, 0, 'Q', back, 0, back, r, 'V', h - r, 'Q', back, h, open, h)
}

/** Inside `size`, with the same room on all sides. */
const framed = ({ w, h }: Size, r: number) =>
  polygon(0, 0, w, 0, w, h, 0, h) + polygon(r, r, w - r, r, w - r, h - r, r, h - r)

function doubleArrow({ w, h, handle }: Size & Pick<Measures, 'handle'>, cut: number): number[] {
  // The head's length comes in as `cut` and not from a handle, so the caller decides on it. It
  // stops at half the width, where the two heads meet.
  const shaft = h * handle('adj1', 50000)
  const [top, bottom, head] = [(h - shaft) / 2, (h + shaft) / 2, Math.min(w / 2, cut)]
  const upper = [0, h / 2, head, 0, head, top, w - head, top, w - head, 0, w, h / 2]
  return [...upper, w - head, h, w - head, bottom, head, bottom, head, h]
}

/** The humps of a cloud: radii, and from where to where each goes, in 60000ths of a degree. */
const humps = [
  [6753, 9190, -11429249, 7426832],
  [5333, 7267, -8646143, 5396714],
  [4365, 5945, -8748475, 5983381],
  [4857, 6595, -7859164, 7034504],
  [5333, 7273, -4722533, 6541615],
  [6775, 9220, -2776035, 7816140],
  [5785, 7867, 37501, 6842000],
  [6752, 9215, 1347096, 6910353],
  [7720, 10543, 3974558, 4542661],
  [4360, 5918, -16496525, 8804134],
  [4345, 5945, -14809710, 9151131],
] as const

const cloud: Outline = ({ w, h }) => {
  // Radii and places of the humps are on a grid of 43200 by 43200, and are scaled only when
  // written. The angles are worked out on that unscaled grid.
  const [wide, high] = [w / 43200, h / 43200]
  let [x, y] = [3900, 14370]
  const arcs = humps.map(([rx, ry, start, swing]) => {
    const [from = 0, to = 0] = [start, start + swing].map(seen => alongEllipse(rx, ry, (seen * Math.PI) / 10_800_000))
    // A hump starts where the one before it ended, and its centre is never worked out: the
    // difference between two points on its ellipse moves the pen. The order of `humps` therefore
    // matters, and a changed hump shifts those after it.
    x += rx * (Math.cos(to) - Math.cos(from))
    y += ry * (Math.sin(to) - Math.sin(from))
    return pathText('A', rx * wide, ry * high, 0, swing > 10_800_000 ? 1 : 0, 1, x * wide, y * high)
  })
  return pathText('M', 3900 * wide, 14370 * high, ...arcs, 'Z')
}

const sun: Outline = ({ w, h, handle }) => {
  // Radius of the disc, as a share of half the box. The usual handle gives 0.5, and the rays then
  // have their feet at 0.625, which leaves a gap around the disc.
  const inner = 1 - 2 * handle('adj', 25000)
  const at = (angle: number, r: number) => [(w / 2) * (1 + r * Math.cos(angle)), (h / 2) * (1 + r * Math.sin(angle))]
  const rays = Array.from({ length: 8 }, (_, i) => {
    const angle = (i * Math.PI) / 4
    const foot = inner + 0.25 * (1 - inner)
    return polygon(...at(angle, 1), ...at(angle + 0.3, foot), ...at(angle - 0.3, foot))
  })
  return ellipseIn(((1 - inner) * w) / 2, ((1 - inner) * h) / 2, inner * w, inner * h) + rays.join('')
}

const wave: Outline = ({ w, h, handle }) => {
  const y = h * handle('adj1', 12500)
  const swing = (from: number, to: number, at: number) => {
    // The sign turns the bend around for the lower edge, which is drawn from right to left, so
    // that both edges swing alike. Such a curve swings by about 0.29 of `bend`, or 0.96 of `y`,
    // and so just stays in the box.
    const [third, bend] = [(to - from) / 3, (10 / 3) * y * Math.sign(to - from)]
    return pathText(from + third, at - bend, from + 2 * third, at + bend, to, at)
  }
  return pathText('M', 0, y, 'C', swing(0, w, y), 'L', w, h - y, 'C', swing(w, 0, h - y), 'Z')
}

/** As wide as the signs of sums are. */
export const bar = (w: number, y: number, half: number) =>
  polygon(0.13255 * w, y - half, 0.86745 * w, y - half, 0.86745 * w, y + half, 0.13255 * w, y + half)

/**
 * `everyOutline` spreads this table first, so a later table with the same name in it wins.
 */
export const rarerOutlines: Record<string, Outline> = {
  gear6: gear(6, 15000, 3526),
  gear9: gear(9, 10000, 1763),
  star4: star(4, 12500),
  star5: star(5, 19098, [1.05146, 1.10557]),
  star6: star(6, 28868, [1.1547, 1]),
  star7: star(7, 34601, [1.02572, 1.0521]),
  star8: star(8, 37500),
  star10: star(10, 42533, [1.05146, 1]),
  star12: star(12, 37500),
  star16: star(16, 37500),
  star24: star(24, 37500),
  star32: star(32, 37500),
  cloud,
  cloudCallout: measures => {
    const { w, h } = measures
    // The tip is counted from the middle of the shape, not from its corner.
    const [dx, dy] = tipOf(measures)
    const length = Math.hypot(dx, dy)
    // From the edge of the cloud to the tip, ever smaller.
    let from = Math.min(1, 0.5 / Math.hypot(dx / w, dy / h)) * length
    // Each bubble moves `from` on by its diameter and a gap of a tenth of that, so they must be
    // made in this order. With a shorter side of 100 the radii are about 8.3, 5.6 and 2.8.
    const bubbles = [1800, 1200, 600].map(size => {
      const r = (Math.min(w, h) * size) / 21600
      const at = (from + r) / length
      from += 2.2 * r
      return ellipseIn(w / 2 + dx * at - r, h / 2 + dy * at - r, 2 * r, 2 * r)
    })
    return cloud(measures) + bubbles.join('')
  },
  sun,
  wave,
  doubleWave: wave,
  flowChartPunchedTape: wave,
  heart: ({ w, h }) => {
    // These are control points, some of them outside the box. The curves themselves about fill it.
    const [wide, near, top] = [(w * 49) / 48, (w * 10) / 48, -h / 3]
    const [x, y] = [w / 2, h / 4]
    return pathText('M', x, y, 'C', x + near, top, x + wide, y, x, h, 'C', x - wide, y, x - near, top, x, y, 'Z')
  },
  // Both arcs run between the right-hand corners. The outer one reaches the left edge; the inner
  // one stops at the handle's share of the width, by default the middle.
  moon: ({ w, h, handle }) =>
    pathText('M', w, h, 'A', w, h / 2, '0 0 1', w, 0, 'A', w * (1 - handle('adj', 50000)), h / 2, '0 0 0', w, h, 'Z'),
  // An ellipse whose upper right quarter is a square corner instead of an arc.
  teardrop: ({ w, h }) => {
    const [x, y] = [w / 2, h / 2]
    return pathText('M', 0, y, 'A', x, y, '0 0 1', x, 0, 'H', w, 'V', y, 'A', x, y, '0 0 1', 0, y, 'Z')
  },
  lightningBolt: drawnIn(
    21600,
    ...[8472, 0, 12860, 6080, 11050, 6797, 16577, 12007, 14767, 12877, 21600, 21600],
    ...[10012, 14915, 12222, 13987, 5022, 9705, 7602, 8382, 0, 3890],
  ),
  irregularSeal1: drawnIn(
    21600,
    ...[10800, 5800, 14522, 0, 14155, 5325, 18380, 4457, 16702, 7315, 21097, 8137, 17607, 10475, 21600, 13290],
    ...[16837, 12942, 18145, 18095, 14020, 14457, 13247, 19737, 10532, 14935, 8485, 21600, 7715, 15627, 4762, 17617],
    ...[5667, 13937, 135, 14587, 3722, 11775, 0, 8615, 4627, 7617, 370, 2295, 7312, 6320, 8352, 2295],
  ),
  irregularSeal2: drawnIn(
    21600,
    ...[11462, 4342, 14790, 0, 14525, 5777, 18007, 3172, 16380, 6532, 21600, 6645, 16985, 9402, 18270, 11290],
    ...[16380, 12310, 18877, 15632, 14640, 14350, 14942, 17370, 12180, 15935, 11612, 18842, 9872, 17370, 8700, 19712],
    ...[7527, 18125, 4917, 21600, 4805, 18240, 1285, 17825, 3330, 15370, 0, 12877, 3935, 11592, 1172, 8270],
    ...[5372, 7817, 4502, 3625, 8550, 6382, 9722, 1887],
  ),
  mathPlus: ({ w, h, cut }) => {
    const [half, x, y] = [cut(23520, 'adj1') / 2, w / 2, h / 2]
    // An arm reaches 0.5 - 0.13255 from the middle, so that a plus is as wide as the signs made by
    // `bar`.
    const [across, down] = [0.36745 * w, 0.36745 * h]
    const upper = [x - across, y - half, x - half, y - half, x - half, y - down, x + half, y - down, x + half, y - half]
    const lower = [x + half, y + half, x + half, y + down, x - half, y + down, x - half, y + half, x - across, y + half]
    return polygon(...upper, x + across, y - half, x + across, y + half, ...lower)
  },
  mathMinus: ({ w, h, handle }) => bar(w, h / 2, (h * handle('adj1', 23520)) / 2),
  mathEqual: ({ w, h, handle }) => {
    // `gap` is half the space between the bars. At a height of 100, `half` is 11.76 and `gap`
    // 5.88, so the bars are centred at 32.36 and 67.64.
    const [half, gap] = [(h * handle('adj1', 23520)) / 2, (h * handle('adj2', 11760)) / 2]
    return bar(w, h / 2 - gap - half, half) + bar(w, h / 2 + gap + half, half)
  },
  donut: measures => {
    const [{ w, h }, r] = [measures, measures.cut(25000)]
    return ellipse(measures) + ellipseIn(r, r, w - 2 * r, h - 2 * r)
  },
  frame: measures => framed(measures, measures.cut(12500, 'adj1')),
  // `across` is how thick the top strip is, `down` how thick the left one is. Both ends are cut
  // parallel to the diagonal from top right to bottom left. For 200 by 100 the thickness is 33.3,
  // and the inner edge of the top strip ends at 200 - 66.7 = 133.3.
  halfFrame: ({ w, h, cut }) => {
    const [across, down] = [cut(33333, 'adj1'), cut(33333, 'adj2')]
    return polygon(0, 0, w, 0, w - (across * w) / h, across, down, across, down, h - (down * h) / w, 0, h)
  },
  corner: ({ w, h, cut }) => {
    const [low, wide] = [cut(50000, 'adj1'), cut(50000, 'adj2')]
    return polygon(0, 0, wide, 0, wide, h - low, w, h - low, w, h, 0, h)
  },
  // One share for both sides keeps the two long edges parallel.
  diagStripe: ({ w, h, handle }) => {
    const share = handle('adj', 50000)
    return polygon(0, share * h, share * w, 0, w, 0, 0, h)
  },
  plus: ({ w, h, cut }) => {
    const r = cut(25000)
    const upper = [r, 0, w - r, 0, w - r, r, w, r, w, h - r, w - r, h - r]
    return polygon(...upper, w - r, h, r, h, r, h - r, 0, h - r, 0, r, r, r)
  },
  // Left open, without a `Z`. The usual angles give the quarter at the top right.
  arc: measures => {
    const { start, arc } = arcAlong(measures, ...anglesOf(measures, 16_200_000, 0))
    return start + arc
  },
  // Clockwise along the outer ellipse, straight in to the smaller one, and back along that the
  // other way. The angles must be the same for both.
  blockArc: measures => {
    const angles = anglesOf(measures, 10_800_000, 0)
    const { start, arc } = arcAlong(measures, ...angles)
    return `${start}${arc} ${arcAlong(measures, ...angles, measures.cut(25000, 'adj3')).back} Z`
  },
  chord: measures => {
    const { start, arc } = arcAlong(measures, ...anglesOf(measures, 2_700_000, 16_200_000))
    return `${start}${arc} Z`
  },
  // Passing through the middle of the box is what makes this a slice, where `chord` closes
  // straight from end to end.
  pie: measures => {
    const { start, arc } = arcAlong(measures, ...anglesOf(measures, 0, 16_200_000))
    return pathText(start, arc, 'L', measures.w / 2, measures.h / 2, 'Z')
  },
  leftBracket: ({ w, h, cut }) => bracket(h, cut(8333), w, 0),
  rightBracket: ({ w, h, cut }) => bracket(h, cut(8333), 0, w),
  upArrow: ({ w, h, handle, cut }) => {
    const [half, head] = [(w * handle('adj1', 50000)) / 2, Math.min(h, cut(50000, 'adj2'))]
    const x = w / 2
    return polygon(x, 0, w, head, x + half, head, x + half, h, x - half, h, x - half, head, 0, head)
  },
  downArrow: ({ w, h, handle, cut }) => {
    const [half, neck] = [(w * handle('adj1', 50000)) / 2, h - Math.min(h, cut(50000, 'adj2'))]
    const x = w / 2
    return polygon(x, h, w, neck, x + half, neck, x + half, 0, x - half, 0, x - half, neck, 0, neck)
  },
  leftRightArrow: measures => polygon(...doubleArrow(measures, measures.cut(50000, 'adj2'))),
}
