import { countedPlaces } from '../../../../../shared/slides/counting'
import type { Box } from '../../../../../shared/slides/elements'
import type { Leaf } from './leaves'

/** Parts in several rows and columns come as they are numbered, or, where each lies on a card of its own, row by row. */
export function inRows(parts: Leaf[][], leaves: Leaf[]): Leaf[][] {
  const numbers = parts[0]?.flatMap((_, at) => {
    const places = countedPlaces(parts.map(part => part[at]?.words ?? ''))
    return places ? [places] : []
  })[0]
  const keys = numbers ?? rowsOfCards(parts, leaves)
  const keyOf = (part: Leaf[]) => keys?.[parts.indexOf(part)] ?? 0
  return parts.toSorted((one, other) => keyOf(one) - keyOf(other))
}

/** In which row each one's card lies. Without cards, what stands in one column may belong together. */
function rowsOfCards(parts: Leaf[][], leaves: Leaf[]): number[] | undefined {
  const cards = parts.flatMap(part => {
    const others = parts.filter(other => other !== part).flat()
    const card = leaves.find(one => part.every(leaf => holds(one, leaf)) && !others.some(leaf => holds(one, leaf)))
    return card ? [card.box] : []
  })
  const [first] = cards
  if (!first || cards.length < parts.length) return undefined
  const tops = cards.map(({ y }) => Math.round((y - first.y) / (first.h / 2)))
  const isGrid = tops.every(top => tops.filter(other => other === top).length > 1)
  return isGrid ? tops : undefined
}

function holds({ box: { x, y, w, h } }: Leaf, { box }: Leaf): boolean {
  const [across, down] = [box.x + box.w / 2, box.y + box.h / 2]
  return across >= x && across <= x + w && down >= y && down <= y + h
}

/**
 * `kinds`: the same place of each part. What stands all over a map belongs to that of the list beside it which says the
 * same, or has the same colour, whatever order either comes in. If nothing tells to which, it is no part of any. `near`: a
 * small distance.
 */
export function withTheirList(kinds: Leaf[][], drawn: Leaf[], near: number): Leaf[][] {
  const lists = kinds.map(kind => kinds.filter(other => sidesAlike(kind, other, near) === 2))
  const areInLine = ([kind = []]: Leaf[][]) => Number(sidesAlike(kind, kind.slice(0, 1), near) > 0)
  const [list = []] = lists.toSorted((one, other) => other.length - one.length || areInLine(other) - areInLine(one))
  return kinds.flatMap(kind => {
    if (list.includes(kind)) return [kind]
    const inOrder = list.flatMap(one => inOrderOf(kind, one, drawn, near) ?? [])
    if (inOrder.length > 0) return [inOrder.slice(0, kind.length)]
    const isBesideOwn = (one: Leaf[]) =>
      sidesAlike(kind, one, near / 4) > 0 ||
      kind.every((leaf, i) => nearestTo(leaf, one) === one[i] && isNear(leaf, one[i] ?? leaf, near))
    return list.some(isBesideOwn) ? [kind] : []
  })
}

/** Whether each is as far across, and as far down, from the one of the other kind, or its only one, as all others are. */
function sidesAlike(kind: Leaf[], others: Leaf[], slack: number): number {
  const isAlike = (side: 'x' | 'y') => {
    const distances = kind.map(({ box }, i) => box[side] - ((others[i] ?? others[0])?.box[side] ?? 0))
    return Math.max(...distances) - Math.min(...distances) < slack
  }
  return (['x', 'y'] as const).filter(isAlike).length
}

function inOrderOf(kind: Leaf[], list: Leaf[], drawn: Leaf[], near: number): Leaf[] | undefined {
  const numberOf = (words: string) => (/^\d+$/.test(words) ? `${Number(words)}` : words)
  const says = (one: Leaf, own: Leaf) => own.lines.split('\n').some(line => numberOf(line) === numberOf(one.words))
  const fillsOf = (all: Leaf[]) => new Map(all.map(one => [one, shapeAt(one, all, drawn, near)?.fill]))
  const [fills, own] = [fillsOf(kind), fillsOf(list)]
  const isPainted = (one: Leaf, other: Leaf) => !!fills.get(one) && fills.get(one) === own.get(other)
  return [says, isPainted]
    .map(isOf => list.flatMap(other => kind.filter(one => isOf(one, other))))
    .find(found => found.length === kind.length && new Set(found).size === kind.length)
}

/** What is drawn under it or next to it, and not under all of its kind. */
export function shapeAt(leaf: Leaf, kind: Leaf[], drawn: Leaf[], near = 0): Leaf | undefined {
  const own = drawn.filter(one => one.fill && isNear(leaf, one, near) && !kind.every(other => holds(one, other)))
  return nearestTo(leaf, own)
}

const isNear = ({ box }: Leaf, { box: { x, y, w, h } }: Leaf, near: number) =>
  Math.max(x - box.x - box.w, box.x - x - w, y - box.y - box.h, box.y - y - h) < near

function nearestTo({ box }: Leaf, leaves: Leaf[]): Leaf | undefined {
  const middleOf = ({ x, y, w, h }: Box) => [x + w / 2, y + h / 2] as const
  const [across, down] = middleOf(box)
  const distanceTo = (leaf: Leaf) => {
    const [x, y] = middleOf(leaf.box)
    return Math.hypot(x - across, y - down)
  }
  return leaves.toSorted((one, other) => distanceTo(one) - distanceTo(other))[0]
}

/** As where each has a number on a map. */
export function reachIntoEachOther(parts: Leaf[][]): boolean {
  const spans = parts.map(part => ({
    left: Math.min(...part.map(({ box }) => box.x)),
    top: Math.min(...part.map(({ box }) => box.y)),
    right: Math.max(...part.map(({ box }) => box.x + box.w)),
    end: Math.max(...part.map(({ box }) => box.y + box.h)),
  }))
  return spans.some((one, i) =>
    spans.slice(i + 1).some(other => {
      const [w, h] = [
        Math.min(one.right, other.right) - Math.max(one.left, other.left),
        Math.min(one.end, other.end) - Math.max(one.top, other.top),
      ]
      return w > 0.2 * (one.right - one.left) && h > 0.2 * (one.end - one.top)
    }),
  )
}
