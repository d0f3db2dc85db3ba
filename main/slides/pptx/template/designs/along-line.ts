// Steps and dates that people have drawn above and below a line, or all over a page.
import type { Box } from '../../../../../shared/slides/elements'
import { languages, monthsOf, monthWordIn } from '../../../../../shared/slides/months'
import type { Leaf } from './leaves'

/** Along a line, and away from it. */
interface Axis {
  from(box: Box): number
  long(box: Box): number
  top(box: Box): number
  high(box: Box): number
}

const level: Axis = { from: ({ x }) => x, long: ({ w }) => w, top: ({ y }) => y, high: ({ h }) => h }
const upright: Axis = { from: level.top, long: level.high, top: level.from, high: level.long }

const endOf = ({ top, high }: Axis, box: Box) => top(box) + high(box)

/**
 * `kinds`: the same place of each part. What stands on the line, as the dates, comes before the texts on both sides of it,
 * each of which belongs to the one that it stands at.
 */
export function withTheirStops(kinds: Leaf[][]): Leaf[][] | undefined {
  for (const axis of [level, upright]) {
    const along = kinds.map(kind => kind.toSorted((one, other) => axis.from(one.box) - axis.from(other.box)))
    const stops = along.filter(kind => isOnLine(kind, axis))
    const texts = along.filter(kind => !stops.includes(kind))
    const [first] = stops
    const areAround = texts.every(kind => first && isOnBothSides(kind, first, axis) && standAlike([first, kind], axis))
    if (first && texts.length > 0 && areAround) return [...stops, ...texts]
  }
}

function isOnLine(kind: Leaf[], axis: Axis): boolean {
  const tops = kind.map(({ box }) => axis.top(box))
  return Math.max(...tops) - Math.min(...tops) < 0.2 * Math.min(...kind.map(({ box }) => axis.high(box)))
}

const isOnBothSides = (texts: Leaf[], [stop]: Leaf[], axis: Axis) =>
  !!stop &&
  texts.some(({ box }) => endOf(axis, box) <= axis.top(stop.box)) &&
  texts.some(({ box }) => axis.top(box) >= endOf(axis, stop.box))

/** Each is as far along the line from the one of the first kind as all others are. */
function standAlike([first = [], ...others]: Leaf[][], { from, long }: Axis): boolean {
  const starts = first.map(({ box }) => from(box))
  const step = Math.min(...starts.slice(1).map((start, i) => start - (starts[i] ?? start)))
  return others.every(kind =>
    [0, 0.5].some(share => {
      const at = ({ box }: Leaf) => from(box) + share * long(box)
      const apart = kind.map((one, i) => at(one) - at(first[i] ?? one))
      return step > 0 && Math.max(...apart) - Math.min(...apart) < 0.25 * step
    }),
  )
}

/**
 * Steps on both sides of a line are read along it. `isLeftwards`: as in Arabic. In their order, or undefined where they
 * stand otherwise.
 */
export function alongLine(parts: Leaf[][], leaves: Leaf[], isLeftwards = false): Leaf[][] | undefined {
  if (parts.length < 3) return undefined
  for (const axis of [level, upright]) {
    const startOf = (part: Leaf[]) => Math.min(...part.map(({ box }) => axis.from(box)))
    const along = parts.toSorted((one, other) => startOf(one) - startOf(other))
    const kinds = along[0]?.map((_, at) => along.flatMap(part => part[at] ?? [])) ?? []
    const texts = kinds.filter(kind => !isOnLine(kind, axis))
    const starts = along.map(startOf)
    const steps = starts.slice(1).map((start, i) => start - (starts[i] ?? start))
    const areEven = steps.every(step => step < 1.2 * Math.min(...steps))
    if (areEven && texts.length > 0 && standAlike(kinds, axis) && haveLineBetween(texts, leaves, axis))
      return isLeftwards && axis === level ? along.toReversed() : along
  }
}

/** Some stand over it and all others under it. Without one, they would be read row by row. */
function haveLineBetween(kinds: Leaf[][], leaves: Leaf[], axis: Axis): boolean {
  const texts = kinds.flat().toSorted((one, other) => axis.top(one.box) - axis.top(other.box))
  const parts = kinds[0]?.map((_, i) => kinds.flatMap(kind => kind[i] ?? [])) ?? []
  const spans = parts
    .map(part => ({
      top: Math.min(...part.map(({ box }) => axis.top(box))),
      end: Math.max(...part.map(({ box }) => endOf(axis, box))),
    }))
    .toSorted((one, other) => one.top - other.top)
  const over = spans.filter(({ top }) => top < (spans[0]?.end ?? 0))
  const [above, below] = [Math.max(...over.map(({ end }) => end)), spans[over.length]?.top ?? Number.NEGATIVE_INFINITY]
  const between = leaves.filter(leaf => {
    const middle = axis.top(leaf.box) + axis.high(leaf.box) / 2
    return !texts.includes(leaf) && middle >= above && middle <= below && axis.high(leaf.box) <= below - above
  })
  const reach = (all: Leaf[]) =>
    Math.max(...all.map(({ box }) => axis.from(box) + axis.long(box))) -
    Math.min(...all.map(({ box }) => axis.from(box)))
  return between.length > 0 && reach(between) > 0.6 * reach(texts)
}

/** Dates all over a page, as along a winding road, tell in which order they are read. Rows and columns have their own. */
export function byDates(parts: Leaf[][]): Leaf[][] | undefined {
  const dates = parts[0]?.map((_, at) => parts.map(part => monthIn(part[at]?.words ?? '')))
  const known = dates?.find(all => all.every(date => date !== undefined))
  const inOrder = known?.toSorted((one = 0, other = 0) => one - other)
  const isAs = (order: typeof known) => order?.every((date, i) => date === known?.[i])
  if (!known || new Set(known).size < known.length || isAs(inOrder) || isAs(inOrder?.toReversed())) return undefined
  const dateOf = (part: Leaf[]) => known[parts.indexOf(part)] ?? 0
  return parts.toSorted((one, other) => dateOf(one) - dateOf(other))
}

/** "2016" or "Nov 2023", counted in months. */
function monthIn(text: string): number | undefined {
  const [year] = /\b(?:19|20)\d\d\b/.exec(text) ?? []
  if (!year || text.length > 20) return undefined
  const word = monthWordIn(text)
  const months = word ? languages.map(one => monthsOf(one).findIndex(month => month?.startsWith(word))) : [0]
  const month = months.find(found => found >= 0)
  return month === undefined ? undefined : 12 * Number(year) + month
}
