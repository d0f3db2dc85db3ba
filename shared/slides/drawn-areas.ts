// Squares and circles that were drawn by hand, whose areas are as large as their numbers say.
import { type Amount, haveOneUnit } from './amounts'
import { type Box, holdsMiddle } from './elements'

export interface DrawnArea {
  order: number
  /** The place of its number. */
  place: number
  size: number
  /** Words under it that are as wide. */
  words: number[]
}

interface Resized {
  across?: number
  down?: number
  wider?: number
  taller?: number
}

interface Shape {
  order: number
  box: Box
}

type Numbered = Shape & Amount

/** Lengths are in EMU. */
const slack = 30_000

const isNear = (one: number, other: number) => Math.abs(one - other) < slack

/** They stand on one line, each around its number. */
export function drawnAreas(shapes: Shape[], numbers: Numbered[]): DrawnArea[] | undefined {
  const found = numbers.flatMap(number => {
    const holdsIt = ({ order, box }: Shape) => order === number.order || holdsMiddle(box, number.box)
    const [shape] = shapes
      .filter(one => isNear(one.box.w, one.box.h) && holdsIt(one))
      .toSorted((one, other) => one.box.w - other.box.w)
    return shape ? [{ ...shape, number }] : []
  })
  const [largest, ...others] = found.toSorted((one, other) => other.box.w - one.box.w)
  if (!largest || others.length === 0 || !haveOneUnit(found.map(({ number }) => number))) return undefined
  const isRight = others.every(({ box, number }) => {
    const share = number.value / largest.number.value
    return (
      share < 0.9 && Math.abs((box.w / largest.box.w) ** 2 - share) < 0.02 && isNear(endOf(box), endOf(largest.box))
    )
  })
  if (!isRight || new Set(found.map(({ order }) => order)).size < found.length) return undefined
  return found.map(({ order, box, number }) => {
    const isUnder = (one: Box) => isNear(one.x, box.x) && isNear(one.w, box.w) && one.y > endOf(box) - slack
    const words = shapes.flatMap(one => (isUnder(one.box) ? one.order : []))
    return { order, place: number.order, size: box.w, words }
  })
}

const endOf = ({ y, h }: Box) => y + h

/** A number has no room in one that is smaller than this share of the old one. */
const leastShare = 0.6

/**
 * What becomes of them for new numbers, if they can show these. They stay on their line, with their words, and none grows, so
 * that all are clear of what is around them.
 */
export function redrawnAreas(areas: DrawnArea[], valueAt: (place: number) => number): Map<number, Resized> | undefined {
  const scale = Math.min(...areas.map(({ place, size }) => size / Math.sqrt(valueAt(place))))
  const lengthOf = ({ place }: DrawnArea) => scale * Math.sqrt(valueAt(place))
  if (areas.some(area => lengthOf(area) < leastShare * area.size)) return undefined
  return new Map(
    areas.flatMap((area): [number, Resized][] => {
      const { order, place, size, words } = area
      const [more, less] = [lengthOf(area) - size, size - lengthOf(area)]
      const inMiddle: [number, Resized][] = place === order ? [] : [[place, { across: more / 2, down: less / 2 }]]
      const under = words.map((one): [number, Resized] => [one, { wider: more }])
      return [[order, { down: less, wider: more, taller: more }], ...inMiddle, ...under]
    }),
  )
}
