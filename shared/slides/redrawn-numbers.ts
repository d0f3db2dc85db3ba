// New numbers on a finished slide want other lengths, areas and counts of what is drawn for them.
import { amountIn, haveOneUnit, sumOf } from './amounts'
import { recounted } from './counted-shapes'
import { redrawnAreas } from './drawn-areas'
import { barsByLine, type DrawnBar, type DrawnNumbers, slack } from './drawn-numbers'
import { type Arc, redrawnArcs } from './drawn-rings'
import { type DrawnTarget, targetIn } from './drawn-targets'

/** What becomes of a shape. */
export interface Stretch {
  /**
   * For bars, these are changes to the old box and not new sizes: a bar that goes from 60 to 25
   * has `wider` -35.
   */
  across?: number
  wider?: number
  down?: number
  taller?: number
  align?: 'l'
  /** It has the colours of the shape with this order. */
  like?: number
  arc?: Arc
}

/**
 * What becomes of the shapes for new numbers, by their order; nothing, if these say something else. `textOf`: what the new
 * slide has in a place.
 */
export function stretchesFor(drawn: DrawnNumbers, textOf: (place: number) => string): Map<number, Stretch> | undefined {
  const { places, bars } = drawn
  const amounts = new Map(places.map(place => [place, amountIn(textOf(place))]))
  const known = [...amounts.values()].flatMap(amount => amount ?? [])
  // An empty place is allowed and counts as 0 further down, but words without a readable amount
  // stop the redrawing.
  const isTold = places.every(place => amounts.get(place) || !textOf(place))
  // Each ring is measured by itself.
  const isOneScale = (drawn.rings && !drawn.rings.isPie) || haveOneUnit(known)
  if (!isTold || !isOneScale || known.every(({ value }) => value === 0)) return undefined
  const valueAt = (place: number) => amounts.get(place)?.value ?? 0
  if (drawn.counted) return recounted(drawn.counted, valueAt)
  if (drawn.rings) return redrawnArcs(drawn.rings, place => amounts.get(place), textOf)
  if (known.length < 2) return undefined
  if (drawn.areas) return redrawnAreas(drawn.areas, valueAt)
  // What the whole length stands for: 100 for percentages, the sum for shares of it, or 0 without
  // such a total, so that `fromOneLine` goes by the old longest bar instead.
  const parts = known[0]?.unit === '%' ? 100 : drawn.isOfSum ? sumOf(known.map(({ value }) => value)) : 0
  if (bars) {
    const targets = drawn.targets?.map(target => ({ ...target, value: targetIn(textOf(target.place)) ?? 0 })) ?? []
    if (targets.some(({ value, place }) => !value && textOf(place))) return undefined
    const lying = drawn.isStack ? inStack(bars, valueAt) : fromOneLine(bars, valueAt, drawn, parts, targets)
    return drawn.isUpright ? new Map([...lying].map(([order, stretch]) => [order, upright(stretch)])) : lying
  }
  // Without bars nothing is resized: 10, 7, 4 gives an empty map, while 10, 7, 7 gives undefined,
  // as equal values break the order.
  const isInOrder = places.every((place, i) => i === 0 || valueAt(place) < valueAt(places[i - 1] ?? place))
  return isInOrder ? new Map() : undefined
}

/**
 * Bars are reckoned as if they lay and grew rightwards. A standing one that gets 10 longer has
 * `down` -10 and `taller` 10, so that its foot stays in place.
 */
const upright = ({ across = 0, wider = 0 }: Stretch): Stretch => ({ down: -across - wider, taller: wider })

type ValueAt = (place: number) => number

function inStack(bars: DrawnBar[], valueAt: ValueAt): Map<number, Stretch> {
  // The stack keeps its total length: widths 60 and 40 with values 1 and 3 give a scale of 25, so
  // lengths of 25 and 75, and the second bar moves by -35.
  const scale = sumOf(bars.map(({ w }) => w)) / sumOf(bars.map(({ place }) => valueAt(place)))
  let at = bars[0]?.x ?? 0
  return new Map(
    bars.flatMap(({ order, place, x, w, words }) => {
      const length = valueAt(place) * scale
      const stretch = { across: at - x, wider: length - w }
      at += length
      return [order, ...words].map((one): [number, Stretch] => [one, stretch])
    }),
  )
}

function fromOneLine(
  bars: DrawnBar[],
  valueAt: ValueAt,
  { whole = 0, ends = 0, least = 0 }: DrawnNumbers,
  parts: number,
  targets: (DrawnTarget & { value: number })[],
): Map<number, Stretch> {
  const isOn = ({ x, w, end }: DrawnBar, length: number) => !!end && end.x < x + w - slack && length >= end.w
  const longest = Math.max(...bars.map(({ w }) => w)) - ends
  // On each side of a comparison, the longest has the room of the old one.
  const scales = barsByLine(bars).flatMap(line => {
    const farthest = Math.max(...line.map(({ w }) => w - ends), ...targets.map(({ length }) => length))
    const most = Math.max(...line.map(({ place }) => valueAt(place)), ...targets.map(({ value }) => value))
    const usual = whole && parts ? whole / parts : farthest / most
    const last = Math.max(...line.map(({ x, w, end = { x, w } }) => Math.max(x + w, end.x + end.w)))
    // A number after its bar stays on the page.
    const roomFor = ({ x, w, end }: DrawnBar) => (end ? last - x - end.w - Math.max(0, end.x - x - w) - ends : Infinity)
    // A number that fits on its bar sets no limit. One behind it does: with 250 points of room and
    // a value of 100, the scale is at most 2.5.
    return [
      usual,
      ...line.map(bar => (isOn(bar, valueAt(bar.place) * usual) ? Infinity : roomFor(bar) / valueAt(bar.place))),
    ]
  })
  // The smallest scale holds for all lines, so that bars on both sides of a comparison can still
  // be compared.
  const scale = Math.min(...scales)
  const moved = targets.flatMap(({ order, place, value, length, isLabelled }) => {
    const across = Math.min(whole || Infinity, value * scale) - length
    return [order, ...(isLabelled ? [place] : [])].map((one): [number, Stretch] => [one, { across, wider: 0 }])
  })
  return new Map([
    ...moved,
    ...bars.flatMap((bar): [number, Stretch][] => {
      const { order, place, x, w, end } = bar
      // `ends` is added to every bar whatever its value. A value of 0 still leaves a sliver of a
      // hundredth of the longest old bar, and `whole` caps the result last, even over `least`.
      const length = Math.min(
        whole || Infinity,
        Math.max(least, ends + Math.max(valueAt(place) * scale, 0.01 * longest)),
      )
      const own: [number, Stretch] = [order, { across: 0, wider: length - w }]
      if (!end) return [own]
      // The number stood on its bar, which is now too short for it, so it goes right behind the
      // new end. Otherwise it moves as far as that end does.
      const isPushedOff = end.x < x + w - slack && !isOn(bar, length)
      const across = isPushedOff ? x + length - end.x : length - w
      return [own, [place, { across, wider: 0, ...(isPushedOff && { align: 'l' as const }) }]]
    }),
  ])
}
