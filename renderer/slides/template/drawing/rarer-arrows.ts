/*
 * Draws arrows as SVG path text from a shape's width, height and handles: boxes with an arrow,
 * notched and striped arrows, arrows with several heads, and bent ones. Each entry of the table
 * takes `Measures`, turns its handles into lengths, and walks around the outline clockwise. `cut`
 * measures by the shorter side and `handle` gives a bare share, so a thickness or head length
 * taken with `cut` doesn't stretch when only the longer side grows. The straight shapes end in
 * `polygon`; the two with round bends write their arcs through `pathText`.
 */
import { type Measures, type Outline, pathText, polygon } from './outline'

/** A box of which one side has an arrow. `along` is the side to which that points. */
function boxWithArrow({ w, h, cut, handle }: Measures, along: 'left' | 'right' | 'up' | 'down'): string {
  const isLevel = along === 'left' || along === 'right'
  // The points are worked out as if the arrow pointed right, with `length` along it and `breadth`
  // across it. For up and down the two sides swap here, and swap back when the points are written.
  const [length, breadth] = isLevel ? [w, h] : [h, w]
  const [shaft, head, point] = [cut(25000, 'adj1') / 2, cut(25000, 'adj2'), cut(25000, 'adj3')]
  const [edge, neck, middle] = [length * handle('adj4', 64977), length - point, breadth / 2]
  const upper = [0, 0, edge, 0, edge, middle - shaft, neck, middle - shaft, neck, middle - head, length, middle]
  const lower = [neck, middle + head, neck, middle + shaft, edge, middle + shaft, edge, breadth, 0, breadth]
  const points = [...upper, ...lower]
  const isBack = along === 'left' || along === 'up'
  // The flat list holds pairs, so odd places are skipped and read together with the one before.
  // Pointing left or up mirrors only the distance along the arrow.
  return polygon(
    ...points.flatMap((from, i) => {
      if (i % 2) return []
      const [away, across] = [isBack ? length - from : from, points[i + 1] ?? 0]
      return isLevel ? [away, across] : [across, away]
    }),
  )
}

function notched({ w, h, handle, cut }: Measures, start: number, notch: boolean): string {
  const [half, neck, y] = [(h * handle('adj1', 50000)) / 2, w - Math.min(w, cut(50000, 'adj2')), h / 2]
  // The notch has the slope of the head. For 200 by 100 with usual handles, the head is 50 long,
  // `half` is 25 and `y` is 50, so the notch goes in by 50 * 25 / 50 = 25.
  const depth = notch ? [start + ((w - neck) * half) / y, y] : []
  return polygon(
    ...[start, y - half, neck, y - half, neck, 0, w, y, neck, h, neck, y + half, start, y + half],
    ...depth,
  )
}

/** Arrows that bend, point to several sides or belong to a box. */
export const rarerArrows: Record<string, Outline> = {
  rightArrowCallout: measures => boxWithArrow(measures, 'right'),
  leftArrowCallout: measures => boxWithArrow(measures, 'left'),
  upArrowCallout: measures => boxWithArrow(measures, 'up'),
  downArrowCallout: measures => boxWithArrow(measures, 'down'),
  notchedRightArrow: measures => notched(measures, 0, true),
  stripedRightArrow(measures) {
    const [stripe, { h }] = [measures.cut(3125, ''), measures]
    const half = (h * measures.handle('adj1', 50000)) / 2
    const bar = (from: number, to: number) =>
      polygon(from, h / 2 - half, to, h / 2 - half, to, h / 2 + half, from, h / 2 + half)
    return bar(0, stripe) + bar(2 * stripe, 4 * stripe) + notched(measures, 5 * stripe, false)
  },
  upDownArrow({ w, h, handle, cut }) {
    // A head takes at most half the height, or the two would overlap.
    const [half, head, x] = [(w * handle('adj1', 50000)) / 2, Math.min(h / 2, cut(50000, 'adj2')), w / 2]
    const right = [x, 0, w, head, x + half, head, x + half, h - head, w, h - head, x, h]
    return polygon(...right, 0, h - head, x - half, h - head, x - half, head, 0, head)
  },
  quadArrow({ w, h, cut }) {
    // `half` and `side` are measured from the middle line, for shaft and head; `head` is the
    // length of a head.
    const [half, side, head] = [cut(22500, 'adj1') / 2, cut(22500, 'adj2'), cut(22500, 'adj3')]
    const [x, y] = [w / 2, h / 2]
    return polygon(
      ...[x, 0, x + side, head, x + half, head, x + half, y - half, w - head, y - half, w - head, y - side],
      ...[w, y, w - head, y + side, w - head, y + half, x + half, y + half, x + half, h - head, x + side, h - head],
      ...[x, h, x - side, h - head, x - half, h - head, x - half, y + half, head, y + half, head, y + side],
      ...[0, y, head, y - side, head, y - half, x - half, y - half, x - half, head, x - side, head],
    )
  },
  bentUpArrow({ w, h, cut }) {
    const [thick, side, head] = [cut(25000, 'adj1'), cut(25000, 'adj2'), cut(25000, 'adj3')]
    // The tip is `side` away from the right edge, so the right corner of the head falls exactly on
    // `w`.
    const [x, y] = [w - side, h - thick]
    const [left, right] = [x - thick / 2, x + thick / 2]
    return polygon(0, y, left, y, left, head, x - side, head, x, 0, w, head, right, head, right, h, 0, h)
  },
  bentArrow({ w, h, cut }) {
    const [thick, side, neck, bend] = [
      cut(25000, 'adj1'),
      cut(25000, 'adj2'),
      w - cut(25000, 'adj3'),
      cut(43750, 'adj4'),
    ]
    // Taking `thick` from the outer radius gives both bends the same centre, which keeps the shaft
    // evenly thick. A bend smaller than `thick` would give a negative radius, so it becomes 0, a
    // sharp inner corner.
    const [top, inner] = [side - thick / 2, Math.max(0, bend - thick)]
    const outside = pathText('M', 0, h, 'V', top + bend, 'A', bend, bend, '0 0 1', bend, top)
    const head = pathText('H', neck, 'V', 0, 'L', w, side, neck, 2 * side, 'V', top + thick, 'H', thick + inner)
    return pathText(outside, head, 'A', inner, inner, '0 0 0', thick, top + thick + inner, 'V', h, 'Z')
  },
  uturnArrow({ w, h, handle, cut }) {
    const [thick, side, bend] = [cut(25000, 'adj1'), cut(25000, 'adj2'), cut(43750, 'adj4')]
    const tip = h * handle('adj5', 75000)
    // `right` is the outer edge of the shaft that comes down, which is centred under `w - side`,
    // where the tip is. In a square of 100, the tip is at 75, the neck at 50 and `right` at 87.5.
    const [neck, right, inner] = [tip - cut(25000, 'adj3'), w - side + thick / 2, Math.max(0, bend - thick)]
    const arc = (r: number, turn: 0 | 1, x: number, y: number) => pathText('A', r, r, '0 0', turn, x, y)
    return pathText(
      ...['M', 0, h, 'V', bend, arc(bend, 1, bend, 0), 'H', right - bend, arc(bend, 1, right, bend), 'V', neck],
      ...['H', w, 'L', w - side, tip, w - 2 * side, neck, 'H', right - thick, 'V', thick + inner],
      ...[arc(inner, 0, right - thick - inner, thick), 'H', thick + inner, arc(inner, 0, thick, thick + inner)],
      ...['V', h, 'Z'],
    )
  },
}
