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
