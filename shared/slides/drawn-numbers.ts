// On a finished slide, shapes may be as long or as large as its numbers say.
import { type Amount, amountIn, haveOneUnit, sumOf } from './amounts'
import { type CountedShapes, countedShapes } from './counted-shapes'
import { type DrawnArea, drawnAreas } from './drawn-areas'
import { type Arc, type DrawnArcs, drawnArcs } from './drawn-rings'
import { type DrawnTarget, drawnTargets } from './drawn-targets'
import { type Box, holdsMiddle } from './elements'

/** Lengths are in EMU. */
export interface DrawnNumbers {
  /** The places of these numbers, the largest first. */
  places: number[]
  /** What is drawn anew. Circles and the like stay: they are illustrations, as long as they have the order of the numbers. */
  bars?: DrawnBar[]
  /** Others beside them, on a scale of their own, aren't. */
  hasOthers?: boolean
  /** They follow each other on one line. */
  isStack?: boolean
  /** They stand beside each other. Their lengths are measured upwards. */
  isUpright?: boolean
  /** How long the bar behind each is, which stands for the whole. */
  whole?: number
  /** Lines across them, each as far along as a further number says. */
  targets?: DrawnTarget[]
  /** How much of each length is in its slanted or pointed ends, which count nothing. */
  ends?: number
  /** With round ends, none is shorter than it is high. */
  least?: number
  /** That is all of them together. */
  isOfSum?: boolean
  counted?: CountedShapes
  rings?: DrawnArcs
  areas?: DrawnArea[]
}

export interface DrawnBar extends Pick<Box, 'x' | 'w'> {
  order: number
  /** The place of its number. */
  place: number
  /** Where that stands, if it is right at the bar's end. */
  end?: Pick<Box, 'x' | 'w'>
  /** In a stack: the words that are as wide as it. */
  words: number[]
}

interface Shape {
  order: number
  box: Box
  fill?: string
  arc?: Arc
}

type Numbered = Shape & Amount

interface Leaf extends Omit<Shape, 'order'> {
  kind: string
  lines: string
}

/** `places`: those of the shapes whose words a new slide has others for. */
export function drawnNumbersIn(leaves: Leaf[], places: number[]): DrawnNumbers | undefined {
  const shapes = leaves.flatMap(({ kind, box, fill, arc }, order): Shape[] =>
    (kind === 'drawn' || places.includes(order)) && box.w > 0 && box.h > 0 ? [{ order, box, fill, arc }] : [],
  )
  const numbers = shapes.flatMap((shape): Numbered[] => {
    const amount = places.includes(shape.order) ? amountIn(leaves[shape.order]?.lines) : undefined
    return amount ? [{ ...shape, ...amount }] : []
  })
  const counted = countedShapes(shapes, numbers)
  if (counted) return { places: counted.colors.flatMap(({ place }) => place ?? []), counted }
  const said = places.flatMap(order => (leaves[order] ? [{ ...leaves[order], order }] : []))
  const rings = drawnArcs(shapes, numbers, said)
  if (rings) return { places: rings.arcs.map(({ place }) => place), rings }
  if (numbers.length < 2) return undefined
  const all = leaves.map((leaf, order) => ({ ...leaf, order, isSaid: places.includes(order) }))
  const lying = withTargets(linesIn(shapes, numbers), all)
  const standing = lying ?? withTargets(linesIn(shapes.map(onItsSide), numbers.map(onItsSide)), all.map(onItsSide))
  const areas = lying || standing ? undefined : drawnAreas(shapes, numbers)
  if (areas) return { places: areas.map(({ place }) => place), areas }
  return lying ?? (standing && { ...standing, isUpright: true }) ?? orderedIn(shapes, numbers)
}

/** What stands on a line then begins at it. */
const onItsSide = <One extends Pick<Shape, 'box'>>(one: One): One => {
  const { x, y, w, h } = one.box
  return { ...one, box: { x: -y - h, y: x, w: h, h: w } }
}

function withTargets(
  drawn: DrawnNumbers | undefined,
  leaves: Parameters<typeof drawnTargets>[1],
): DrawnNumbers | undefined {
  const targets = drawn?.bars && !drawn.isStack ? drawnTargets(drawn.bars, leaves) : []
  return drawn && targets.length > 0 ? { ...drawn, targets } : drawn
}

function linesIn(shapes: Shape[], numbers: Numbered[]): DrawnNumbers | undefined {
  const found: DrawnNumbers[] = []
  for (const { box } of shapes) {
    const next = barsFrom(box, shapes, numbers) ?? (found.length === 0 ? stackFrom(box, shapes, numbers) : undefined)
    if (next?.isStack) return next
    if (next && !found.some(({ places }) => places.some(place => next.places.includes(place)))) found.push(next)
  }
  return onOneScale(found, shapes, numbers)
}

/** Bars may begin at several lines, as for two sides that are compared. */
function onOneScale(
  [first, ...others]: DrawnNumbers[],
  shapes: Shape[],
  numbers: Numbered[],
): DrawnNumbers | undefined {
  if (!first || others.length === 0) return first
  const bars = [first, ...others].flatMap(one => one.bars ?? [])
  const own = bars.map(({ place }) => numbers.find(({ order }) => order === place))
  const drawn = bars.flatMap(({ order }) => shapes.find(one => one.order === order) ?? [])
  const isAlike = ({ whole = 0, ends = 0, isOfSum }: DrawnNumbers) =>
    isNear(whole, first.whole ?? 0) && isNear(ends, first.ends ?? 0) && !isOfSum && !first.isOfSum
  return others.every(isAlike) && unitOf(drawn, own, first.ends)
    ? { ...first, places: bySize(own), bars }
    : { ...first, hasOthers: true }
}

/** Those that begin at one line. */
export const barsByLine = (bars: DrawnBar[]): DrawnBar[][] =>
  bars
    .filter(({ x }, i) => bars.findIndex(other => isNear(other.x, x)) === i)
    .map(({ x }) => bars.filter(other => isNear(other.x, x)))

/** Dots, seats or people, as many as its words say in all or in one colour, which no new slide has just as many of. */
export function showsCount(leaves: Leaf[]): boolean {
  // Lines are ticks, or waves of sound.
  const drawn = leaves.filter(({ kind, box }) => kind === 'drawn' && box.w > 0 && box.h > 0)
  const said = leaves.flatMap(({ lines }) => lines.match(/\d+%?/g) ?? [])
  return drawn.some(({ box: { w, h } }) => {
    const alike = drawn.filter(({ box }) => isNear(box.w, w) && isNear(box.h, h))
    const count = alike.length
    const counts = [count, ...alike.map(({ fill }) => alike.filter(one => one.fill === fill).length)]
    const isCounted = (number: string) => counts.includes(Number(number)) || (count === 100 && number.endsWith('%'))
    return count >= 20 && said.some(isCounted)
  })
}

/** One below the other, all from one line. */
function barsFrom(first: Box, shapes: Shape[], numbers: Numbered[]): DrawnNumbers | undefined {
  const alike = shapes.filter(({ box }) => isNear(box.x, first.x) && isNear(box.h, first.h))
  if (alike.length > mostAlike) return undefined
  const isOnLonger = (bar: Shape, { order, box }: Shape) =>
    box.w > bar.box.w || (box.w === bar.box.w && order <= bar.order)
  const bars = alike
    .filter(bar => alike.every(other => !isNear(other.box.y, bar.box.y) || isOnLonger(bar, other)))
    .toSorted((one, other) => one.box.y - other.box.y)
  const tracks = alike.filter(one => !bars.includes(one))
  const near = bars.map(({ box }, i) => {
    const above = bars[i - 1]?.box
    const from = above ? above.y + above.h : box.y - 3 * box.h - 5 * slack
    const beside = numbers.filter(one => middleOf(one.box) > from && middleOf(one.box) < box.y + box.h)
    return beside.toSorted((one, other) => other.box.x - one.box.x)
  })
  const atEnds = near.map((beside, i) => beside.find(({ box }) => isAtEnd(box, bars[i]?.box)))
  const columns = (near[0] ?? []).map(first => near.map(beside => beside.find(({ box }) => isNear(box.x, first.box.x))))
  // Further right than those of the bars, there may be others, such as targets.
  const [found] = [atEnds, near.map(([last]) => last), ...columns].flatMap(own =>
    [0, endsOf(bars, own)].flatMap(ends => {
      const unit = unitOf(bars, own, ends)
      return unit ? [{ own, ends, unit }] : []
    }),
  )
  const [track] = tracks
  if (!found || (track && tracks.length !== bars.length)) return undefined
  const { own, ends, unit } = found
  const sum = sumOf(own.map(one => one?.value ?? 0))
  const drawn = bars.map(({ order, box }, i) => barOf(order, box, own[i]))
  // A number in a column of them may be next to one bar's end by chance.
  const areAtEnds = drawn.every(({ end }) => end)
  return {
    places: bySize(own),
    bars: areAtEnds ? drawn : drawn.map(({ end: _, ...bar }) => bar),
    ...(ends && { ends }),
    ...(bars.some(isDot) && { least: first.h }),
    ...(track && { whole: track.box.w, isOfSum: Math.abs(track.box.w / unit / sum - 1) < 0.04 }),
  }
}

function barOf(order: number, bar: Box, number: Numbered | undefined): DrawnBar {
  const { box, order: place = order } = number ?? {}
  const end = box && place !== order && isAtEnd(box, bar) && { x: box.x, w: box.w }
  return { order, place, x: bar.x, w: bar.w, words: [], ...(end && { end }) }
}

const isAtEnd = ({ x, w }: Box, bar: Box | undefined) =>
  !!bar && [x, x + w].some(side => Math.abs(side - rightOf(bar)) < 2 * slack)

/** One after the other on one line, with the number of each on it. */
function stackFrom(first: Box, shapes: Shape[], numbers: Numbered[]): DrawnNumbers | undefined {
  const row = shapes
    .filter(({ box }) => isNear(box.y, first.y) && isNear(box.h, first.h))
    .toSorted((one, other) => one.box.x - other.box.x)
  const isClosed = row.every(({ box }, i) => i === 0 || isNear(rightOf(row[i - 1]?.box ?? box), box.x))
  const own = row.map(({ box }) => numbers.find(one => holdsMiddle(box, one.box)))
  if (row.length < 3 || !isClosed || !unitOf(row, own)) return undefined
  const bars = row.map(({ order, box }, i) => ({
    ...barOf(order, box, own[i]),
    end: undefined,
    words: shapes.flatMap(one =>
      one.order !== order && Math.abs(one.box.x - box.x) < 2 * slack && Math.abs(one.box.w - box.w) < 2 * slack
        ? one.order
        : [],
    ),
  }))
  return { places: bySize(own), bars, isStack: true }
}

/** Each lies around its number, or in a larger one. */
function orderedIn(shapes: Shape[], numbers: Numbered[]): DrawnNumbers | undefined {
  const round = shapes.filter(({ box, order }) => isNear(box.w, box.h) && !numbers.some(one => one.order === order))
  const own = numbers.flatMap(number => {
    const around = round.filter(({ box }) => holdsMiddle(box, number.box))
    const [shape] = around.toSorted((one, other) => one.box.w - other.box.w)
    return shape ? [{ number, w: shape.box.w }] : []
  })
  const sorted = own.toSorted((one, other) => other.number.value - one.number.value)
  const isSmaller = sorted.every(({ w }, i) => i === 0 || w < 0.95 * (sorted[i - 1]?.w ?? w))
  return sorted.length > 2 && isSmaller ? { places: sorted.map(({ number }) => number.order) } : undefined
}

/** What all bars have beyond their numbers, if slanted or pointed ends can be as long: no longer than a bar is high. */
function endsOf(bars: Shape[], own: (Numbered | undefined)[]): number {
  const sorted = bars
    .map(({ box }, i) => ({ ...box, value: own[i]?.value ?? 0 }))
    .toSorted((one, other) => one.value - other.value)
  const [least, most] = [sorted[0], sorted.at(-1)]
  if (!least || !most || sorted.length < 3 || least.value === most.value) return 0
  const ends = least.w - (least.value * (most.w - least.w)) / (most.value - least.value)
  return ends > 0 && ends <= most.h ? ends : 0
}

/** What is left of a bar with round ends for a small number. */
const isDot = ({ box }: Pick<Shape, 'box'>) => isNear(box.w, box.h)

/**
 * How long one of what they count is, if their lengths answer to their numbers, but for their ends. Hardly anything is still
 * drawn as a little.
 */
function unitOf(bars: Shape[], own: (Numbered | undefined)[], ends = 0): number | undefined {
  const numbers = own.flatMap(one => one ?? [])
  const lengths = bars.map(({ box }) => box.w - ends)
  const [most, longest] = [Math.max(...numbers.map(({ value }) => value)), Math.max(...lengths)]
  const isTold = new Set(numbers).size === bars.length && haveOneUnit(numbers)
  const tooLong = lengths.map((length, i) => length / longest - (own[i]?.value ?? 0) / most)
  const wrong = bars.filter((_, i) => Math.abs(tooLong[i] ?? 0) >= 0.03)
  const isRight =
    wrong.length < bars.length - 1 && wrong.every(one => isDot(one) && (tooLong[bars.indexOf(one)] ?? 0) > 0)
  return isTold && isRight && lengths.some(length => length < 0.9 * longest) ? longest / most : undefined
}

/** More are a pattern. */
const mostAlike = 60

/** In EMU: hands that draw are as exact as this. */
export const slack = 90_000

const isNear = (one: number, other: number) => Math.abs(one - other) < slack / 3

const rightOf = ({ x, w }: Box) => x + w

const middleOf = ({ y, h }: Box) => y + h / 2

const bySize = (numbers: (Numbered | undefined)[]) =>
  numbers
    .flatMap(one => one ?? [])
    .toSorted((one, other) => other.value - one.value)
    .map(({ order }) => order)
