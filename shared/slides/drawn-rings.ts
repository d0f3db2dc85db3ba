// Rings and pies that were drawn by hand, as far round as their numbers say.
import { type Amount, sumOf } from './amounts'
import { targetIn } from './drawn-targets'
import { type Box, holdsMiddle } from './elements'

/** Where an arc begins and ends, clockwise, in the file's measure. */
export type Arc = [from: number, to: number]

export interface DrawnArc {
  order: number
  /** The place of its number. */
  place: number
  /** And that of the words that tell what it is measured by: "of 140", "goal: 20". */
  beside?: number
  from: number
  /** What lies on it near its start, such as an icon on a disc, hides so much of it. */
  hidden?: Arc
}

export interface DrawnArcs {
  arcs: DrawnArc[]
  /** They go on from each other, and all of them are the whole. */
  isPie?: boolean
}

interface Shape {
  order: number
  box: Box
  fill?: string
  arc?: Arc
}

type Numbered = Shape & Amount

interface Said extends Pick<Shape, 'order' | 'box'> {
  lines: string
}

const round = 21_600_000

const shareOf = ([from, to]: Arc) => ((to - from + round) % round || round) / round

/** Of two numbers, the smaller is a part of the other one, whichever is the goal. */
const ratioOf = (one: number, other: number) => Math.min(one, other) / Math.max(one, other)

/** `said`: all words that a new slide has others for. */
export function drawnArcs(shapes: Shape[], numbers: Numbered[], said: Said[]): DrawnArcs | undefined {
  const arcs = shapes.flatMap(({ order, box, arc }) => (arc ? [{ order, box, from: arc[0], share: shareOf(arc) }] : []))
  const rings = arcs.flatMap(({ order, box, from, share }): DrawnArc[] => {
    const over = shapes.filter(one => one.order > order && one.fill && !one.arc)
    const hidden = over.map(one => hiddenBy(one.box, box, from)).find(ends => !!ends)
    const drawn = { order, from, hidden }
    const inside = numbers.filter(number => holdsMiddle(box, number.box))
    const number = inside.find(({ value, unit }) => unit === '%' && Math.abs(value / 100 - share) < 0.02)
    if (number) return [{ ...drawn, place: number.order }]
    const distance = (one: Said) => Math.hypot(one.box.x - box.x, one.box.y - box.y)
    const others = said.toSorted((one, other) => distance(one) - distance(other))
    return inside.slice(0, 1).flatMap(({ order: place, value }) => {
      const isSaid = ({ order, lines }: Said) =>
        order !== place && Math.abs(ratioOf(value, targetIn(lines) ?? 0) - share) < 0.01
      const beside = others.find(isSaid)?.order
      return beside === undefined ? [] : [{ ...drawn, place, beside }]
    })
  })
  if (rings.length > 0) return { arcs: rings }
  const pie = arcs
    .filter(({ box }) => arcs[0] && holdsMiddle(arcs[0].box, box))
    .sort((one, other) => one.from - other.from)
  // What is written on a part would have to move with it.
  const left = numbers.filter(({ box }) => pie[0] && !holdsMiddle(pie[0].box, box))
  const whole = sumOf(left.map(({ value }) => value))
  const parts = pie.flatMap(({ order, from, share }): DrawnArc[] => {
    const at = left.findIndex(({ value }) => Math.abs(value / whole - share) < 0.015)
    const [number] = at < 0 ? [] : left.splice(at, 1)
    return number ? [{ order, place: number.order, from }] : []
  })
  const isWhole = Math.abs(sumOf(pie.map(({ share }) => share)) - 1) < 0.01
  return pie.length > 1 && isWhole && parts.length === pie.length ? { arcs: parts, isPie: true } : undefined
}

/** Of a ring, by what has its middle on the line of that. */
function hiddenBy(one: Box, ring: Box, from: number): Arc | undefined {
  const [across, down] = [one.x + one.w / 2 - ring.x - ring.w / 2, one.y + one.h / 2 - ring.y - ring.h / 2]
  const away = Math.hypot(across, down)
  const [radius, half] = [ring.w / 2, Math.max(one.w, one.h) / 2]
  if (Math.abs(away - radius) > 0.25 * radius || half > 0.5 * radius) return undefined
  const [middle, side] = [Math.atan2(down, across), Math.asin((0.85 * half) / away)]
  const ends = [middle - side, middle + side].map(angle => ((angle / Math.PI / 2 + 1) * round) % round) as Arc
  return shareOf([from, ends[1]]) < 0.25 ? ends : undefined
}

/** Part of a ring over the whole of it, around a figure. */
export function showsShare(leaves: (Omit<Shape, 'order'> & { words: string })[]): boolean {
  return leaves.some(({ box, arc }, order) => {
    const isSame = (one: { box: Box }) =>
      (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(one.box[side] - box[side]) < 30_000)
    const isFigure = ({ box: inner, words }: { box: Box; words: string }) =>
      /^\d/.test(words) && holdsMiddle(box, inner)
    return !!arc && shareOf(arc) < 0.97 && leaves.slice(0, order).some(isSame) && leaves.some(isFigure)
  })
}

/** The arcs for new numbers. Of a single part, only a share in 100 % or in a number beside it can be drawn. */
export function redrawnArcs(
  { arcs, isPie }: DrawnArcs,
  amountAt: (place: number) => Amount | undefined,
  textOf: (place: number) => string,
): Map<number, { arc: Arc }> | undefined {
  const amounts = arcs.map(({ place, beside = -1 }): Amount => {
    const { value, unit } = amountAt(place) ?? { value: 0, unit: '%' }
    const other = unit === '%' ? undefined : targetIn(textOf(beside))
    return other ? { value: 100 * ratioOf(value, other), unit: '%' } : { value, unit }
  })
  const whole = isPie ? sumOf(amounts.map(({ value }) => value)) : 100
  if (!isPie && amounts.some(({ unit, value }) => unit !== '%' || value > 100)) return undefined
  // Short ones of different lengths would all end below what hides them: each begins behind that.
  const isShort = arcs.some(
    ({ from, hidden }, i) => hidden && (amounts[i]?.value ?? 0) / 100 < shareOf([from, hidden[1]]),
  )
  const haveRoom = arcs.every(({ hidden }, i) => !hidden || (amounts[i]?.value ?? 0) / 100 <= 1 - shareOf(hidden))
  let at = arcs[0]?.from ?? 0
  return new Map(
    arcs.map(({ order, from, hidden = [from, from] }, i) => {
      const start = isPie ? at : isShort && haveRoom ? hidden[1] : from
      // One that ended where it began would be nothing.
      const length = Math.min(0.9999, Math.max(0.0001, (amounts[i]?.value ?? 0) / whole)) * round
      at = start + length
      return [order, { arc: [start, at].map(angle => Math.round(angle) % round) as Arc }]
    }),
  )
}
