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

/**
 * `kinds`: the same place of each part. The numbers on a map stand with those of its list, whatever order either comes in.
 */
export function withTheirNumbers(kinds: Leaf[][]): Leaf[][] {
  const numberOf = ({ words }: Leaf) => Number(words)
  const counted = kinds.filter(
    kind => countedPlaces(kind.map(({ words }) => words)) && kind.every(one => numberOf(one) > 0),
  )
  const [texts] = kinds.filter(kind => !counted.includes(kind))
  const farFrom = (kind: Leaf[]) =>
    kind.reduce((sum, { box }, i) => {
      const own = texts?.[i]?.box ?? box
      return sum + Math.hypot(own.x - box.x, own.y - box.y)
    }, 0)
  const [nearest, ...others] = counted.toSorted((one, other) => farFrom(one) - farFrom(other))
  if (!nearest) return kinds
  return kinds.map(kind =>
    others.includes(kind)
      ? nearest.map((own, i) => kind.find(one => numberOf(one) === numberOf(own)) ?? kind[i] ?? own)
      : kind,
  )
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
