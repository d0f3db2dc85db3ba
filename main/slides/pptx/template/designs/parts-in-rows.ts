import { countedPlaces } from '../../../../../shared/slides/counting'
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

/**
 * Steps that stand above and below a line in turn are read along it. `isLeftwards`: as in Arabic. In their order, or
 * undefined where they stand otherwise.
 */
export function alongLine(parts: Leaf[][], isLeftwards = false): Leaf[][] | undefined {
  const spans = parts.map(part => {
    const [tops, ends] = [part.map(({ box }) => box.y), part.map(({ box }) => box.y + box.h)]
    const middles = part.map(({ box }) => box.x + box.w / 2)
    return { part, x: Math.min(...middles), w: part[0]?.box.w ?? 0, top: Math.min(...tops), end: Math.max(...ends) }
  })
  const across = spans.toSorted((one, other) => one.x - other.x)
  const isInTurn = across.every((one, i) => {
    const [next, second] = [across[i + 1], across[i + 2]]
    const isAside = !next || (next.x - one.x > 0.3 * one.w && (next.top >= one.end || next.end <= one.top))
    return isAside && (!second || (second.top < one.end && one.top < second.end))
  })
  if (parts.length < 3 || !isInTurn) return undefined
  const inOrder = across.map(({ part }) => part)
  return isLeftwards ? inOrder.toReversed() : inOrder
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
