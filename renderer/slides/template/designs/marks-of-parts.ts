import type { Box } from '../../../../shared/slides/elements'
import { bottomOf, grown, middleAcross, middleDown, rightOf, spanOf, touches } from '../../layouts/pieces/geometry'
import { attribute, child } from '../nodes'

interface Drawn {
  node: Element
  box: Box
  order: number
}

/** Which part it belongs to, counted from the left or from the top. */
export interface PartMark {
  at: number
  /** It stands between this part and the next. */
  isBetween: boolean
  /** Each is in a size of its own, as rings in each other: they stay in their order. */
  isOfPlace: boolean
}

const slack = 8

/**
 * What was drawn for each part and stands apart from its words, as dots on a line or bars, and lines between parts below each
 * other. There are as many as parts, or one less, and each stands beside its own as the others do.
 */
export function marksOfParts(drawn: Drawn[], parts: Box[], isRow: boolean): Map<number, PartMark> {
  const edges = isRow ? [({ x }: Box) => x, middleAcross, rightOf] : [({ y }: Box) => y, middleDown, bottomOf]
  const middle = isRow ? middleAcross : middleDown
  const inOrder = parts.toSorted((one, other) => middle(one) - middle(other))
  // Those that were drawn by hand are only about as large.
  const firstLike = ({ w, h }: Box) =>
    drawn.findIndex(({ box }) => Math.abs(box.w - w) < 0.2 * w + 1 && Math.abs(box.h - h) < 0.2 * h + 1)
  const sizes = [
    ({ w, h }: Box) => [w, h],
    ({ h }: Box) => [h],
    ({ w }: Box) => [w],
    (box: Box) => [2 * firstLike(box)],
    () => [],
  ]
  const marks = new Map<number, PartMark>()
  for (const [i, sizeOf] of sizes.entries()) {
    const kindOf = ({ node, box }: Drawn) =>
      [attribute(child(node, 'spPr', 'prstGeom'), 'prst'), ...sizeOf(box).map(side => Math.round(side / 2))].join()
    const rest = drawn.filter(({ order }) => !marks.has(order))
    for (const kind of new Set(rest.map(kindOf))) {
      const things = rest
        .filter(one => kindOf(one) === kind)
        .toSorted((one, other) => middle(one.box) - middle(other.box))
      const isBetween = !isRow && i === 0 && parts.length > 2 && things.length === parts.length - 1
      const areAlong = edges.some(edge => {
        const apart = things.map(({ box }, at) => edge(box) - edge(inOrder[at] ?? box))
        return Math.max(...apart) - Math.min(...apart) < slack
      })
      if (!areAlong || (things.length !== parts.length && !isBetween)) continue
      for (const [at, { order }] of things.entries())
        marks.set(order, { at, isBetween, isOfPlace: i === sizes.length - 1 })
    }
  }
  const isOfPlace = [...marks.values()].some(mark => mark.isOfPlace)
  return new Map([...marks].map(([order, mark]) => [order, { ...mark, isOfPlace }]))
}

/** Small shapes close to each other are one drawing, which moves as a whole: its box, for each of them. */
export function drawingsAmong(drawn: Box[]): Map<Box, Box> {
  const near = 24
  const groups: Box[][] = []
  for (const box of drawn) {
    const touching = groups.filter(group => group.some(one => touches(grown(one, near), box)))
    for (const group of touching) groups.splice(groups.indexOf(group), 1)
    groups.push([box, ...touching.flat()])
  }
  const drawings = groups.filter(({ length }) => length > 1)
  return new Map(drawings.flatMap(group => group.map(box => [box, spanOf(group) ?? box] as const)))
}
