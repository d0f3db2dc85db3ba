// A hundred pennies in the colours of what they are spent on, or ten people of whom three have another colour.
import { sumOf } from './amounts'
import type { Box } from './elements'

/** Shapes alike, of which as many have one colour as a number says. */
export interface CountedShapes {
  /** In the order in which they are coloured. */
  orders: number[]
  /** The place of the number that each colour stands for, and one of the shapes that have it. */
  colors: { place?: number; like: number }[]
}

interface Shape {
  order: number
  box: Box
  fill?: string
}

interface Numbered {
  order: number
  value: number
  unit: string
}

/** Fewer may be in a colour each for another reason. */
const fewest = 10

export function countedShapes(shapes: Shape[], numbers: Numbered[]): CountedShapes | undefined {
  const colored = shapes.filter(({ fill }) => fill)
  const sizeOf = ({ box: { w, h } }: Shape) => [w, h].map(side => Math.round(side / 30_000)).join()
  const alike = [...new Set(colored.map(sizeOf))].map(size => colored.filter(one => sizeOf(one) === size))
  return alike.map(row => (row.length < fewest ? undefined : byColor(row, numbers))).find(Boolean)
}

function byColor(shapes: Shape[], numbers: Numbered[]): CountedShapes | undefined {
  const down = shapes.toSorted((one, other) => one.box.y - other.box.y || one.box.x - other.box.x)
  const across = shapes.toSorted((one, other) => one.box.x - other.box.x || one.box.y - other.box.y)
  const sorted = [shapes, down, across].find(isColorByColor)
  if (!sorted) return undefined
  const left = [...numbers]
  const firsts = sorted.filter(({ fill }, i) => fill !== sorted[i - 1]?.fill)
  const colors = firsts.map(({ order: like, fill }) => {
    const count = sorted.filter(one => one.fill === fill).length
    // "7 of 10" tells how many there are in all, too.
    const at = left.findIndex(({ value, unit }) => value === count && !/\d/.test(unit))
    const [number] = at < 0 ? [] : left.splice(at, 1)
    return { place: number?.order, like }
  })
  const untold = colors.filter(({ place }) => place === undefined).length
  return colors.length > 1 && untold < 2 && untold < colors.length
    ? { orders: sorted.map(({ order }) => order), colors }
    : undefined
}

const isColorByColor = (shapes: Shape[]) =>
  shapes.filter(({ fill }, i) => fill !== shapes[i - 1]?.fill).length === new Set(shapes.map(({ fill }) => fill)).size

/** Which other shape each looks like for new numbers: none where these are of another whole. */
export function recounted(
  { orders, colors }: CountedShapes,
  valueAt: (place: number) => number,
): Map<number, { like: number }> | undefined {
  const told = colors.map(({ place }) => (place === undefined ? 0 : Math.round(valueAt(place))))
  const free = orders.length - sumOf(told)
  const rest = colors.findIndex(({ place }) => place === undefined)
  // Shares that were rounded may miss the whole by one.
  if (rest < 0 ? Math.abs(free) > 1 : free < 0) return undefined
  const filled = rest < 0 ? told.indexOf(Math.max(...told)) : rest
  const looks = colors.flatMap(({ like }, i) => Array<number>((told[i] ?? 0) + (i === filled ? free : 0)).fill(like))
  return new Map(orders.map((order, i) => [order, { like: looks[i] ?? order }]))
}
