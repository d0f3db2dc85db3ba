// Rings and pies that were drawn by hand, as far round as their numbers say.
import { type Amount, sumOf } from './amounts'
import { type Box, holdsMiddle } from './elements'

/** Where an arc begins and ends, clockwise, in the file's measure. */
export type Arc = [from: number, to: number]

export interface DrawnArc {
  order: number
  /** The place of its number. */
  place: number
  from: number
}

export interface DrawnArcs {
  arcs: DrawnArc[]
  /** They go on from each other, and all of them are the whole. */
  isPie?: boolean
}

interface Shape {
  order: number
  box: Box
  arc?: Arc
}

type Numbered = Shape & Amount

const round = 21_600_000

const shareOf = ([from, to]: Arc) => ((to - from + round) % round || round) / round

export function drawnArcs(shapes: Shape[], numbers: Numbered[]): DrawnArcs | undefined {
  const arcs = shapes.flatMap(({ order, box, arc }) => (arc ? [{ order, box, from: arc[0], share: shareOf(arc) }] : []))
  const rings = arcs.flatMap(({ order, box, from, share }): DrawnArc[] => {
    const isSaid = ({ value, unit, box: words }: Numbered) =>
      unit === '%' && Math.abs(value / 100 - share) < 0.02 && holdsMiddle(box, words)
    const number = numbers.find(isSaid)
    return number ? [{ order, place: number.order, from }] : []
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

/** The arcs for new numbers. Of a single part, only a share in 100 % can be drawn. */
export function redrawnArcs(
  { arcs, isPie }: DrawnArcs,
  amountAt: (place: number) => Amount | undefined,
): Map<number, { arc: Arc }> | undefined {
  const amounts = arcs.map(({ place }) => amountAt(place) ?? { value: 0, unit: '%' })
  const whole = isPie ? sumOf(amounts.map(({ value }) => value)) : 100
  if (!isPie && amounts.some(({ unit, value }) => unit !== '%' || value > 100)) return undefined
  let at = arcs[0]?.from ?? 0
  return new Map(
    arcs.map(({ order, from }, i) => {
      const start = isPie ? at : from
      // One that ended where it began would be nothing.
      const length = Math.min(0.9999, Math.max(0.0001, (amounts[i]?.value ?? 0) / whole)) * round
      at = start + length
      return [order, { arc: [start, at].map(angle => Math.round(angle) % round) as Arc }]
    }),
  )
}
