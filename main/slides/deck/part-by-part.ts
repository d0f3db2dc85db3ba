import type { PlaceContent } from '../../../shared/slides/deck'
import type { DesignPlace } from '../../../shared/slides/template-designs'
import { inFittingPlaces, isEmpty, lengthOf, suitability } from './fitting-places'

/** What stands in each place of one part. */
type Part = PlaceContent[]

/**
 * Parts of a slide have a figure, a name and its words each. Some write part by part, and others first all names: whatever
 * order the places have, each gets its own. There may be fewer parts than the slide has.
 */
export function partByPart(contents: PlaceContent[], places: DesignPlace[], parts: number[][] = []): PlaceContent[] {
  const held = parts.flat()
  const size = parts[0]?.length ?? 0
  const start = places.findIndex(({ order }) => held.includes(order))
  const slots = places.slice(start, start + held.length)
  const areAlike = parts.length > 1 && size > 1 && parts.every(({ length }) => length === size)
  if (!areAlike || !slots.every(({ order }) => held.includes(order))) return contents
  const after = places.length - start - held.length
  const count = countIn(contents.length - start, { size, most: parts.length, after })
  if (!count) return contents
  const written = contents.slice(start, start + count * size)
  const inSlots = (read: Part[]) =>
    slots.map(({ order }) => {
      const part = parts.findIndex(one => one.includes(order))
      return read[part]?.[parts[part]?.indexOf(order) ?? 0] ?? {}
    })
  const usual = count < parts.length ? inFittingPlaces(contents, places).slice(start, start + held.length) : written
  const fitOf = (own: PlaceContent[]) =>
    slots.reduce((sum, place, i) => sum + suitability(own[i] ?? {}, place), 0) - unevenness(own, slots, parts)
  const [best] = readings(written, size)
    .map(inSlots)
    .map(own => ({ own, fit: fitOf(own) }))
    .toSorted((one, other) => other.fit - one.fit)
  // Short ones that are all alike stay as they are.
  if (!best || best.fit <= fitOf(usual) + 0.4 * written.length) return contents
  return [...contents.slice(0, start), ...best.own, ...contents.slice(start + count * size)]
}

/** How many parts so many contents are, with or without what stands after them. */
function countIn(length: number, { size, most, after }: Record<'size' | 'most' | 'after', number>): number | undefined {
  if (length >= most * size) return most
  const counts = Array.from({ length: most - 2 }, (_, less) => most - 1 - less)
  return counts.find(count => length === count * size + after || length === count * size)
}

/** The ways in which people write so many things of each part: each group of them part by part, and then the next group. */
function readings(written: PlaceContent[], size: number): Part[][] {
  const count = written.length / size
  const kinds = Array.from({ length: size }, (_, kind) => kind)
  const firstAtEnd = [...kinds.slice(1), 0].map(kind => [kind])
  return [...groupings(kinds), firstAtEnd].map(groups => {
    const parts: Part[] = Array.from({ length: count }, () => [])
    let next = 0
    for (const group of groups) for (const part of parts) for (const kind of group) part[kind] = written[next++] ?? {}
    return parts
  })
}

/** [0, 1, 2] as [[0], [1], [2]], [[0], [1, 2]], [[0, 1], [2]] and [[0, 1, 2]]. */
function groupings([first = 0, ...rest]: number[]): number[][][] {
  if (rest.length === 0) return [[[first]]]
  return groupings(rest).flatMap(groups => [
    [[first], ...groups],
    [[first, ...(groups[0] ?? [])], ...groups.slice(1)],
  ])
}

/** Names are about as long as each other, and so are remarks: a mixture of both is neither. */
function unevenness(own: PlaceContent[], slots: DesignPlace[], parts: number[][]): number {
  const kinds = parts[0]?.map((_, kind) => parts.map(part => part[kind])) ?? []
  return kinds.reduce((sum, orders) => {
    const lengths = slots.flatMap(({ order }, i) => {
      const content = own[i] ?? {}
      return orders.includes(order) && !isEmpty(content) && !('layout' in content)
        ? Math.log(1 + lengthOf(content))
        : []
    })
    const middle = lengths.reduce((all, one) => all + one, 0) / Math.max(1, lengths.length)
    return sum + lengths.reduce((all, one) => all + Math.abs(one - middle), 0)
  }, 0)
}
